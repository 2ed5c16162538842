#include "desktop/camera/motion/video_modes.h"

#include <utility>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"

namespace Webcam {

using uvc::VideoModeAuxiliaryData;

namespace {

constexpr std::size_t kWhiteboardDataSize = 36;
constexpr int kTrackRetries = 10;

/// What the camera says of its way into the mode.
enum Status { kDetectingWhiteBoard = 1, kWhiteBoardEntered = 2, kWhiteBoardFailed = 3, kDeskViewFailed = 17 };

int number(VideoMode mode) {
    return static_cast<int>(mode);
}

}  // namespace

VideoModes::VideoModes(CameraKorva& camera) : camera_(camera), track_retry_(&camera), fetch_events_(&camera) {
    track_retry_.setInterval(700);
    track_retry_.callOnTimeout(&camera, [this] { retryTrackStart(); });
    fetch_events_.setSingleShot(true);
    fetch_events_.setInterval(10000);
    fetch_events_.callOnTimeout(&camera, [this] {
        if (camera_.isVzt3() || camera_.link().newerThan("v3.0.1.8_build1"))
            camera_.monitor().FetchCameraEvents();
    });
}

void VideoModes::Init() {
    std::int32_t mode = 0;
    if (!camera_.link().vendor->GetVideoMode(mode, report_)) LOG_E() << "failed to get view mode";
    mode_ = static_cast<VideoMode>(mode);
    default_track_mode_ = camera_.isHostCamera() ? 1 : report_.default_track_mode;
}

// Changes that the program asks for

void VideoModes::send(VideoMode mode, const std::vector<std::uint8_t>& whiteboard) {
    if (mode == mode_ || !camera_.monitor().running()) return;
    VideoModeAuxiliaryData data;
    data.whiteboard_extend_data =
        whiteboard.empty() ? std::vector<std::uint8_t>(kWhiteboardDataSize) : whiteboard;
    if (mode == VideoMode::DeskView) {
        data.hostpitch = static_cast<std::int16_t>(camera_.ptz().hostPitch());
        LOG_I() << "Set DeskView mode with hostpitch: " << data.hostpitch;
    }

    if (!camera_.link().vendor->SetVideoMode(number(mode), data)) {
        LOG_E() << "failed to set video mode: " << number(mode);
        return;
    }
    LOG_V() << "set video mode: " << number(mode);
    camera_.monitor().modeWasChanged();

    if (mode == VideoMode::AutoTracking || mode == VideoMode::AutoFraming) {
        camera_.people().reportTracking(mode == VideoMode::AutoTracking ? "single" : "multiple");
    }
    camera_.switches().readHorizontalCorrection();
    if (mode == VideoMode::DeskView) {
        // It takes the gimbal a while to get there: the mode counts when the camera reports it.
        camera_.events().deskViewFinished(true, "click", 0);
        return;
    }
    emit camera_.videoAuxdataChanged(mode, data);
    takeMode(mode, trigger_ != CameraKorva::Hotkey);
}

void VideoModes::updateVideoMode() {
    if (!camera_.isOstrel()) camera_.monitor().askMode();
}

void VideoModes::assume(VideoMode mode) {
    mode_ = mode;
    emit camera_.videoModeChanged();
}

void VideoModes::modeButton(VideoMode button, int reason, bool leave_tracking) {
    previous_mode_ = mode_;
    trigger_ = reason;
    const bool leave = mode_ == button;
    if (leave_tracking) camera_.people().exitTracking();
    if (!leave) emit camera_.requestSetSmartboard(false);
    send(leave ? VideoMode::Normal : button);
    emit camera_.presetSceneCancelSelected();
}

void VideoModes::whiteBoardClicked(int reason) {
    LOG_I() << "white board btn clicked";
    modeButton(VideoMode::WhiteBoard, reason, mode_ == VideoMode::AutoTracking || track_start_pending_);
}

void VideoModes::deskViewClicked(int reason) {
    LOG_I() << "desk view btn clicked";
    modeButton(VideoMode::DeskView, reason, mode_ == VideoMode::AutoTracking || track_start_pending_);
}

void VideoModes::overheadShotClicked(int reason) {
    LOG_I() << "overhead shot btn clicked";
    modeButton(VideoMode::OverheadShot, reason, mode_ == VideoMode::AutoTracking || track_start_pending_);
}

void VideoModes::autoFramingClicked(int reason) {
    LOG_I() << "auto framing btn clicked";
    movedByHand();
    modeButton(VideoMode::AutoFraming, reason, mode_ == VideoMode::AutoFraming || track_start_pending_);
}

// Tracking starts in two steps: a person is looked for, which needs a running stream, and then followed.

void VideoModes::autoTrackClicked(int reason) {
    LOG_I() << "auto track clicked";
    movedByHand();
    previous_mode_ = mode_;
    trigger_ = reason;
    track_start_pending_ = mode_ != VideoMode::AutoTracking && !camera_.people().nobodyInView();
    if (track_start_pending_) emit camera_.requestSetSmartboard(false);

    uvc::UVCDeviceStatus status;
    if (!camera_.link().vendor->GetDeviceStatus(status)) {
        LOG_E() << "uvc transmission failed! Ready to exit track mode";
        camera_.people().exitTracking();
    } else if (status.streaming && camera_.preview().opened) {
        startOrLeaveTracking();
    } else {
        LOG_W() << "preview is closed! Waiting for opening...";
        track_retries_left_ = kTrackRetries;
        track_retry_.start();
    }
    emit camera_.presetSceneCancelSelected();
}

void VideoModes::cancelTrackStart() {
    track_start_pending_ = false;
    track_retry_.stop();  // Else it would end the mode that the user chose instead.
}

void VideoModes::retryTrackStart() {
    if (--track_retries_left_ <= 0) track_retry_.stop();
    uvc::UVCDeviceStatus status;
    if (!camera_.link().vendor->GetDeviceStatus(status)) {
        LOG_E() << "uvc transmission failed!";
    } else if (status.streaming && camera_.preview().opened) {
        startOrLeaveTracking();
    }
}

void VideoModes::startOrLeaveTracking() {
    track_retry_.stop();
    PersonSelection& people = camera_.people();
    if (!track_start_pending_) return people.exitTracking();
    if (mode_ > VideoMode::AutoTracking) {
        LOG_I() << "exit from video mode: " << number(mode_) << ", then enter tracking mode";
        send(VideoMode::Normal);
    }
    people.selecting() ? people.exitTracking() : people.startLooking();
}

// What the camera reports

void VideoModes::reported(VideoMode mode, const VideoModeAuxiliaryData& report, bool stale) {
    report_ = report;
    takeWhiteBoardStatus(report);
    takeReport(stale ? mode_ : mode, report, stale);
    if (report.status == kDeskViewFailed && mode_ == VideoMode::DeskView) enteringDeskViewFailed();

    if (report.flag_bit6) camera_.switches().horizontalCorrectionExceeded();
    // A short report carries no position, and then no zoom either.
    if (stale || report.zoom == 0) return;
    camera_.ptz().zoomReported(report.zoom);
    // The middle of a window never lies on the edge: 0 is a camera that doesn't say where it is.
    if (camera_.isHostCamera() && report.host_x != 0 && report.host_y != 0)
        camera_.ptz().hostPositionReported(report.host_x, report.host_y);
}

void VideoModes::takeWhiteBoardStatus(const VideoModeAuxiliaryData& report) {
    const bool repeated = std::exchange(status_, report.status) == report.status;
    switch (report.status) {
        case kDetectingWhiteBoard:
            emit camera_.detectWhiteBoard();
            break;
        case kWhiteBoardEntered:
            whiteboard_data_ = report.whiteboard_extend_data;
            if (!repeated) emit camera_.enterWhiteBoardSuccess();
            break;
        case kWhiteBoardFailed:
            if (!repeated) enteringWhiteBoardFailed();
            break;
    }
}

void VideoModes::enteringWhiteBoardFailed() {
    const bool ignored = AppSettings::instance()->getIgnoreWhiteboardError();
    if (!ignored && std::exchange(entering_whiteboard_, false)) emit camera_.enterVideoModeFailed(1);
    emit camera_.enterWhiteBoardFailedToast();
}

void VideoModes::enteringDeskViewFailed() {
    const bool ignored = AppSettings::instance()->getIgnoreDeskViewError();
    if (!ignored && std::exchange(entering_desk_view_, false)) emit camera_.enterVideoModeFailed(2);
}

void VideoModes::takeReport(VideoMode mode, const VideoModeAuxiliaryData& report, bool stale) {
    emit camera_.videoAuxdataChanged(mode, report);
    if (!camera_.isOstrel()) {
        setCameraClicked(report.camera_clicked);
        if (!stale) camera_.switches().privacyReported(report.privacy);
        if (report.event_data_pending && !fetch_events_.isActive()) fetch_events_.start();
        if (!takeConnection(report)) return;
        takeState(report);
    } else if (!std::exchange(connection_told_, true)) {
        camera_.events().connected();
    }
    camera_.changedSettings().take(report.value_mask);

    if (!stale && mode == VideoMode::DeskView && camera_.supportFirmwarePreset()) {
        camera_.ptz().hostPitchReported(report.hostpitch);
    }
    takeMode(mode, true);
}

/// Newer firmware says whether it is connected, and what else it says then isn't valid yet.
bool VideoModes::takeConnection(const VideoModeAuxiliaryData& report) {
    if (!camera_.isVzt3() && !camera_.link().newerThan("v3.0.3.8_build1")) {
        if (!std::exchange(connection_told_, true)) camera_.events().connected();
        return true;
    }
    if (report.ptz_check_result == 2 && !std::exchange(gimbal_failure_told_, true)) {
        emit camera_.ptzCheckResultFailedToast();
    }
    const bool connected = report.connect_flag != 0;
    const bool told = std::exchange(connection_told_, connected);
    if (connected && !told) camera_.events().connected();
    return connected && told;
}

void VideoModes::takeState(const VideoModeAuxiliaryData& report) {
    camera_.update(audio_device_valid_, report.audio_device_valid, &CameraKorva::audioDeviceValidChanged);
    camera_.update(uac_streaming_, report.uac_streaming, &CameraKorva::uacStreamingChanged);
    setCameraRotate(report.camera_rotate);
    // The camera isn't sure of this in its first seconds.
    if (!since_first_report_.isValid()) {
        since_first_report_.start();
    } else if (since_first_report_.elapsed() <= 3000) {
        return;
    }
    camera_.update(track_area_exception_, report.track_area_exception,
                   &CameraKorva::trackAreaStatusExceptionChanged);
}

void VideoModes::takeMode(VideoMode mode, bool tell) {
    if (mode == mode_) return;
    if (tell) camera_.events().modeSwitched(trigger_, number(mode_), number(mode));
    trigger_ = 0;
    entering_whiteboard_ = mode == VideoMode::WhiteBoard;
    entering_desk_view_ = mode == VideoMode::DeskView;
    const VideoMode before = std::exchange(mode_, mode);
    LOG_I() << "video mode changed: " << number(mode);

    if (before == VideoMode::AutoTracking || mode == VideoMode::AutoTracking) {
        camera_.people().stopLooking();
        cancelTrackStart();
    }
    if (before == VideoMode::WhiteBoard) whiteboard_data_.clear();
    if (mode == VideoMode::AutoTracking) noteDefaultTrackMode(0);
    if (mode == VideoMode::AutoFraming) noteDefaultTrackMode(1);
    if (mode == VideoMode::WhiteBoard) setDefaultWhiteBoardMode(0);
    if (mode == VideoMode::SmartWhiteBoard) setDefaultWhiteBoardMode(1);
    emitModeSignals();
    emit camera_.enablePanTiltChanged();
    emit camera_.enableZoomChanged();
}

void VideoModes::emitModeSignals() {
    emit camera_.videoModeChanged();
    emit camera_.whiteBoardModeChanged();
    emit camera_.autoTrackingModeChanged();
    emit camera_.overheadShotModeChanged();
    emit camera_.deskViewModeChanged();
    emit camera_.autoFramingModeChanged();
    emit camera_.smartWhiteModeChanged();
    emit camera_.specSceneModeChanged();
}

// Small values

void VideoModes::setDefaultTrackMode(int mode) {
    if (default_track_mode_ == mode) return;
    if (!camera_.link().vendor->SetDefaultTrackMode(mode)) {
        LOG_E() << "failed to set default track mode: " << mode;
        return;
    }
    noteDefaultTrackMode(mode);
}

void VideoModes::noteDefaultTrackMode(int mode) {
    camera_.update(default_track_mode_, mode, &CameraKorva::defaultTrackModeChanged);
}

void VideoModes::setDefaultWhiteBoardMode(int mode) {
    camera_.update(default_whiteboard_mode_, mode, &CameraKorva::defaultWhiteBoardModeChanged);
}

void VideoModes::setCameraClicked(int clicked) {
    camera_.update(camera_clicked_, clicked, &CameraKorva::cameraClickedChanged);
}

void VideoModes::setCameraRotate(int rotation) {
    camera_.update(camera_rotate_, rotation, &CameraKorva::cameraRotateChanged);
}

}  // namespace Webcam
