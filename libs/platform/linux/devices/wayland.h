#pragma once

#include <cstdlib>

namespace platform {

/// Wayland's desktops have an X server too, but it shows no program the screen, nor keys typed in others.
inline bool underWayland() {
    return std::getenv("WAYLAND_DISPLAY") != nullptr;
}

}  // namespace platform
