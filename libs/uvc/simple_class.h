#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/devices/usb_device.h"
#include "platform/system/clock.h"
#include "uvc/payload.h"

/// The camera's other face. After a switch command it leaves the bus as a camera and is back some seconds
/// later as a USB device of the vendor's own class, the simple class. So it hands out files, takes firmware
/// and measures speed.
namespace uvc::simple_class {

inline constexpr std::uint16_t kVendorId = 0x4255;
inline constexpr std::uint16_t kProductId = 0x1234;
inline constexpr int kInterface = 0;
inline constexpr std::uint8_t kToCamera = 0x01;
inline constexpr std::uint8_t kFromCamera = 0x82;

enum class Request : std::uint16_t { SpeedTest = 1, Leave = 2, Upload = 4, Download = 5, Photo = 6 };

inline constexpr std::chrono::seconds kRequestTime{10};

/// What a camera notes about itself, below this folder.
inline constexpr const char* kLogFolder = "A:\\AFLOG\\factory\\";
inline constexpr std::array kLogFiles = {"COMMON.txt", "STAT.txt", "FOCUS.txt"};

/// Both return libusb's result: bytes, or an error below 0.
int send(platform::UsbDevice& device, Request request, std::span<std::byte> record);
int receive(platform::UsbDevice& device, Request request, std::span<std::byte> record);
int sendByte(platform::UsbDevice& device, Request request, std::uint8_t value);

/// A session whose messages go into the log. Nothing, with a log line, when USB can't be reached.
std::unique_ptr<platform::UsbContext> createContext();
void logNotFound();

/// Copies a file of the camera to this PC. 0 when it is complete; -1 the camera refused or failed, -2 the
/// local file can't be written, -3 the transfer broke off. What came until then stays on the disk.
int DownloadFileFromCamera(platform::UsbDevice& device, const std::string& remote, const std::string& local);

/// The device of one camera handle. It stays open from one operation to the next, until the camera is sent
/// back.
class Mode {
public:
    /// One operation at a time; `end` says that it is over. False, with a log line, while another one runs.
    bool begin();
    void end() { busy_ = false; }

    /// Opens the device unless it is open. The camera needs time to come back, so each attempt begins with a
    /// pause.
    bool open(int attempts, platform::clock::Duration pause);
    platform::UsbDevice& device() { return *device_; }

    /// Makes it a camera again. Without an open device nothing happens.
    void leave();

private:
    std::atomic<bool> busy_ = false;
    std::unique_ptr<platform::UsbContext> context_;
    std::unique_ptr<platform::UsbDevice> device_;
};

}  // namespace uvc::simple_class
