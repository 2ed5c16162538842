/*
 * Init() gets the camera's filter through the vendor link; until then filterTypeInUse() gives 0.
 */
#include "desktop/camera/camera_looks.h"

#include "desktop/camera/camera_korva.h"

namespace Webcam {

void CameraLooks::Init() {
    camera_.link().vendor->GetFilterInfo(filter_);
}

bool CameraLooks::setFilterMode(int, bool) {
    return false;
}

void CameraLooks::ClearTemplate() {}

}  // namespace Webcam
