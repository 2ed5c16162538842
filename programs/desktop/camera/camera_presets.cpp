/*
 * Signals through the CameraKorva it refers to, as this class is no QObject itself.
 */
#include "desktop/camera/camera_presets.h"

#include "desktop/camera/camera_korva.h"

namespace Webcam {

void CameraPresets::ReloadProjectFile(bool) {
    emit camera_.presetSceneInfosChanged();
}

void CameraPresets::clear() {
    emit camera_.presetSceneInfosChanged();
}

}  // namespace Webcam
