#pragma once

#include <memory>

#include "platform/devices/usb_device.h"

namespace platform::simulated {

/// What cameras show in their vendor's USB mode.
inline constexpr std::uint16_t kUsbVendor = 0x4255;
inline constexpr std::uint16_t kUsbProduct = 0x1234;

struct CameraDescription;
/// Whether the PC came with a driver for that mode of this camera, or one was installed.
bool hasUsbDriver(const CameraDescription& camera);

/// The first simulated camera that is in that mode and has a driver; nothing without one.
std::unique_ptr<UsbDevice> openCameraUsb(std::uint16_t vendorId, std::uint16_t productId);

}  // namespace platform::simulated
