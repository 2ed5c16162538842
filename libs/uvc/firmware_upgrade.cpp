#include <chrono>
#include <filesystem>
#include <fstream>
#include <limits>
#include <mutex>
#include <optional>

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/devices/simulated_camera.h"
#include "uvc/camera_list.h"
#include "uvc/camera_model.h"
#include "uvc/simple_class.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {
namespace {

using namespace std::chrono_literals;
using simple_class::Request;
using Status = FirmwareUpgradeStatus;

constexpr std::size_t kChunk = 0x80000;
constexpr auto kChunkTime = 60s;

// The record of an upload
using UploadRecord = Record<137>;
constexpr std::size_t kStatusAt = 8;
constexpr std::size_t kNameAt = 9;
constexpr std::uint8_t kAnnounce = 1;
constexpr std::uint8_t kReceived = 2;

/// A firmware file in memory, with zeros behind it: the camera only takes whole chunks.
struct Image {
    std::vector<std::byte> data;
    std::uint32_t size = 0;
};

Status readImage(const std::string& file, Image& image) {
    const auto path = text::pathFromUtf8(file);
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    std::ifstream stream(path, std::ios::binary);
    if (error || !stream) {
        LOG_E() << "open file failed: " << file;
        return Status::CannotOpenFile;
    }
    if (size <= std::numeric_limits<std::uint32_t>::max()) {
        image.size = static_cast<std::uint32_t>(size);
        image.data.resize((size + kChunk - 1) / kChunk * kChunk);
        stream.read(reinterpret_cast<char*>(image.data.data()), image.size);
        if (static_cast<std::uintmax_t>(stream.gcount()) == size) return Status::Preparing;
    }
    LOG_E() << "read file failed: " << file;
    return Status::Failed;
}

/// The camera in its simple class, for one upgrade.
struct Link {
    std::unique_ptr<platform::UsbContext> context;
    std::unique_ptr<platform::UsbDevice> device;
    bool claimed = false;

    ~Link() {
        if (claimed) device->releaseInterface(simple_class::kInterface);
    }
};

/// In their simple class all cameras look alike, and a simulated camera's image must not go into a real one.
std::unique_ptr<platform::UsbDevice> openLike(const UVCCameraInfo& camera, platform::UsbContext& context) {
    return platform::isSimulatedCamera(camera.display_name)
               ? context.openSimulated(simple_class::kVendorId, simple_class::kProductId)
               : context.open(simple_class::kVendorId, simple_class::kProductId);
}

/// The driver may be missing. It is set up late, since most cameras only need their time, but at once for a
/// camera that is there and locked.
bool openDevice(const UVCCameraInfo& camera, Link& link, const FirmwareProgress& progress) {
    constexpr int kAttempts = 30;
    int driverAttempt = 24;
    for (int attempt = 1; attempt <= kAttempts; ++attempt) {
        link.context.reset();
        if (attempt == driverAttempt) {
            LOG_I() << "begin install driver";
            progress(0, Status::NeedsDriver);
            LOG_I() << "end install driver";
        }
        link.context = simple_class::createContext();
        platform::clock::sleep(5s);
        if (!link.context) continue;
        LOG_I() << "switch simple class mode is running";
        link.device = openLike(camera, *link.context);
        if (link.device) {
            LOG_I() << "switch to simple class mode successfully";
            return true;
        }
        if (!link.context->isLocked(simple_class::kVendorId, simple_class::kProductId)) continue;
        LOG_E() << "the camera is ready for its firmware, but its driver or udev rule is missing";
        if (attempt >= driverAttempt) return false;
        driverAttempt = attempt + 1;
    }
    simple_class::logNotFound();
    return false;
}

bool claim(Link& link) {
    constexpr int kRetries = 10;
    for (int retry = 0;; ++retry) {
        const int result = link.device->claimInterface(simple_class::kInterface);
        link.claimed = result == 0;
        if (link.claimed) return true;
        LOG_E() << "libusb_claim_interface failed: " << platform::usbErrorName(result);
        if (retry == kRetries) return false;
        platform::clock::sleep(1s);
    }
}

bool sendChunks(platform::UsbDevice& device, Image& image, const FirmwareProgress& progress) {
    const auto percentage = [&](std::uint64_t sent) {
        return static_cast<std::int32_t>(sent * 100 / image.data.size());
    };
    for (std::size_t sent = 0; sent < image.data.size();) {
        int transferred = 0;
        const int result = device.bulkTransfer(
            simple_class::kToCamera, std::span(image.data).subspan(sent, kChunk), transferred, kChunkTime);
        if (result != 0 || transferred != static_cast<int>(kChunk)) {
            LOG_E() << "ERROR: read error:" << platform::usbErrorName(result);
            progress(percentage(sent), Status::Failed);
            return false;
        }
        platform::clock::sleep(1ms);
        sent += kChunk;
        LOG_I() << "update firmware data, index: " << sent / kChunk - 1 << "; upload_size : " << kChunk
                << "; total_update_size: " << sent;
        progress(percentage(sent), Status::Uploading);
    }
    return true;
}

/// Tells each failure itself, with how far the upload came.
bool upload(platform::UsbDevice& device, Image& image, const char* target, const FirmwareProgress& progress) {
    UploadRecord record;
    record.put(0, image.size).put(kStatusAt, kAnnounce).putText(kNameAt, target);
    if (const int result = simple_class::send(device, Request::Upload, record.bytes()); result <= 0) {
        LOG_E() << "set upload status failed, error:" << platform::usbErrorName(result);
        progress(0, Status::Failed);
        return false;
    }
    platform::clock::sleep(1s);
    if (!sendChunks(device, image, progress)) return false;
    platform::clock::sleep(1s);

    const int answer = simple_class::receive(device, Request::Upload, record.bytes());
    if (answer < 0 || record.byte(kStatusAt) != kReceived) {
        LOG_E() << "the camera didn't accept the firmware";
        progress(100, Status::Failed);
        return false;
    }
    progress(100, Status::Received);
    if (const int result = simple_class::sendByte(device, Request::Leave, 0); result < 0) {
        LOG_E() << "USB mode switch control transfer failed: " << platform::usbErrorName(result);
        progress(100, Status::Failed);
        return false;
    }
    return true;
}

/// Whether the same camera is on the bus with another firmware.
bool isRenewed(const UVCDeviceInfo& before) {
    std::vector<UVCCameraInfo> cameras;
    bool ignored = false;
    GetCameraList(cameras, ignored);
    for (const auto& camera : cameras) {
        UVCDeviceInfo info;
        if (!UVCCameraExtendZeruzezera(camera).GetDeviceInfo(info)) continue;
        LOG_V() << "find uuid: " << info.uuid << ", pre uuid: " << before.uuid;
        if (info.uuid != before.uuid) continue;
        LOG_V() << "find firmware: " << info.firmware_version
                << ", pre firmware: " << before.firmware_version;
        if (info.firmware_version != before.firmware_version) return true;
    }
    return false;
}

bool waitForCamera(const UVCDeviceInfo& before, const FirmwareProgress& progress) {
    constexpr int kPasses = 60;
    progress(100, Status::WaitingForCamera);
    for (int pass = 0; pass < kPasses; ++pass) {
        platform::clock::sleep(5s);
        LOG_I() << "switch to uvc mode is running";
        if (isRenewed(before)) {
            LOG_I() << "Switch to UVC mode is ok";
            return true;
        }
        progress(100, Status::WaitingForCamera);
    }
    return false;
}

/// Reads what must be known of the camera, and sends it into its simple class.
bool prepareCamera(const UVCCameraInfo& info, UVCDeviceInfo& before) {
    UVCCameraExtendZeruzezera camera(info);
    // Without its own id it couldn't be told afterwards whether the upgrade worked.
    if (!camera.GetDeviceInfo(before) || before.uuid.empty()) {
        LOG_E() << "failed to get device info ";
        return false;
    }
    camera.SwitchUsbClass(true);
    return true;
}

bool upgrade(const UVCCameraInfo& camera, const std::string& file, const FirmwareProgress& progress) {
    LOG_I() << "Switch to Simple class mode begin";
    progress(0, Status::Preparing);
    Image image;
    if (const auto status = readImage(file, image); status != Status::Preparing) {
        progress(0, status);
        return false;
    }
    const char* target = modelOf(camera.pid).firmware.onCamera;
    if (!target) {
        LOG_E() << "err : pid " << camera.pid;
        progress(0, Status::Failed);
        return false;
    }
    LOG_I() << "Firmware file name : " << target << "; pid : " << camera.pid;

    UVCDeviceInfo before;
    {
        Link link;
        if (!prepareCamera(camera, before) || !openDevice(camera, link, progress) || !claim(link)) {
            progress(0, Status::Failed);
            return false;
        }
        progress(0, Status::Uploading);
        if (!upload(*link.device, image, target, progress)) return false;
    }
    const bool renewed = waitForCamera(before, progress);
    progress(100, renewed ? Status::Succeeded : Status::Failed);
    return renewed;
}

}  // namespace

bool UVCCameraExtendZeruzezera::FirmwareUpgrade(const UVCCameraInfo& camera, const std::string& file,
                                                FirmwareProgress progress) {
    LOG_I() << "being firmware upgrade ! file_path: " << file;
    if (!progress) return false;
    // Two cameras in their simple class can't be told apart.
    static std::mutex running;
    const std::unique_lock lock(running, std::try_to_lock);
    if (!lock) {
        LOG_E() << "another firmware upgrade is running";
        progress(0, Status::Failed);
        return false;
    }
    return upgrade(camera, file, progress);
}

}  // namespace uvc
