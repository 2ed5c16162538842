#pragma once

#include <optional>
#include <string>
#include <vector>

#include "uvc/camera_records.h"

namespace korva::vcam {

/// The cameras that can stand behind the virtual one, in the system's order.
std::vector<uvc::UVCCameraInfo> ListCameras();

/// Asks the camera; empty when it doesn't answer.
std::string SerialOf(const uvc::UVCCameraInfo& camera);

/// The first camera that has this serial number or this display name. Empty texts match none.
std::optional<uvc::UVCCameraInfo> FindCamera(const std::vector<uvc::UVCCameraInfo>& cameras,
                                             const std::string& serial, const std::string& displayName);

}  // namespace korva::vcam
