/*
 * Fetches the autofocus state over the camera's standard controls in Init and keeps it in the
 * object, so autoFocusChecked answers without asking the camera.
 */
#include "desktop/camera/camera_picture.h"

#include "desktop/camera/camera_korva.h"

namespace Webcam {

bool CameraPicture::Init() {
    return camera_.link().standard->GetAutoFocus(auto_focus_);
}

void CameraPicture::RefreshImageParamsFromCamera() {}

void CameraPicture::resetImageSettings(bool) {}

void CameraPicture::setAutoFocusCheckedImp(bool, bool) {}

void CameraPicture::setManualFocusValueImp(long, bool) {}

void CameraPicture::hdrSwitched(bool) {}

bool CameraPicture::reread(Group) {
    return true;
}

}  // namespace Webcam
