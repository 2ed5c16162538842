#pragma once

#include <QSize>

#include "desktop/overlays/model/overlay_item_data.h"

/// What can be told of a picture or video file before it becomes an overlay. Each call takes a path or a file
/// URL, and logs why a file can't be read. Sizes are those of the upright picture, and invalid when unknown.
namespace Webcam::OverlayHelper {

[[nodiscard]] bool imageDecodable(const QString& file);
/// Reads only the file's header.
[[nodiscard]] QSize imagePixelSize(const QString& file);

/// Of a video. What can't be told keeps its default.
struct VideoFacts {
    QSize size;
    double frameRate = 0;
    bool decodable = false;  ///< There is a decoder for it; no picture is decoded.
};
/// Opens the file once.
[[nodiscard]] VideoFacts videoFacts(const QString& file);

/// Of the item's file.
[[nodiscard]] QSize mediaPixelSize(const OverlayItemData& item);

}  // namespace Webcam::OverlayHelper
