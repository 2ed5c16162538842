#include "desktop/camera/device/camera_reset.h"

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/factory_settings.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

/// The settings after a reset, with what the user changed from `before` to `now` while it ran.
KnownSettings withChanges(KnownSettings after, const KnownSettings& before, const KnownSettings& now) {
    const auto keep = [&](auto setting) {
        if (setting(now) != setting(before)) setting(after) = setting(now);
    };
#define KEEP(member) keep([&](auto& settings) -> auto& { return settings.member; })
    KEEP(picture.autoExposure);
    KEEP(picture.compensation);
    KEEP(picture.isoIndex);
    KEEP(picture.shutterIndex);
    KEEP(picture.autoWhiteBalance);
    KEEP(picture.whiteBalance);
    KEEP(picture.autoFocus);
    KEEP(picture.manualFocus);
    for (std::size_t i = 0; i < now.picture.levels.size(); ++i)
        KEEP(picture.levels[i].value);
    for (std::size_t i = 0; i < now.switches.functions.size(); ++i)
        KEEP(switches.functions[i]);
    for (std::size_t i = 0; i < now.switches.gestures.size(); ++i)
        KEEP(switches.gestures[i]);
    KEEP(switches.trackingSpeed);
    KEEP(switches.compositionType);
    KEEP(switches.antiFlash);
    KEEP(switches.horizontalCorrection);
    KEEP(switches.privacy);
    KEEP(looks.filter);
    KEEP(sound.denoise);
    KEEP(sound.captureMode);
    KEEP(sound.directionMode);
    KEEP(zoom);
    KEEP(roll);
    KEEP(deskViewAngle);
#undef KEEP
    return after;
}

}  // namespace

void CameraReset::start() {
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
        QMetaObject::invokeMethod(
            this, [this, silent = !answered && !confirmed] { finish(silent); }, Qt::QueuedConnection);
    });
}

KnownSettings CameraReset::known() const {
    return {.picture = parts_.picture.values(),
            .looks = parts_.looks.values(),
            .switches = parts_.switches.values(),
            .sound = parts_.sound.values(),
            .zoom = parts_.ptz.zoomPercent(),
            .minZoom = parts_.ptz.minZoomPercent(),
            .roll = parts_.ptz.roll(),
            .deskViewAngle = parts_.modes.deskViewAngle()};
}

void CameraReset::sendEachSetting() {
    parts_.monitor.post([this, before = known()] {
        const auto adoptAndFinish = [this, before,
                                     outcome = sendFactorySettings(link_, parts_.monitor, before)] {
            adopt(withChanges(outcome.settings, before, known()));
            finish(outcome.brokenOff);
        };
        QMetaObject::invokeMethod(this, adoptAndFinish, Qt::QueuedConnection);
    });
}

/// Tells what the parts would have told, had they sent the commands themselves. The mode comes with the
/// camera's next report.
void CameraReset::adopt(const KnownSettings& settings) {
    const bool captureModeChanged = settings.sound.captureMode != parts_.sound.captureMode();
    parts_.picture.adopt(settings.picture);
    parts_.looks.adopt(settings.looks);
    parts_.switches.adopt(settings.switches);
    parts_.sound.adopt(settings.sound);
    parts_.ptz.adopt(settings.zoom, settings.roll);
    parts_.modes.assumeDeskViewAngle(settings.deskViewAngle);
    parts_.modes.updateVideoMode();

    emit parts_.picture.toneCurvePointsReset();
    emit parts_.picture.imageReset();
    if (link_.can(Capability::ImageFilters)) emit parts_.looks.filterAsked(0);
    if (captureModeChanged) emit parts_.sound.captureModeChosen(settings.sound.captureMode);
    emit presetLeft();
}

void CameraReset::finish(bool cameraIsSilent) {
    running_ = false;
    if (cameraIsSilent) {
        LOG_E() << "the reset was broken off: the camera doesn't answer";
        emit brokenOff();
    }
    emit finished();
}

}  // namespace Webcam

#include "moc_camera_reset.cpp"
