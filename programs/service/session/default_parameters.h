#pragma once

#include "service/stages/camera_config.h"
#include "vcam/virtual_cam_param.h"

namespace korva::vcam {

/// Takes over the effects of the last-used entry. What it doesn't switch on keeps its settings; overlays are
/// those that are stored for the camera.
void ApplyTo(const CamDefaultParam& defaults, CameraConfig& config);

}  // namespace korva::vcam
