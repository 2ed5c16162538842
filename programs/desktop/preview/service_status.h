#pragma once

#include <optional>
#include <string>
#include <vector>

#include "desktop/preview/preview_formats.h"
#include "vcam/next_camera.h"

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
    /// Hides the room so strongly by a camera whose own background doesn't: the call does, or the parameter
    /// file is damaged. 0: it may be seen.
    int keptBlur = 0;
    /// Those that a call keeps while they are there, the best first.
    std::vector<korva::vcam::CameraId> keptCameras;
    bool privacyKept = false;  ///< Others see black, since the camera that hid the user is gone.
};

}  // namespace Webcam
