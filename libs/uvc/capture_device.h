#pragma once

#include <memory>

#include "platform/devices/video_input.h"
#include "uvc/camera_records.h"

namespace uvc {

/// Opens exactly this camera: both names must be equal. kFalse when there is none, or none that can be
/// opened; kAccessDenied when this user may not.
platform::DeviceResult FindCaptureDevice(const UVCCameraInfo& camera,
                                         std::shared_ptr<platform::VideoInput>& input);

}  // namespace uvc
