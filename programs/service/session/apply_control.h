#pragma once

#include "service/stages/camera_config.h"

class CameraControl;

namespace korva::vcam {

struct VirtualCamParam;

/// Changes what a client's control names, and nothing else. What can't be used is left out, and so is what
/// the session does itself: a resolution, a pause and the smart whiteboard.
void applyControl(const CameraControl& control, CameraConfig& config);

/// Takes over what is stored for a camera, but for what is behind the person.
void applyStored(const VirtualCamParam& stored, CameraConfig& config);

}  // namespace korva::vcam
