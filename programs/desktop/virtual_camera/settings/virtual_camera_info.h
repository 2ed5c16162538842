#pragma once

#include "desktop/camera/presets/preset_scene.h"
#include "vcam/virtual_cam_param.h"

namespace Webcam {

/// What a preset remembers of a camera's entry in the parameter file; `opened` tells whether the preview
/// shows the virtual camera.
VirtualCameraInfo GetCurrentVirtualCameraInfo(const korva::vcam::VirtualCamParam& param, bool opened);

/// The entry's part in a reset of the camera: no background effect any longer. Beauty and the files that the
/// user chose stay.
void ResetVirtualCameraParams(korva::vcam::VirtualCamParam& param);

}  // namespace Webcam
