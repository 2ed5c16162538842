#include "platform/devices/usb_device.h"

#include <algorithm>
#include <mutex>
#include <sstream>

#include <libusb.h>

#include "platform/simulated/devices/camera_usb.h"
#include "platform/system/simulated_pc.h"

namespace platform {
namespace {

unsigned milliseconds(std::chrono::milliseconds time) {
    return static_cast<unsigned>(time.count());
}

class LibusbDevice final : public UsbDevice {
public:
    explicit LibusbDevice(libusb_device_handle* handle) : handle_(handle) {}
    ~LibusbDevice() override { libusb_close(handle_); }

    int claimInterface(int number) override { return libusb_claim_interface(handle_, number); }
    int releaseInterface(int number) override { return libusb_release_interface(handle_, number); }

    int controlTransfer(std::uint8_t requestType, std::uint8_t request, std::uint16_t value,
                        std::uint16_t index, std::span<std::byte> data,
                        std::chrono::milliseconds time) override {
        return libusb_control_transfer(handle_, requestType, request, value, index,
                                       reinterpret_cast<unsigned char*>(data.data()),
                                       static_cast<std::uint16_t>(data.size()), milliseconds(time));
    }

    int bulkTransfer(std::uint8_t endpoint, std::span<std::byte> data, int& transferred,
                     std::chrono::milliseconds time) override {
        return libusb_bulk_transfer(handle_, endpoint, reinterpret_cast<unsigned char*>(data.data()),
                                    static_cast<int>(data.size()), &transferred, milliseconds(time));
    }

private:
    libusb_device_handle* handle_;
};

/// libusb has one receiver for the messages of all sessions: that of the session made last.
std::mutex logMutex;
UsbContext::Log currentLog;

void receiveLog(libusb_context* context, libusb_log_level level, const char* message) {
    std::ostringstream line;
    line << "[ctx: ";
    context ? line << context : line << "null";
    line << "]: " << (message ? message : "null");
    const std::lock_guard lock(logMutex);
    if (currentLog) currentLog(level, line.str());
}

bool hasIds(libusb_device* device, std::uint16_t vendorId, std::uint16_t productId) {
    libusb_device_descriptor facts{};
    return libusb_get_device_descriptor(device, &facts) == LIBUSB_SUCCESS && facts.idVendor == vendorId &&
           facts.idProduct == productId;
}

bool refusesToOpen(libusb_device* device) {
    libusb_device_handle* handle = nullptr;
    const int result = libusb_open(device, &handle);
    if (handle) libusb_close(handle);
    return result == LIBUSB_ERROR_ACCESS;
}

class LibusbContext final : public UsbContext {
public:
    explicit LibusbContext(libusb_context* context) : context_(context) {}
    ~LibusbContext() override { libusb_exit(context_); }

    std::unique_ptr<UsbDevice> open(std::uint16_t vendorId, std::uint16_t productId) override {
        if (auto camera = openSimulated(vendorId, productId)) return camera;
        if (simulatedPcIsNamed()) return nullptr;  // No test sends firmware to a developer's camera.
        libusb_device_handle* handle = libusb_open_device_with_vid_pid(context_, vendorId, productId);
        return handle ? std::make_unique<LibusbDevice>(handle) : nullptr;
    }

    std::unique_ptr<UsbDevice> openSimulated(std::uint16_t vendorId, std::uint16_t productId) override {
        return simulated::openCameraUsb(vendorId, productId);
    }

    bool isLocked(std::uint16_t vendorId, std::uint16_t productId) override {
        libusb_device** devices = nullptr;
        const ssize_t count = libusb_get_device_list(context_, &devices);
        const bool locked = std::any_of(devices, devices + std::max<ssize_t>(count, 0), [&](auto* device) {
            return hasIds(device, vendorId, productId) && refusesToOpen(device);
        });
        if (devices) libusb_free_device_list(devices, 1);
        return locked;
    }

private:
    libusb_context* context_;
};

}  // namespace

std::unique_ptr<UsbContext> UsbContext::create(Log log, int& error) {
    libusb_context* context = nullptr;
    error = libusb_init(&context);
    if (error != LIBUSB_SUCCESS) return nullptr;
    if (log) {
        const std::lock_guard lock(logMutex);
        currentLog = std::move(log);
    }
    libusb_set_log_cb(context, receiveLog, LIBUSB_LOG_CB_GLOBAL);
    libusb_set_option(context, LIBUSB_OPTION_LOG_LEVEL, LIBUSB_LOG_LEVEL_DEBUG);
    return std::make_unique<LibusbContext>(context);
}

std::string usbErrorName(int code) {
    return libusb_error_name(code);
}

}  // namespace platform
