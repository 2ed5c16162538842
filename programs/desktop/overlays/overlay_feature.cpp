/*
 * Connects the overlays to the rest of the program: the cameras, the preview and the installation
 * of the virtual camera. A change of camera takes two steps, first letting go of the old one and
 * then, when the preview has followed, binding the new one.
 */
#include "desktop/overlays/overlay_feature.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {

OverlayFeature::OverlayFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                               VirtualCameraZeruzezera& effects, PresetSceneManager& presets)
    : controller(effects, previewer, presets) {
    // While the preview changes over, the overlays belong to no camera. Else the old camera's scene would
    // follow the new camera's format.
    QObject::connect(&cameras, &CameraZeruzezera::cameraChanged, &controller,
                     [this] { controller.setCamera(nullptr); });
    // The camera is asked for only now, so the latest one counts after several quick changes.
    QObject::connect(&previewer, &CameraPreviewer::cameraChanged, &controller,
                     [this, &cameras] { controller.setCamera(cameras.camera()); });
    QObject::connect(&cameras, &CameraZeruzezera::cameraFound, &controller, [this](CameraKorva& camera) {
        // Each camera has its own reset object, and the connection ends with that object.
        QObject::connect(&camera.reset(), &CameraReset::virtualCameraResetRequested, &controller,
                         [this, &camera] { controller.reset(camera); });
    });
    QObject::connect(&effects.virtualCamInstallZeruzezera(),
                     &VirtualCamInstallZeruzezera::virtualCameraInstallStatus, &controller,
                     &OverlayZeruzezera::reloadStorageForVirtualCameraReady);
}

}  // namespace Webcam
