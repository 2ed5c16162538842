#include <chrono>
#include <filesystem>

#include "foundation/log.h"
#include "foundation/stopwatch.h"
#include "foundation/text.h"
#include "uvc/simple_class.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {
namespace {

using namespace std::chrono_literals;
using simple_class::DownloadFileFromCamera;
using simple_class::Request;

constexpr int kOpenAttempts = 20;
constexpr auto kOpenPause = 2s;

// The record of a photo
using PhotoRecord = Record<130>;
constexpr std::size_t kModeAt = 0;
constexpr std::size_t kShotAt = 1;
constexpr std::size_t kPathAt = 2;
constexpr std::uint8_t kPhotoMode = 1;
constexpr std::uint8_t kShoot = 0x80;
constexpr std::uint8_t kStored = 0x81;
constexpr auto kPollPause = 100ms;
constexpr auto kPhotoTime = 30s;

/// Tells the log how long a step of a photo took.
void logStep(const char* step, Stopwatch& watch) {
    LOG_V() << "-------" << step << " take time : " << watch.lap();
}

/// Sends the record and reads the camera's copy until the byte at `offset` has a value.
bool exchange(platform::UsbDevice& device, PhotoRecord& record, std::size_t offset, std::uint8_t value) {
    const auto end = platform::clock::now() + kPhotoTime;
    int result = simple_class::send(device, Request::Photo, record.bytes());
    while (result >= 0) {
        result = simple_class::receive(device, Request::Photo, record.bytes());
        if (result >= 0 && record.byte(offset) == value) return true;
        if (platform::clock::now() >= end) {
            LOG_E() << "failed to take photo, the camera doesn't get ready";
            return false;
        }
        platform::clock::sleep(kPollPause);
    }
    LOG_E() << "failed to take photo err:" << platform::usbErrorName(result);
    return false;
}

std::string shoot(platform::UsbDevice& device, Stopwatch& watch) {
    PhotoRecord record;
    if (!exchange(device, record.putByte(kModeAt, kPhotoMode), kModeAt, kPhotoMode)) return {};
    logStep("switch photo mode", watch);
    if (!exchange(device, record.putByte(kShotAt, kShoot), kShotAt, kStored)) return {};
    logStep("take photo", watch);
    return record.text(kPathAt);
}

bool download(platform::UsbDevice& device, const std::string& remote, const std::string& local,
              const std::string& photo) {
    if (DownloadFileFromCamera(device, remote, local) == 0) return true;
    LOG_E() << "download file failed:" << photo;
    return false;
}

std::pair<std::string, std::string> takePhoto(simple_class::Mode& usb, const std::string& jpegPath,
                                              const std::string& rawPath) {
    Stopwatch watch;
    if (!usb.open(kOpenAttempts, kOpenPause)) return {};
    logStep("check simple class", watch);
    auto& device = usb.device();
    const std::string photo = shoot(device, watch);
    if (photo.empty()) return {};

    std::pair<std::string, std::string> written;
    if (!jpegPath.empty()) {
        if (!download(device, photo, jpegPath, photo)) return {};
        written.first = jpegPath;
        logStep("download jpg", watch);
    }
    const auto ending = photo.find(".jpg");
    if (!rawPath.empty() && ending != std::string::npos) {
        if (!download(device, photo.substr(0, ending) + ".raw", rawPath, photo)) return {};
        written.second = rawPath;
        logStep("download raw", watch);
    }
    return written;
}

int downloadLogs(simple_class::Mode& usb, const std::string& folder) {
    if (!usb.open(kOpenAttempts, kOpenPause)) return -1;
    for (const char* name : simple_class::kLogFiles) {
        DownloadFileFromCamera(usb.device(), std::string(simple_class::kLogFolder) + name,
                               text::toUtf8(text::pathFromUtf8(folder) / name));
    }
    return 0;
}

}  // namespace

std::pair<std::string, std::string> UVCCameraExtendZeruzezera::TakePhoto(const std::string& jpeg_path,
                                                                         const std::string& raw_path) {
    if (!usb_->begin()) return {};
    auto written = takePhoto(*usb_, jpeg_path, raw_path);
    usb_->end();
    return written;
}

int UVCCameraExtendZeruzezera::DownLoadLogFile(const std::string& folder) {
    if (!usb_->begin()) return -1;
    const int result = downloadLogs(*usb_, folder);
    usb_->end();
    return result;
}

}  // namespace uvc
