#pragma once

#include "platform/devices/device_events.h"
#include "platform/devices/video_input.h"
#include "platform/devices/video_stream.h"
#include "platform/linux/devices/v4l2/usb_cameras.h"

/// Real cameras, by Linux's driver for the USB video class.
namespace platform::v4l2 {

[[nodiscard]] DeviceResult openInput(const UsbCamera& camera, std::shared_ptr<VideoInput>& input);
[[nodiscard]] std::unique_ptr<VideoStream> createStream(const VideoInputEntry& input);
/// Also tells when the rights to a camera change, as they do a moment after it was plugged in.
[[nodiscard]] std::unique_ptr<DeviceWatch> watchDevices(std::function<void()> onChange);

}  // namespace platform::v4l2
