#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"
#include "uvc/video_mode.h"
#include "vcam/whiteboard_file.h"

namespace korva::vcam {

/// Asks a camera for its mode and its privacy, on which depends whether an effect has to hide a room: once a
/// second, and whenever somebody can't wait.
class PrivacyMonitor {
public:
    struct State {
        /// A whiteboard or a desk, where no person is, that goes out as the camera gives it.
        [[nodiscard]] bool showsOwnPicture() const {
            using enum uvc::VideoMode;
            // On its way to a whiteboard the camera looks round the room. It stays there if it finds none, or
            // can't turn to the desk.
            if (videoMode == WhiteBoard)
                return status != uvc::kDetectingWhiteBoard && status != uvc::kWhiteBoardFailed;
            return videoMode == DeskView && status != uvc::kDeskViewFailed;
        }
        [[nodiscard]] bool isInSmartWhiteboard() const {
            using enum uvc::VideoMode;
            return videoMode == SmartWhiteBoard || videoMode == SmartWhiteBoardQuery;
        }

        int state = 0;  ///< What the user's click on the camera asks for.
        bool privacyOn = false;
        uvc::VideoMode videoMode = uvc::VideoMode::Normal;
        std::int32_t status = 0;              ///< Of the mode, a uvc::ModeStatus.
        platform::clock::Duration asked{};    ///< The answer holds for this moment.
        WhiteboardFile::Mirroring mirroring;  ///< Only asked for while a smart whiteboard shows.
    };
    /// `onState` is called after each answer in which the camera has something to report, also without a
    /// change.
    PrivacyMonitor(std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera,
                   std::function<void(const State&)> onState);

    /// Any thread; doesn't wait for the answer.
    void askNow();

private:
    void run(const std::stop_token& stop);
    bool ask();

    const std::shared_ptr<uvc::UVCCameraExtendZeruzezera> camera_;
    const std::function<void(const State&)> onState_;
    int videoMode_ = 0;
    uvc::VideoModeAuxiliaryData data_;
    WhiteboardFile::Mirroring mirroring_;

    std::mutex lock_;  ///< Guards the next two.
    std::condition_variable_any changed_;
    bool isUrgent_ = false;
    std::jthread thread_;
};

}  // namespace korva::vcam
