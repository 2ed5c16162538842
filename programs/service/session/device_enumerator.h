#pragma once

#include <vector>

#include "uvc/camera_records.h"
#include "vcam/next_camera.h"

namespace korva::vcam {

/// The cameras that can stand behind the virtual one, in the system's order.
std::vector<uvc::UVCCameraInfo> ListCameras();

struct IdentifiedCamera {
    uvc::UVCCameraInfo info;
    CameraId id;
    bool operator==(const IdentifiedCamera&) const = default;
};
/// Asks each camera for its serial number.
std::vector<IdentifiedCamera> Identify(const std::vector<uvc::UVCCameraInfo>& cameras);

}  // namespace korva::vcam
