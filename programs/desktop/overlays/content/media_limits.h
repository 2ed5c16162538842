#pragma once

#include <QSize>

#include "desktop/overlays/model/overlay_item_data.h"

/// Which files may become overlays: the service has to decode them beside its other work.
namespace Webcam {

/// The first limit that a file breaks.
enum class MediaRefusal { None, Resolution, FrameRate, FileSize, Undecodable };

struct MediaCheck {
    MediaRefusal refusal = MediaRefusal::None;
    QSize size;  ///< Of the upright picture; invalid when unknown.
};

/// Opens the file, which may take long. Any thread.
[[nodiscard]] MediaCheck checkMedia(OverlayKind::Type type, const QString& file);

}  // namespace Webcam
