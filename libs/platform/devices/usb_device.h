#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

/// Raw access to a USB device, real or simulated. Results below 0 are libusb's error codes.
namespace platform {

class UsbDevice {
public:
    virtual ~UsbDevice() = default;

    virtual int claimInterface(int number) = 0;
    virtual int releaseInterface(int number) = 0;
    /// Returns the bytes transferred. A time of 0 waits without limit.
    virtual int controlTransfer(std::uint8_t requestType, std::uint8_t request, std::uint16_t value,
                                std::uint16_t index, std::span<std::byte> data,
                                std::chrono::milliseconds time) = 0;
    virtual int bulkTransfer(std::uint8_t endpoint, std::span<std::byte> data, int& transferred,
                             std::chrono::milliseconds time) = 0;
};

/// A session with the USB system. It must outlive the devices that it opened.
class UsbContext {
public:
    /// Level 1 error to 4 debug, and libusb's message behind the session that it comes from.
    using Log = std::function<void(int level, const std::string& message)>;

    /// Nothing, and the error code, when USB can't be reached.
    static std::unique_ptr<UsbContext> create(Log log, int& error);
    virtual ~UsbContext() = default;

    virtual std::unique_ptr<UsbDevice> open(std::uint16_t vendorId, std::uint16_t productId) = 0;
    /// Never opens a real device, though one with these ids may be on the bus.
    virtual std::unique_ptr<UsbDevice> openSimulated(std::uint16_t vendorId, std::uint16_t productId) = 0;
    /// Whether such a device is there, but this user may not open it. On Linux its udev rule is missing then.
    [[nodiscard]] virtual bool isLocked(std::uint16_t vendorId, std::uint16_t productId) = 0;
};

/// The name of an error code, as "LIBUSB_ERROR_NO_DEVICE".
std::string usbErrorName(int code);

}  // namespace platform
