#pragma once

#include "platform/devices/driver_kit.h"
#include "uvc/simple_class.h"

/// The driver that a camera needs in its vendor's USB mode, in which it takes firmware.
namespace usb_driver {

namespace kit = platform::driver_kit;

inline constexpr char kPackageFolder[] = "usb_driver";
inline constexpr kit::DriverType kDriverType = kit::DriverType::LibusbK;

inline kit::Device cameraDevice() {
    return {.vendorId = uvc::simple_class::kVendorId,
            .productId = uvc::simple_class::kProductId,
            .description = "Amba SIMPLE Class"};
}

/// Below the working folder.
inline kit::Package cameraPackage() {
    return {.folder = std::filesystem::path(".") / kPackageFolder, .inf = "Amba_SIMPLE_Class.inf"};
}

}  // namespace usb_driver
