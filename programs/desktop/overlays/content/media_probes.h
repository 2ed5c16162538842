#pragma once

#include <QSize>

#include "desktop/overlays/model/overlay_item_data.h"

/// What can be told of a picture or video file before it becomes an overlay. Each call takes a path or a file
/// URL, and logs why a file can't be read. Sizes are those of the upright picture, and invalid when unknown.
namespace Webcam::OverlayHelper {

[[nodiscard]] bool imageDecodable(const QString& file);
/// Reads only the file's header.
[[nodiscard]] QSize imagePixelSize(const QString& file);

/// There is a decoder for it; no picture is decoded.
[[nodiscard]] bool videoDecodable(const QString& file);
/// 0 when unknown.
[[nodiscard]] double videoFrameRate(const QString& file);
[[nodiscard]] QSize videoPixelSize(const QString& file);

/// Of the item's file.
[[nodiscard]] QSize mediaPixelSize(const OverlayItemData& item);

}  // namespace Webcam::OverlayHelper
