#include "desktop/camera_controls/camera_controls.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/event_tracker.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {

CameraControls::CameraControls(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                               VirtualCameraZeruzezera& virtualCamera)
    : cameras_(cameras),
      contents_(
          {.cameras = cameras, .picture = picture_, .previewer = previewer, .virtualCamera = virtualCamera}) {
    connect(&cameras, &CameraZeruzezera::cameraFound, this, &CameraControls::prepare);
    EventTracker::instance()->contribute(EventBlock::ExposureCurve, *this, [this](const EventCamera&) {
        return EventProperties{{"curve", curve_.ControlPointTexts()}};
    });
    connect(&virtualCamera.virtualCamInstallZeruzezera(),
            &VirtualCamInstallZeruzezera::virtualCameraInstallStatus, &presets_,
            &PresetSceneManager::useEffectsAgain);
    connect(&previewer, &CameraPreviewer::previewStartedResync, &presets_,
            &PresetSceneManager::takeMissingPictureSoon);
}

/// Any camera can be reset, not only the active one.
void CameraControls::prepare(CameraKorva& camera) {
    camera.presets().setSurroundings(&contents_);
    connect(&camera, &CameraKorva::toneCurveResetRequested, &camera, &SplineManager::ResetControlCurve);
    connect(&camera, &CameraKorva::toneCurvePointsReset, this, [this, reset = QPointer(&camera)] {
        if (!reset) return;
        reset == cameras_.camera() ? curve_.resetControlPoint()
                                   : SplineManager::ResetControlCurve(reset->serialNum());
    });
}

void CameraControls::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    presets_.setCamera(camera);
    reactions_.setCamera(camera);
    picture_.setCamera(camera);
    ptz_.setCamera(camera);
    curve_.setCamera(camera);
}

}  // namespace Webcam
