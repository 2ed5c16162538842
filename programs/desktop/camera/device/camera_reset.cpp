/*
 * Drives a factory reset along one of two paths: a camera that can reset itself gets a single
 * command, any other gets its settings one after another through the monitor. Both paths end in
 * finishLater, which carries the outcome to finish, where running_ falls and the signals go out.
 * Until then a second start does nothing. The presets are cleared at once on either path.
 */
#include "desktop/camera/device/camera_reset.h"

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

/// The step whose end matters.
const QString kFilter = QStringLiteral("image filter");

}  // namespace

void CameraReset::start() {
    // Only finish clears running_, and it is reached through work given to the monitor, so no
    // reset begins while that isn't running.
    if (running_ || !parts_.monitor.running()) return;
    LOG_V() << "RESET CameraSettings";
    running_ = true;
    if (link_.can(Capability::ExtendedSettings)) {
        emit toneCurveResetRequested(link_.serial);
        emit virtualCameraResetRequested();
    }
    link_.can(Capability::ResetsItself) ? leaveItToCamera() : sendEachSetting();
    // Not at the end: by then the camera may have restarted, and this object be gone.
    parts_.presets.clear();
}

void CameraReset::leaveItToCamera() {
    parts_.monitor.post([this] {
        // A camera may restart before it confirms the command, so only its silence beforehand tells.
        const bool answered = link_.readMode().has_value();
        const bool confirmed = link_.vendor->ResetCameraParams();
        if (!confirmed) LOG_E() << "failed to reset the camera";
        // Silence takes both failures: a camera that told its mode but never confirmed the command
        // counts as reset.
        finishLater(!answered && !confirmed);
    });
}

/// Most settings that are at their default cost no command, and one that fails is passed over.
void CameraReset::sendEachSetting() {
    const bool newer = link_.can(Capability::ExtendedSettings);
    if (newer) {
        // Stays on for the length of the reset; the last posted step switches it off.
        perform({{"lower resolution", [this] { return link_.vendor->SetLowerResolutionMode(1); }}});
        for (const CameraSetting setting :
             {CameraSetting::CaptureMode, CameraSetting::AutoFocus, CameraSetting::Hdr})
            parts_.settings.reset(setting);
    }
    parts_.settings.resetImageSettings(Asker::Reset);
    if (newer) perform({{"video mode", [this] { return link_.sendMode(VideoMode::Normal, {}); }}});
    // The picture rows were dealt with above, so they must stand first in settingRows: with 10 of
    // them, the loop starts at index 10.
    for (const SettingRow& row : settingRows().subspan(pictureRows().size())) {
        if (newer) resetWhatComesBefore(row.setting);
        parts_.settings.reset(row.setting);
    }
    // A series of its own, so that refusals of earlier settings don't count: `refused` is filled
    // only if this last question fails.
    perform({{"answer", [this] { return link_.readMode().has_value(); }}},
            [this, newer](const QStringList& refused) {
                parts_.modes.updateVideoMode();
                parts_.monitor.post([this, newer, silent = !refused.isEmpty()] {
                    // Tried with a silent camera too: it must not stay in its lower resolution.
                    if (newer) link_.vendor->SetLowerResolutionMode(0);
                    finishLater(silent);
                });
            });
}

/// The last settings change the camera's formats, so all else is done by then.
void CameraReset::resetWhatComesBefore(CameraSetting setting) {
    // These extras hang on rows of settingRows: without the Roll row, for example, the position
    // would not be reset.
    if (setting == CameraSetting::UltimatePrivacy) resetLooks();
    if (setting == CameraSetting::Roll) resetPosition();
    if (setting == CameraSetting::VerticalMode && link_.can(Capability::AutoTrack))
        perform({{"tracking", [this] {
                      return link_.vendor->SetDefaultTrackMode(0) &&
                             link_.sendMode(VideoMode::AutoTracking, {});
                  }}});
}

void CameraReset::resetLooks() {
    emit parts_.looks.filterAsked(0);
    // The comma expression drops what ClearTemplate returns and yields true, so only a refused
    // filter matters below.
    perform({{kFilter, [this] { return link_.vendor->SetFilterType(0); }},
             {"image templates", [this] { return parts_.looks.ClearTemplate(), true; }}},
            [this](const QStringList& refused) {
                if (!refused.contains(kFilter)) parts_.looks.assumeFilter(0);
            });
}

void CameraReset::resetPosition() {
    const int zoom = parts_.ptz.minZoomPercent();
    parts_.ptz.adoptZoom(zoom);
    parts_.modes.assumeDeskViewAngle(uvc::VideoModeAuxiliaryData().hostpitch);
    perform({{"position", [this] { return link_.vendor->SetPanTiltAbsolute(0, 0); }},
             {"zoom", [this, zoom] { return link_.standard->SetZoom(zoom); }}});
}

void CameraReset::perform(std::vector<Series::Step> steps,
                          std::function<void(const QStringList& refused)> ended) {
    parts_.monitor.perform({.steps = std::move(steps), .ended = std::move(ended)});
}

void CameraReset::finishLater(bool cameraIsSilent) {
    // Queued, so finish runs in this object's thread, and Qt drops the call if the object is
    // destroyed first.
    QMetaObject::invokeMethod(
        this, [this, cameraIsSilent] { finish(cameraIsSilent); }, Qt::QueuedConnection);
}

void CameraReset::finish(bool cameraIsSilent) {
    // Cleared before the signals, so that a slot may call start again.
    running_ = false;
    if (cameraIsSilent) {
        LOG_E() << "the reset was broken off: the camera doesn't answer";
        emit brokenOff();
    }
    emit finished();
}

}  // namespace Webcam

#include "moc_camera_reset.cpp"
