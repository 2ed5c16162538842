#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"
#include "uvc/video_mode.h"

namespace korva::vcam {

/// Asks a camera for its mode and its privacy, on which depends whether an effect has to hide a room.
class PrivacyMonitor {
public:
    struct State {
        /// A whiteboard or a desk, where no person is, that goes out as the camera gives it.
        [[nodiscard]] bool showsOwnPicture() const {
            using enum uvc::VideoMode;
            // On its way to a whiteboard the camera looks round the room, and stays there if it finds none.
            if (videoMode == WhiteBoard)
                return status != uvc::kDetectingWhiteBoard && status != uvc::kWhiteBoardFailed;
            return videoMode == DeskView;
        }
        [[nodiscard]] bool isInSmartWhiteboard() const {
            using enum uvc::VideoMode;
            return videoMode == SmartWhiteBoard || videoMode == SmartWhiteBoardQuery;
        }
        [[nodiscard]] bool looksIntoRoom() const { return !showsOwnPicture() && !isInSmartWhiteboard(); }

        int state = 0;  ///< What the user's click on the camera asks for.
        bool privacyOn = false;
        uvc::VideoMode videoMode = uvc::VideoMode::Normal;
        std::int32_t status = 0;  ///< Of the mode, a uvc::ModeStatus.
    };
    /// `onState` is called after each question, one call at a time and also without a change, when the camera
    /// has something to report. A camera that hasn't answered for some seconds is reported to look into the
    /// room, for all that is known.
    PrivacyMonitor(std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera,
                   std::function<void(const State&)> onState)
        : camera_(std::move(camera)), onState_(std::move(onState)) {}

    /// The thread asks once a second, and must end before the monitor.
    [[nodiscard]] std::jthread watch();
    /// Asks on the caller's thread, unless the camera has left the last question unanswered. False without an
    /// answer: a camera refuses all for a moment after a change of its mode.
    [[nodiscard]] bool askNow();

private:
    void ask();

    const std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera_;
    const std::function<void(const State&)> onState_;
    enum class Answers { Given, Late, Missing };
    std::atomic<Answers> answers_{Answers::Given};

    std::mutex asking_;  ///< Guards the last answer, and keeps an older one from overtaking it.
    int videoMode_ = 0;
    uvc::VideoModeAuxiliaryData data_;
    platform::clock::Duration answeredAt_ = platform::clock::now();
};

}  // namespace korva::vcam
