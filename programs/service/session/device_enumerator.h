#pragma once

#include <string>
#include <vector>

#include "uvc/camera_records.h"
#include "vcam/next_camera.h"

namespace korva::vcam {

/// The cameras that can stand behind the virtual one, in the system's order.
std::vector<uvc::UVCCameraInfo> ListCameras();

struct IdentifiedCamera {
    uvc::UVCCameraInfo info;
    CameraId id;
};
/// Asks each camera for its serial number.
std::vector<IdentifiedCamera> Identify(const std::vector<uvc::UVCCameraInfo>& cameras);

/// The one whose turn it is (see vcam/next_camera.h); null where none is there.
const IdentifiedCamera* NextCamera(const std::vector<IdentifiedCamera>& cameras, StoredCameras stored,
                                   std::span<const CameraId> kept);

}  // namespace korva::vcam
