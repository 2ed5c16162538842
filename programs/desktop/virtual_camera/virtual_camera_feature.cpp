#include "desktop/virtual_camera/virtual_camera_feature.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"

namespace Webcam {

VirtualCameraFeature::VirtualCameraFeature(VirtualCameraZeruzezera& effects, CameraZeruzezera& cameras,
                                           CameraPreviewer& previewer)
    : effects_(effects), handOver_(previewer, effects) {
    connect(&cameras, &CameraZeruzezera::cameraChanged, this, [this, &cameras] {
        effects_.setCamera(cameras.activeCamera());
        handOver_.setCamera(cameras.camera());
    });
    connect(&cameras, &CameraZeruzezera::cameraListChanged, this,
            [this, &cameras] { followResets(cameras); });
    connect(&cameras, &CameraZeruzezera::resetStarted, this, [this] {
        effects_.resetVirtualCameraParams();
        handOver_.ignoreNextRequest();
    });
    connect(&effects, &VirtualCameraZeruzezera::showToast, &cameras, &CameraZeruzezera::showToast);
    connect(&effects.backgroundBlurViewModel(), &BackgroundBlurViewModel::showMainWindow, &cameras,
            &CameraZeruzezera::onShowMainWindow);
}

/// Any camera can be reset, not only the active one.
void VirtualCameraFeature::followResets(const CameraZeruzezera& cameras) {
    for (const CameraKorva* const camera : cameras.cameraList()) {
        camera->disconnect(this);
        connect(camera, &CameraKorva::virtualCameraResetRequested, this,
                [this, camera] { effects_.resetRecordOf(*camera); });
    }
}

}  // namespace Webcam
