/*
 * Connects the controls of the active camera with the cameras, the preview, the virtual camera and
 * event tracking. A new active camera reaches the parts through setCamera, while prepare runs for
 * each camera that is found, so that a reset also works for one that isn't active.
 */
#include "desktop/camera_controls/camera_controls.h"

#include <algorithm>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {

CameraControls::CameraControls(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                               VirtualCameraZeruzezera& virtualCamera)
    : cameras_(cameras),
      contents_({.picture = picture_, .previewer = previewer, .virtualCamera = virtualCamera}) {
    connect(&cameras, &CameraZeruzezera::cameraFound, this, &CameraControls::prepare);
    contributeToEvents();
    connect(&virtualCamera.virtualCamInstallZeruzezera(),
            &VirtualCamInstallZeruzezera::virtualCameraInstallStatus, &presets_,
            &PresetSceneManager::useEffectsAgain);
    connect(&previewer, &CameraPreviewer::previewStartedResync, &presets_,
            &PresetSceneManager::takeMissingPictureSoon);
}

void CameraControls::contributeToEvents() {
    EventTracker& events = *EventTracker::instance();
    events.contribute(EventBlock::ExposureCurve, *this, [this](const EventCamera&) {
        return EventProperties{{"curve", curve_.ControlPointTexts()}};
    });
    // Looks presets up by the serial number of the event's camera. With three presets and no
    // default among them, total_presets is 3 and the two default properties are left out.
    events.contribute(EventBlock::Presets, *this, [this](const EventCamera& camera) {
        const std::vector<PresetSceneInfo> presets = presets_.presetsOf(camera.serial);
        EventProperties properties{{"total_presets", static_cast<int>(presets.size())}};
        const auto chosen = std::ranges::find_if(presets, &PresetSceneInfo::is_default);
        if (chosen == presets.end()) return properties;
        properties["default_preset_scene_id"] = QString::number(chosen->id);
        properties["default_preset_scene_name"] = chosen->name;
        return properties;
    });
}

/// Any camera can be reset, not only the active one.
void CameraControls::prepare(CameraKorva& camera) {
    // The camera itself is the context, since the static function needs nothing from this object.
    connect(&camera.reset(), &CameraReset::toneCurveResetRequested, &camera,
            &SplineManager::ResetControlCurve);
    // The active camera's curve is reset through curve_, the object that shows it; for another
    // camera the static function finds the curve by serial number. The guarded pointer is null
    // once the camera is gone.
    connect(&camera.settings(), &CameraSettings::toneCurvePointsReset, this,
            [this, reset = QPointer(&camera)] {
                if (!reset) return;
                reset == cameras_.camera() ? curve_.resetControlPoint()
                                           : SplineManager::ResetControlCurve(reset->serialNum());
            });
}

// The one place that hands out the active camera: a new part that follows it has to be added here.
// presetsByAge_ is missing because it is built on presets_.
void CameraControls::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    presets_.setCamera(camera);
    reactions_.setCamera(camera);
    picture_.setCamera(camera);
    ptz_.setCamera(camera);
    curve_.setCamera(camera);
}

}  // namespace Webcam
