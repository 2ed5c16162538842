#pragma once

#include <memory>
#include <vector>

#include "platform/devices/video_input.h"
#include "platform/devices/video_stream.h"

/// Cameras that are programs: the source filters that have registered as video inputs.
namespace platform::simulated {

void listFilterInputs(std::vector<VideoInputEntry>& inputs);
/// Null when the entry isn't a filter's.
std::unique_ptr<VideoStream> createFilterStream(const VideoInputEntry& input);

}  // namespace platform::simulated
