#include "platform/devices/nearest_mode.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace platform {
namespace {

std::vector<StreamCapability> captureModes(const VideoInputEntry& camera) {
    std::shared_ptr<VideoInput> input;
    std::vector<VideoPin> pins;
    std::vector<StreamCapability> modes;
    if (VideoInput::open(camera, input) != device_result::kOk || input->pins(pins) < 0) return modes;
    for (const VideoPin& pin : pins) {
        if (pin.category == VideoPin::Category::Capture && pin.capabilities)
            modes.insert(modes.end(), pin.capabilities->begin(), pin.capabilities->end());
    }
    return modes;
}

}  // namespace

bool chooseNearestMode(const VideoInputEntry& camera, VideoStreamConfig& config) {
    const auto interval = [&](const StreamCapability& mode) {
        return std::min(std::max(config.frameInterval, mode.minFrameInterval), mode.maxFrameInterval);
    };
    const auto distance = [&](const StreamCapability& mode) {
        return std::pair(std::abs(mode.width - config.width) + std::abs(mode.height - config.height),
                         std::abs(interval(mode) - config.frameInterval));
    };
    const std::vector<StreamCapability> modes = captureModes(camera);
    const auto nearest = std::ranges::min_element(modes, {}, distance);
    if (nearest == modes.end()) return false;
    config.frameInterval = interval(*nearest);
    config.width = nearest->width;
    config.height = nearest->height;
    config.format = VideoFormat::MJPEG;
    return true;
}

}  // namespace platform
