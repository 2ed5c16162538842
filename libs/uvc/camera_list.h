#pragma once

#include <string>
#include <vector>

#include "platform/devices/device_result.h"
#include "uvc/camera_records.h"

namespace uvc {

/// Appends the supported cameras in the system's order and tells whether the virtual camera is registered.
/// Negative when the system's devices can't be listed, or there are none at all.
platform::DeviceResult GetCameraList(std::vector<UVCCameraInfo>& cameras, bool& has_virtual_camera);

/// Whether the system denies this user the camera.
[[nodiscard]] bool isForbidden(const UVCCameraInfo& camera);

/// Takes the vendor and product ids out of a display name; leaves them untouched when it holds none.
void ParseUsbDevicePath(const std::string& display_name, std::uint16_t& vid, std::uint16_t& pid);

}  // namespace uvc
