#pragma once

#include <cstdint>

#include "camsim/bytes.h"
#include "camsim/usb/descriptors.h"
#include "platform/devices/video_input.h"

/// The requests of the video class to a camera's controls.
namespace usb {

struct ControlRequest {
    std::uint8_t request = 0;
    std::uint8_t entity = 0;
    std::uint8_t selector = 0;
};

[[nodiscard]] ControlMasks controlsOf(platform::VideoInput& camera);

/// `data` holds what the host writes, or gets what it reads.
[[nodiscard]] platform::DeviceResult passOn(platform::VideoInput& camera, const ControlRequest& request,
                                            Bytes& data);

}  // namespace usb
