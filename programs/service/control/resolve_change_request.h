#pragma once

#include "service/session/change_request.h"

class CameraControl;

namespace korva::vcam {

/// What a client's control changes. `current` completes the groups of which a control carries one value. What
/// can't be used is left out.
ChangeRequest ResolveChangeRequest(const CameraControl& control, const CameraConfig& current);

}  // namespace korva::vcam
