#pragma once

#include <optional>
#include <string>

#include "desktop/preview/preview_formats.h"
#include "vcam/background.h"

namespace Webcam {

/// What the virtual camera's service told last.
struct ServiceStatus {
    bool running = false;
    bool inCall = false;              ///< A video application besides this program uses the virtual camera.
    bool callEnded = false;           ///< It has served a call that is over.
    std::string camera;               ///< The device path of the one that it works with.
    bool opened = false;              ///< It has that camera's picture.
    bool occupied = false;            ///< Another program keeps it from that camera.
    std::optional<ViewData> picture;  ///< The format that its viewers asked for.
    /// It hides the room with this, though the camera's record doesn't: as it did with the camera before, or
    /// since the parameter file is damaged.
    std::optional<korva::vcam::Background> keptBlur;
    bool privacyKept = false;  ///< Others see black, since the camera before was in privacy mode.
};

}  // namespace Webcam
