#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "uvc/camera_records.h"

namespace korva::vcam {

/// The cameras that can stand behind the virtual one, in the system's order.
std::vector<uvc::UVCCameraInfo> ListCameras();
/// Waits until there is one; empty only when a stop is requested.
std::vector<uvc::UVCCameraInfo> WaitForCameras(std::stop_token stop);

/// The first camera that has this serial number or this display name. Empty texts match none.
std::optional<uvc::UVCCameraInfo> FindCamera(const std::vector<uvc::UVCCameraInfo>& cameras,
                                             const std::string& serial, const std::string& displayName);

}  // namespace korva::vcam
