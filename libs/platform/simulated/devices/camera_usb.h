#pragma once

#include <memory>

#include "platform/devices/usb_device.h"

namespace platform::simulated {

/// What cameras show in their vendor's USB mode.
inline constexpr std::uint16_t kUsbVendor = 0x4255;
inline constexpr std::uint16_t kUsbProduct = 0x1234;

/// The first simulated camera in that mode; nothing without one.
std::unique_ptr<UsbDevice> openCameraUsb(std::uint16_t vendorId, std::uint16_t productId);

}  // namespace platform::simulated
