/*
 * Carries USB transfers to a simulated camera as messages over its socket and reports failures
 * with libusb's codes. Control and bulk transfers both pass through transfer(), which drops the
 * link after a failure and connects again at the next request. The plugging number stays that of
 * the moment the device was opened, even over a new connection.
 */
#include "platform/simulated/devices/camera_usb.h"

#include <libusb.h>

#include "platform/simulated/devices/camera_link.h"
#include "platform/simulated/devices/driver_store.h"

namespace platform::simulated {
namespace {

constexpr std::uint8_t kDirectionIn = 0x80;

class CameraUsb final : public UsbDevice {
public:
    CameraUsb(Link link, std::filesystem::path socket, std::uint64_t plugging)
        : link_(std::move(link)), socket_(std::move(socket)), plugging_(plugging) {}

    int claimInterface(int number) override { return number == 0 ? LIBUSB_SUCCESS : LIBUSB_ERROR_NOT_FOUND; }
    // Claims aren't recorded, so releasing interface 0 succeeds without an earlier claim too.
    int releaseInterface(int number) override { return claimInterface(number); }

    int controlTransfer(std::uint8_t requestType, std::uint8_t request, std::uint16_t value,
                        std::uint16_t index, std::span<std::byte> data,
                        std::chrono::milliseconds time) override {
        Head head{.call = Call::UsbControl,
                  .numbers = {requestType, request, value, index, static_cast<std::int32_t>(data.size())}};
        // The top bit gives the direction: 0xC0 & 0x80 isn't zero, so data is filled from the
        // answer, while 0x40 sends it.
        return transfer(head, data, requestType & kDirectionIn, time);
    }

    int bulkTransfer(std::uint8_t endpoint, std::span<std::byte> data, int& transferred,
                     std::chrono::milliseconds time) override {
        Head head{.call = Call::UsbBulk, .numbers = {endpoint, static_cast<std::int32_t>(data.size())}};
        const int result = transfer(head, data, endpoint & kDirectionIn, time);
        // transfer() returns a count or an error in one number: 512 becomes 512 bytes and result
        // 0, and -7 becomes 0 bytes and result -7.
        transferred = std::max(result, 0);
        return std::min(result, 0);
    }

private:
    /// Returns the bytes transferred, or an error code.
    int transfer(Head& head, std::span<std::byte> data, bool in, std::chrono::milliseconds time) {
        if (!link_) link_ = Link::connect(socket_);
        if (!link_) return LIBUSB_ERROR_NO_DEVICE;
        link_.setPatience(time);
        head.plugging = plugging_;
        const bool answered = link_.ask(head, in ? std::span<std::byte>() : data);
        // The size has to be compared first, as data.first() must not be asked for more than the
        // caller's buffer holds.
        if (!answered || head.size > data.size() || !link_.read(data.first(head.size))) {
            // Asked before the link is replaced, since its state goes with it.
            const bool late = link_.timedOut();
            link_ = {};  // A late answer must not be taken for that to the next request.
            return late ? LIBUSB_ERROR_TIMEOUT : LIBUSB_ERROR_NO_DEVICE;
        }
        return head.result;
    }

    Link link_;
    const std::filesystem::path socket_;
    const std::uint64_t plugging_;
};

}  // namespace

bool hasUsbDriver(const CameraDescription& camera) {
    return !camera.needsDriver || driver_store::givesRawAccess(kUsbVendor, kUsbProduct);
}

std::unique_ptr<UsbDevice> openCameraUsb(std::uint16_t vendorId, std::uint16_t productId) {
    if (vendorId != kUsbVendor || productId != kUsbProduct) return nullptr;
    for (const CameraDescription& camera : describeCameras()) {
        if (!camera.usb || !hasUsbDriver(camera)) continue;
        // A camera that can't be reached is passed over, and the next one gets its turn.
        if (Link link = Link::connect(camera.socket)) {
            return std::make_unique<CameraUsb>(std::move(link), camera.socket, camera.plugging);
        }
    }
    return nullptr;
}

}  // namespace platform::simulated
