#pragma once

#include "platform/devices/screens.h"

/// The screens of the X server that DISPLAY names. Each call has a connection of its own.
namespace platform::screens::x11 {

[[nodiscard]] DeviceResult listMonitors(std::vector<Monitor>& monitors);
[[nodiscard]] Rect desktopArea();
[[nodiscard]] std::optional<Picture> grab(Rect area);

}  // namespace platform::screens::x11
