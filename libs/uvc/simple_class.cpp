/*
 * Talks to the camera while it is a vendor-class USB device: short records go over control
 * transfers, file contents over a bulk endpoint. A download writes a record with the remote path,
 * polls until a size appears, reads that many bytes and then asks for the final status. Mode keeps
 * the USB context and the device between operations: a successful begin is paired with end, open
 * has to succeed before device is used, and leave sends the camera back.
 */
#include "uvc/simple_class.h"

#include <algorithm>
#include <fstream>

#include "foundation/log.h"
#include "foundation/text.h"

namespace uvc::simple_class {
namespace {

using namespace std::chrono_literals;

// In USB's request types both values mean a vendor request to an interface; the top bit of 0xC1
// turns the direction towards the PC.
constexpr std::uint8_t kVendorRequestOut = 0x41;
constexpr std::uint8_t kVendorRequestIn = 0xC1;
constexpr std::uint8_t kWrite = 0x01;
constexpr std::uint8_t kRead = 0x81;

// The record of a download
using DownloadRecord = Record<225>;
constexpr std::size_t kStatusAt = 8;
constexpr std::size_t kPathAt = 9;
// The path may fill bytes 9 to 223, so the last of the 225 bytes stays zero and ends it.
constexpr std::size_t kLongestPath = 215;

constexpr std::uint8_t kReadFile = 1;
constexpr std::uint8_t kComplete = 2;
constexpr std::uint8_t kDownloadFailed = 0x70;
constexpr std::uint8_t kReadFailed = 0x71;

constexpr auto kPollPause = 300ms;
constexpr auto kPreparationTime = 30s;
// Limits a single transfer and also the longest stretch in which no data arrives.
constexpr auto kBulkTime = 10s;
constexpr std::size_t kBulkSize = 0x400000;

// Levels 3 and 4 share one log level, and a message of any level outside 1 to 4 is dropped.
void log(int level, std::string message) {
    if (message.ends_with('\n')) message.pop_back();
    switch (level) {
        case 1:
            LOG_E() << message;
            break;
        case 2:
            LOG_W() << message;
            break;
        case 3:
        case 4:
            LOG_I() << message;
            break;
    }
}

bool isFailure(std::uint8_t status) {
    if (status == kReadFailed) LOG_E() << "failed to read file";
    if (status == kDownloadFailed) LOG_E() << "failed to download file";
    return status == kReadFailed || status == kDownloadFailed;
}

bool writeRecord(platform::UsbDevice& device, DownloadRecord record) {
    const int result = send(device, Request::Download, record.bytes());
    if (result < 0) LOG_E() << "set download status failed, error:" << platform::usbErrorName(result);
    return result >= 0;
}

bool readRecord(platform::UsbDevice& device, DownloadRecord& record) {
    const int result = receive(device, Request::Download, record.bytes());
    if (result < 0) LOG_E() << "get download status failed, error:" << platform::usbErrorName(result);
    return result >= 0;
}

/// Asks until the camera tells the file's size, which it does when the file is ready to be read.
bool waitForSize(platform::UsbDevice& device, std::uint32_t& size) {
    const auto end = platform::clock::now() + kPreparationTime;
    do {
        DownloadRecord record;
        if (!readRecord(device, record) || isFailure(record.byte(kStatusAt))) return false;
        size = record.get<std::uint32_t>(0);
        // The pause also follows the answer that brings the size, so the first bulk read comes at
        // least 300 ms after it.
        platform::clock::sleep(kPollPause);
    } while (size == 0 && platform::clock::now() < end);
    if (size == 0) LOG_E() << "failed to download file, the camera never got it ready";
    return size != 0;
}

int receiveFile(platform::UsbDevice& device, std::uint32_t size, std::ofstream& file) {
    const auto buffer = std::make_unique_for_overwrite<std::byte[]>(kBulkSize);
    auto lastData = platform::clock::now();
    for (std::size_t left = size; left > 0;) {
        int transferred = 0;
        const int result =
            device.bulkTransfer(kFromCamera, {buffer.get(), kBulkSize}, transferred, kBulkTime);
        if (result != 0) {
            LOG_E() << "set download status failed, error:" << platform::usbErrorName(result);
            return -3;
        }
        // An empty transfer may only end the one before.
        if (transferred > 0) lastData = platform::clock::now();
        // An empty transfer is no error, so without this check a camera that sends only those
        // would keep the loop running forever.
        if (platform::clock::now() - lastData > kBulkTime) {
            LOG_E() << "failed to download file, the camera sends nothing";
            return -3;
        }
        // Bytes beyond the announced size are dropped: with 100 left and 512 received, 100 are
        // written and the loop ends.
        const auto wanted = std::min(left, static_cast<std::size_t>(transferred));
        if (!file.write(reinterpret_cast<const char*>(buffer.get()), static_cast<std::streamsize>(wanted))) {
            return -2;
        }
        left -= wanted;
    }
    // Buffered bytes can still fail to reach the disk, so the file counts as complete only after a
    // flush.
    return file.flush() ? 0 : -2;
}

int fetch(platform::UsbDevice& device, const std::string& remote, std::ofstream& file) {
    std::uint32_t size = 0;
    // On the way to the camera the status byte carries the command; the size field stays 0.
    if (!writeRecord(device, DownloadRecord{}.put(kStatusAt, kReadFile).putText(kPathAt, remote)) ||
        !waitForSize(device, size)) {
        return -1;
    }
    if (const int result = receiveFile(device, size, file); result != 0) return result;
    DownloadRecord record;
    if (!readRecord(device, record) || isFailure(record.byte(kStatusAt))) return -1;
    const auto status = record.byte(kStatusAt);
    // The conditional covers the whole chain: 0 and kComplete are success at once, while another
    // status that isn't a failure is answered with a zero record, whose sending then decides.
    return status == 0 || status == kComplete || writeRecord(device, {}) ? 0 : -1;
}

}  // namespace

int send(platform::UsbDevice& device, Request request, std::span<std::byte> record) {
    return device.controlTransfer(kVendorRequestOut, kWrite, static_cast<std::uint16_t>(request), 0, record,
                                  kRequestTime);
}

int receive(platform::UsbDevice& device, Request request, std::span<std::byte> record) {
    return device.controlTransfer(kVendorRequestIn, kRead, static_cast<std::uint16_t>(request), 0, record,
                                  kRequestTime);
}

int sendByte(platform::UsbDevice& device, Request request, std::uint8_t value) {
    std::byte data{value};
    return send(device, request, {&data, 1});
}

std::unique_ptr<platform::UsbContext> createContext() {
    int error = 0;
    auto context = platform::UsbContext::create(log, error);
    if (!context) LOG_E() << "failed init usb context:" << platform::usbErrorName(error);
    return context;
}

void logNotFound() {
    LOG_E() << "failed open device " << kVendorId << ':' << kProductId;
}

int DownloadFileFromCamera(platform::UsbDevice& device, const std::string& remote, const std::string& local) {
    // Checked before the local file is opened, because opening would empty an existing one.
    if (remote.size() > kLongestPath) return -1;
    std::ofstream file(text::pathFromUtf8(local), std::ios::binary);
    if (!file) {
        LOG_E() << "out file open failed, error:" << local;
        return -2;
    }
    const int result = fetch(device, remote, file);
    if (result == -2) LOG_E() << "out file write failed, error:" << local;
    // Else the camera would keep its half-done transfer.
    if (result != 0) send(device, Request::Download, DownloadRecord{}.bytes());
    return result;
}

bool Mode::begin() {
    // The exchange sets the flag and fetches its old state in one step, so of two threads only one
    // can win. The loser must not call end, which would release the winner's hold.
    const bool isFree = !busy_.exchange(true);
    if (!isFree) LOG_E() << "the camera's USB mode is in use";
    return isFree;
}

bool Mode::open(int attempts, platform::clock::Duration pause) {
    if (!context_) context_ = createContext();
    if (!context_) return false;
    // With a device already open the loop and its pauses are skipped. After a failure the context
    // is kept for the next call.
    for (int i = 0; i < attempts && !device_; ++i) {
        platform::clock::sleep(pause);
        device_ = context_->open(kVendorId, kProductId);
    }
    if (!device_) {
        logNotFound();
        return false;
    }
    device_->claimInterface(kInterface);
    return true;
}

void Mode::leave() {
    if (device_) sendByte(*device_, Request::Leave, 0);
    // libusb wants a device closed before the context it was opened from goes away.
    device_.reset();
    context_.reset();
}

}  // namespace uvc::simple_class
