#include "desktop/camera/device/camera_reset.h"

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/factory_settings.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/common/log.h"

namespace Webcam {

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
        if (!link_.vendor->ResetCameraParams()) LOG_E() << "failed to reset the camera";
        QMetaObject::invokeMethod(this, &CameraReset::finish, Qt::QueuedConnection);
    });
}

void CameraReset::sendEachSetting() {
    const KnownSettings before{.picture = parts_.picture.values(),
                               .looks = parts_.looks.values(),
                               .switches = parts_.switches.values(),
                               .sound = parts_.sound.values(),
                               .zoom = parts_.ptz.zoomPercent(),
                               .minZoom = parts_.ptz.minZoomPercent(),
                               .roll = parts_.ptz.roll(),
                               .deskViewAngle = parts_.modes.deskViewAngle()};
    parts_.monitor.post([this, before] {
        const KnownSettings after = sendFactorySettings(link_, parts_.monitor, before);
        const auto adoptAndFinish = [this, after] {
            adopt(after);
            finish();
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

void CameraReset::finish() {
    running_ = false;
    emit finished();
}

}  // namespace Webcam

#include "moc_camera_reset.cpp"
