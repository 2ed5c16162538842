#pragma once

#include <functional>
#include <memory>
#include <thread>

#include "uvc/uvc_camera_extend.h"

namespace korva::vcam {

/// Asks a camera once a second, while it lives, what it does; and more often than pictures come while it
/// shows a whiteboard or a desk, because the room after them must have its effect at once.
class PrivacyMonitor {
public:
    struct State {
        /// A whiteboard or a desk, where no person is.
        [[nodiscard]] bool showsOwnPicture() const {
            using enum uvc::VideoMode;
            return videoMode == WhiteBoard || videoMode == DeskView || videoMode == SmartWhiteBoardQuery;
        }

        int state = 0;  ///< What the user's click on the camera asks for.
        bool privacyOn = false;
        uvc::VideoMode videoMode = uvc::VideoMode::Normal;
    };
    /// `onState` is called on the monitor's thread, each time, also without a change, when the camera has
    /// something to report. While the camera doesn't answer, the last values are reported again.
    PrivacyMonitor(std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera,
                   std::function<void(const State&)> onState);

private:
    std::jthread thread_;
};

}  // namespace korva::vcam
