/*
 * Follows the camera's mode from two sides: what the program asks for and what the camera reports.
 * A request passes through send() to the monitor and, once accepted, through taken() to enter(),
 * except for desk view, which waits for a report. A report must run through takeReport(),
 * takeMode() and checkDeskView() in that order, since the last step compares the status kept by
 * the first with the mode set by the second. Between request and report, wanted_ holds the mode
 * asked for and asker_ whom the change is put down to.
 */
#include "desktop/camera/motion/video_modes.h"

#include <utility>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera_extend.h"
#include "uvc/video_mode.h"

namespace Webcam {

using uvc::VideoModeAuxiliaryData;

namespace {

constexpr std::size_t kWhiteboardDataSize = 36;

/// Whom the camera follows in this mode; nothing where it follows nobody.
std::optional<int> trackModeOf(VideoMode mode) {
    if (mode == VideoMode::AutoTracking) return VideoModes::OnePerson;
    if (mode == VideoMode::AutoFraming) return VideoModes::Everybody;
    return std::nullopt;
}

}  // namespace

void VideoModes::Init() {
    const ModeReport now = link_.readMode().value_or(ModeReport());
    deskViewAngle_ = now.data.hostpitch;
    if (!link_.can(Capability::StateReport)) return;
    mode_ = now.mode;
    report_ = now.data;
    // A tracking mode that is already running outweighs the camera's default: found in
    // AutoFraming, the result is Everybody (1) even if default_track_mode says 0.
    const int usual = link_.can(Capability::AutoTrack) ? report_.default_track_mode : Everybody;
    defaultTrackMode_ = trackModeOf(mode_).value_or(usual);
    if (isSmartWhiteBoard(mode_)) setDefaultWhiteBoardMode(1);
}

// Changes that the program asks for

void VideoModes::send(VideoMode mode, const std::vector<std::uint8_t>& whiteboard) {
    // Compared with wanted(), not mode_: with DeskView still pending over Normal, a second
    // DeskView is dropped, but Normal goes out and replaces it.
    if (mode == wanted() || !monitor_.running()) return;
    VideoModeAuxiliaryData data;
    data.whiteboard_extend_data =
        whiteboard.empty() ? std::vector<std::uint8_t>(kWhiteboardDataSize) : whiteboard;
    if (mode == VideoMode::DeskView) {
        data.hostpitch = static_cast<std::int16_t>(deskViewAngle_);
        LOG_I() << "Set DeskView mode with hostpitch: " << data.hostpitch;
    }
    wanted_ = mode;
    const auto change = [=, &monitor = monitor_] { return monitor.changeMode(mode, data); };
    // The asker moves into this request and asker_ falls back to Camera, so a change that the
    // camera reports meanwhile isn't put down to the wrong one.
    const auto ended = [=, this, asker = std::exchange(asker_, Asker::Camera)](const QStringList& missing) {
        if (missing.isEmpty()) return taken(mode, data, asker);
        if (wanted_ != mode) return;  // A later one follows.
        wanted_.reset();
        emit refused();
    };
    monitor_.perform({.steps = {{"video mode", change}}, .ended = ended});
}

void VideoModes::taken(VideoMode mode, const VideoModeAuxiliaryData& data, Asker asker) {
    LOG_V() << "set video mode: " << static_cast<int>(mode);
    emit sent(mode);
    settings_.readAgain({CameraSetting::HorizontalCorrection});

    asker_ = asker;
    // It takes the gimbal a while to look at the desk: that mode counts when the camera reports it.
    if (mode == VideoMode::DeskView) return;
    emit videoAuxdataChanged(mode, data);
    // A hotkey sends a usage event of its own.
    asker == Asker::Hotkey ? enter(mode) : arrive(mode);
}

void VideoModes::updateVideoMode() {
    if (link_.can(Capability::StateReport)) monitor_.askMode();
}

void VideoModes::assume(VideoMode mode) {
    // wanted_ and asker_ stay as they are, and changed() isn't emitted; a later report of the same
    // mode finds nothing to do in enter().
    mode_ = mode;
    emit assumed();
}

// What the camera reports

void VideoModes::takeReport(VideoMode mode, const VideoModeAuxiliaryData& report) {
    report_ = report;
    // Success and failure are told once per run of equal statuses, while the whiteboard data is
    // taken from each success report.
    const bool repeated = std::exchange(status_, report.status) == report.status;
    switch (report.status) {
        case uvc::kDetectingWhiteBoard:
            emit detectWhiteBoard();
            break;
        case uvc::kWhiteBoardEntered:
            whiteboardData_ = report.whiteboard_extend_data;
            if (!repeated) emit enterWhiteBoardSuccess();
            break;
        case uvc::kWhiteBoardFailed:
            if (!repeated) enteringWhiteBoardFailed();
            break;
    }
    emit videoAuxdataChanged(mode, report);
}

void VideoModes::enteringWhiteBoardFailed() {
    const bool ignored = AppSettings::instance()->getIgnoreWhiteboardError();
    // The flag is armed by enter() and used up by the first failure, so one entry gives one
    // message. While errors are ignored it stays armed, because && stops before the exchange.
    if (!ignored && std::exchange(enteringWhiteBoard_, false)) emit enterVideoModeFailed(WhiteBoardFailed);
    emit enterWhiteBoardFailedToast();
}

void VideoModes::checkDeskView() {
    if (status_ != uvc::kDeskViewFailed || mode_ != VideoMode::DeskView) return;
    const bool ignored = AppSettings::instance()->getIgnoreDeskViewError();
    if (!ignored && std::exchange(enteringDeskView_, false)) emit enterVideoModeFailed(DeskViewFailed);
}

void VideoModes::takeMode(VideoMode mode) {
    wanted_.reset();
    arrive(mode);
}

void VideoModes::arrive(VideoMode mode) {
    // Comes first because enter() overwrites both asker_ and mode_.
    if (mode != mode_) emit switched(asker_, mode_, mode);
    enter(mode);
}

void VideoModes::enter(VideoMode mode) {
    if (mode == mode_) return;
    asker_ = Asker::Camera;
    enteringWhiteBoard_ = mode == VideoMode::WhiteBoard;
    enteringDeskView_ = mode == VideoMode::DeskView;
    const VideoMode before = std::exchange(mode_, mode);
    LOG_I() << "video mode changed: " << static_cast<int>(mode);

    if (before == VideoMode::WhiteBoard) whiteboardData_.clear();
    if (const auto whom = trackModeOf(mode)) assumeDefaultTrackMode(*whom);
    if (mode == VideoMode::WhiteBoard) setDefaultWhiteBoardMode(0);
    if (mode == VideoMode::SmartWhiteBoard) setDefaultWhiteBoardMode(1);
    emit changed(before, mode);
}

// What belongs to single modes

void VideoModes::sendDeskViewAngle(float angle, const std::function<void(bool taken)>& ended) {
    LOG_I() << "set host pitch to " << angle;
    // Reads the camera's data afresh and replaces only the angle, so the rest goes back as it was.
    // The mode is the one wanted at the time of the call.
    const auto send = [&link = link_, mode = wanted(), angle] {
        std::optional<ModeReport> now = link.readMode();
        if (!now) return false;
        now->data.hostpitch = static_cast<std::int16_t>(angle);
        return link.sendMode(mode, now->data);
    };
    monitor_.follow("angle of the desk view", send, [=, this](bool done) {
        if (!done) {
            // Falls back to the angle of the last report, which needn't be the one before this
            // call.
            rereadDeskViewAngle();
            emit refused();
        }
        ended(done);
    });
    deskViewAngle_ = angle;
    emit deskViewAngleChanged();
}

void VideoModes::setDefaultTrackMode(int mode) {
    if (defaultTrackMode_ == mode) return;
    const auto send = [&vendor = *link_.vendor, mode] { return vendor.SetDefaultTrackMode(mode); };
    // Keeps the mode from before the call: going from 0 to 1, a refusal restores 0.
    monitor_.follow("default track mode", send, [this, before = defaultTrackMode_](bool taken) {
        if (taken) return;
        assumeDefaultTrackMode(before);
        emit refused();
    });
    assumeDefaultTrackMode(mode);
}

void VideoModes::setDefaultWhiteBoardMode(int mode) {
    update(defaultWhiteBoardMode_, mode, &VideoModes::defaultWhiteBoardModeChanged);
}

}  // namespace Webcam

#include "moc_video_modes.cpp"
