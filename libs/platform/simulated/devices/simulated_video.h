#pragma once

#include "platform/devices/video_input.h"
#include "platform/devices/video_stream.h"

/// Simulated cameras as video inputs. An entry's reference is the camera's socket.
namespace platform::simulated {

void listCameraInputs(std::vector<VideoInputEntry>& inputs);
[[nodiscard]] DeviceResult openCameraInput(const VideoInputEntry& entry, std::shared_ptr<VideoInput>& input);
[[nodiscard]] std::unique_ptr<VideoStream> createCameraStream(const VideoInputEntry& input);

}  // namespace platform::simulated
