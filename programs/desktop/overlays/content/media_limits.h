#pragma once

#include <QSize>
#include <QString>

/// Which files may become overlays: the service has to decode them beside its other work.
namespace Webcam {

/// The first limit that a file breaks.
enum class MediaRefusal { None, Resolution, FrameRate, FileSize, Undecodable };

/// A size that isn't known is allowed.
[[nodiscard]] bool mediaResolutionAllowed(QSize size);

// Both take a path or a file URL.
[[nodiscard]] MediaRefusal validateImageFile(const QString& file);
[[nodiscard]] MediaRefusal validateVideoFile(const QString& file);

}  // namespace Webcam
