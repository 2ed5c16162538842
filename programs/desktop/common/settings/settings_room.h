#pragma once

#include <QString>

namespace Webcam {

/// Whether a settings file can be written whole now. Where the disk is full, Qt puts an empty or half file in
/// its place, and all settings are lost; so whoever has Qt write one asks first.
[[nodiscard]] bool hasRoomForSettings(const QString& file);

}  // namespace Webcam
