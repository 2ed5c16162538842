#pragma once

#include "platform/devices/video_input.h"
#include "platform/devices/video_stream.h"

namespace platform {

/// Changes the configuration to the camera's mode that is nearest in size, and of those in rate. False when
/// the camera tells of none.
[[nodiscard]] bool chooseNearestMode(const VideoInputEntry& camera, VideoStreamConfig& config);

}  // namespace platform
