// The vendor's USB mode: files to and from the camera, photos, the speed test.
#include <algorithm>

#include <openssl/evp.h>

#include "camsim/camera.h"
#include "camsim/picture/room.h"

namespace {

// The `value` of a control request; `kind` gives the direction. Upload, download and photo work
// both ways: the host writes a record to begin, then reads it back to see how far it came. The
// other two can only be written.
enum Request { kSpeedTest = 1, kLeave = 2, kUpload = 4, kDownload = 5, kPhoto = 6 };
constexpr int kOut = 0x4101;  // Request type and request; the index is 0.
constexpr int kIn = 0xC181;
constexpr int kErrorNoDevice = -4;  // libusb's numbers.
constexpr int kErrorPipe = -9;      // How a device refuses a request.

// The name follows the status byte and fills the rest of the record: 9 + 128 = 137 bytes for an
// upload, 9 + 216 = 225 for a download.
constexpr std::size_t kStatus = 8;  // In the records of both kinds of transfer.
constexpr std::size_t kName = 9;
enum Status : std::uint8_t { kIncomplete = 1, kDone = 2, kCannotRead = 0x71 };
constexpr std::size_t kUploadRecord = 137;
constexpr std::size_t kDownloadRecord = 225;
constexpr std::size_t kPhotoRecord = 130;
constexpr std::size_t kDigest = 16;

constexpr std::string_view kPhotoFile = "A:\\PHOTO\\0001.jpg";

// finishUpload() takes an image only under the exact path for the camera's product ID; IDs not
// listed share the last name.
std::string_view imageName(std::uint16_t productId) {
    switch (productId) {
        case 0x4c03:
            return "a:\\KorvelOSTREL2CFW_HOST.bin";
        case 0x4c04:
            return "a:\\KorvelOSTREL2FW_GIMBAL.bin";
        case 0x4c05:
            return "a:\\KorvelOSTREL2CPROFW_HOST.bin";
        case 0x4c06:
            return "a:\\KorvelOSTREL2PROFW_GIMBAL.bin";
        default:
            return "a:\\KorvelWebCamFW.bin";
    }
}

// The last 16 bytes must be the MD5 of everything before them: of 1000 bytes, 984 are hashed.
// `size` starts at 0, so a digest that could not be made counts as a mismatch.
bool endsWithItsDigest(std::span<const std::uint8_t> image) {
    if (image.size() < kDigest) return false;
    const auto content = image.first(image.size() - kDigest);
    std::array<unsigned char, EVP_MAX_MD_SIZE> digest;
    unsigned size = 0;
    EVP_Digest(content.data(), content.size(), digest.data(), &size, EVP_md5(), nullptr);
    return size == kDigest && std::equal(digest.begin(), digest.begin() + kDigest, image.end() - kDigest);
}

using Content = std::shared_ptr<const Bytes>;

/// Something long, made only once, to see how fast files cross.
Content testFile(std::size_t size) {
    // The cache outlives the call and is shared by its callers, so it has a lock of its own.
    static std::mutex mutex;
    static Content last;
    const std::lock_guard lock(mutex);
    if (!last || last->size() != size) {
        Bytes content(size);
        for (std::size_t i = 0; i < content.size(); ++i)
            content[i] = static_cast<std::uint8_t>(i * 131 >> 7);
        last = std::make_shared<const Bytes>(std::move(content));
    }
    // Callers share ownership, so a download under way keeps its bytes when another size takes the
    // place of `last`.
    return last;
}

/// The content of a file in the camera's own storage. A:\TEST\64.bin has 64 MiB.
Content readFile(const std::string& path, const std::string& firmware) {
    const auto text = [](const std::string& content) {
        return std::make_shared<const Bytes>(content.begin(), content.end());
    };
    if (path == "A:\\AFLOG\\factory\\COMMON.txt") return text("firmware " + firmware + "\r\nsensor ok\r\n");
    if (path == "A:\\AFLOG\\factory\\STAT.txt") return text("starts 12\r\nhours 340\r\n");
    if (path == "A:\\AFLOG\\factory\\FOCUS.txt") return text("near 112\r\nfar 480\r\n");
    if (path == kPhotoFile) return std::make_shared<const Bytes>(room::photo());
    if (path == "A:\\PHOTO\\0001.raw") return std::make_shared<const Bytes>(3840 * 2160 * 2, 0x40);
    int megabytes = 0;
    // 64 gives 64 << 20 = 67108864 bytes. The limit of 1024 keeps the length within the 32 bits
    // that a download record has for it.
    if (std::sscanf(path.c_str(), "A:\\TEST\\%d.bin", &megabytes) == 1 && megabytes > 0 &&
        megabytes <= 1024) {
        return testFile(static_cast<std::size_t>(megabytes) << 20);
    }
    return nullptr;
}

/// "v3.3.0.0_build1" becomes "v3.3.0.1_build1".
std::string nextVersion(const std::string& version) {
    // Numbers that sscanf does not reach stay 0, so a version without a build comes out as build0.
    std::array<int, 5> n{};
    std::sscanf(version.c_str(), "v%d.%d.%d.%d_build%d", &n[0], &n[1], &n[2], &n[3], &n[4]);
    char text[64];
    std::snprintf(text, sizeof text, "v%d.%d.%d.%d_build%d", n[0], n[1], n[2], n[3] + 1, n[4]);
    return text;
}

}  // namespace

// Returns the number of bytes moved, or one of the negative errors. A caller whose `plugging` is
// no longer the current one is told that the device is gone, even if the camera is back in vendor
// mode.
int Camera::usbRequest(std::uint64_t plugging, int kind, int value, Bytes& data) {
    const std::lock_guard lock(mutex_);
    if (bus_ != Bus::Vendor || plugging != plugging_) return kErrorNoDevice;
    const bool out = kind == kOut;
    if (!out && kind != kIn) return kErrorPipe;
    // Logged before the fault is looked up, so a refused write still shows in the log.
    if (out) log("usb" + std::to_string(value) + " " + toHex(data));
    if (faultOf("usb" + std::to_string(value)).refuse) return kErrorPipe;
    const auto size = static_cast<int>(data.size());

    switch (value) {
        case kSpeedTest:
            if (!out || data.size() != 1) return kErrorPipe;
            // A 1 starts the test and any other byte stops it. Time and count restart together,
            // because usbRead() works out the rate from both.
            speedTest_ = data[0] == 1;
            speedTestBegin_ = Clock::now();
            speedTestSent_ = 0;
            return size;
        case kLeave:
            if (!out) return kErrorPipe;
            // The version rises only here, after a complete upload, and clearing the flag keeps a
            // second leave from raising it again.
            if (newFirmware_) firmware_ = nextVersion(firmware_);
            newFirmware_ = false;
            speedTest_ = false;
            // This only schedules the change of bus; `bus_` stays as it is, and the request is
            // still answered.
            leaving_ = {now() + Time(0.3), Bus::Video};
            return size;
        case kUpload:
            if (data.size() != kUploadRecord) return kErrorPipe;
            if (out) {
                // Assigning a fresh upload also drops the bytes received so far, so the record
                // must come before the image data.
                upload_ = {.record = data, .file = loadText(data, kName, 128)};
                upload_.record[kStatus] = kIncomplete;
                return size;
            }
            // The upload is judged when the host asks for its state, not when data arrives.
            // Without an upload, the resize below still yields a full record.
            finishUpload();
            data = upload_.record;
            data.resize(kUploadRecord);
            return size;
        case kDownload:
            if (data.size() != kDownloadRecord) return kErrorPipe;
            if (out) {
                beginDownload(data);
            } else {
                data = downloadRecord();
            }
            return size;
        case kPhoto:
            if (data.size() != kPhotoRecord) return kErrorPipe;
            if (out) {
                photo_ = data;
                photoPolls_ = 0;
                return size;
            }
            // It takes a few questions until the camera is in photo mode, and until the picture is stored.
            photo_.resize(kPhotoRecord);
            // With 0x80 in byte 1, the first two reads return the record as written; the third
            // turns the byte into 0x81 and puts the path at byte 2. Both stay in `photo_`, so
            // later reads repeat them. Other records read with byte 0 cleared twice, then as
            // written.
            data = photo_;
            if (++photoPolls_ < 3) {
                if (data[1] != 0x80) data[0] = 0;
            } else if (photo_[1] == 0x80) {
                photo_[1] = 0x81;
                storeText(photo_, 2, 127, std::string(kPhotoFile));
                data = photo_;
            }
            return size;
        default:
            return kErrorPipe;
    }
}

// Marks the upload as done once enough bytes are there under the right name. Otherwise the status
// stays incomplete, and the host may send more and ask again. An upload already done is left
// alone, so asking again after a leave does not set `newFirmware_` anew.
void Camera::finishUpload() {
    if (upload_.record.size() != kUploadRecord || upload_.record[kStatus] == kDone) return;
    const std::size_t announced = load<std::uint32_t>(upload_.record, 0);
    const bool whole = upload_.received.size() >= announced && upload_.file == imageName(model_.productId);
    // `whole` must be tested first: first(announced) is valid only when at least that many bytes
    // came. Bytes beyond the announced length are ignored.
    const bool genuine =
        !strictImages_ || (whole && endsWithItsDigest(std::span(upload_.received).first(announced)));
    if (whole && genuine) {
        upload_.record[kStatus] = kDone;
        newFirmware_ = true;
    }
}

// Expects a record of full length, which usbRequest() has checked. Resetting first means that a
// record with status 0 just cancels the download.
void Camera::beginDownload(const Bytes& record) {
    download_ = {};
    if (record[kStatus] == 0) return;
    download_.record = record;
    download_.file = loadText(record, kName, 216);
    download_.content = readFile(download_.file, firmware_);
    // Keeps a rule that downloadRecord() relies on: a record that is still incomplete has content.
    if (!download_.content) download_.record[kStatus] = kCannotRead;
}

// Works on a copy, so the stored status stays incomplete and each poll is worked out afresh. The
// first two polls announce a length of 0, the third and later ones the real size. Done is reported
// only when usbRead() has handed out everything.
Bytes Camera::downloadRecord() {
    Bytes record = download_.record;
    record.resize(kDownloadRecord);
    if (record[kStatus] != kIncomplete) return record;
    const bool ready = ++download_.polls > 2;
    store(record, 0, ready ? static_cast<std::uint32_t>(download_.content->size()) : 0u);
    if (ready && download_.done == download_.content->size()) record[kStatus] = kDone;
    return record;
}

int Camera::usbWrite(std::uint64_t plugging, std::span<const std::byte> data) {
    const std::lock_guard lock(mutex_);
    if (bus_ != Bus::Vendor || plugging != plugging_) return kErrorNoDevice;
    const auto* begin = reinterpret_cast<const std::uint8_t*>(data.data());
    // Only collects; nothing is checked until the host reads the upload record.
    upload_.received.insert(upload_.received.end(), begin, begin + data.size());
    return static_cast<int>(data.size());
}

// Hands out test data while a speed test runs, otherwise the next piece of the download. The
// result carries the owner of its bytes, so they stay valid after the lock is released and a new
// download begins.
Camera::Outgoing Camera::usbRead(std::uint64_t plugging, std::size_t size) {
    static const auto kTestData = std::make_shared<const Bytes>(1 << 20, std::uint8_t{0x5A});
    const std::lock_guard lock(mutex_);
    if (bus_ != Bus::Vendor || plugging != plugging_) return {.result = kErrorNoDevice};
    if (speedTest_) {
        const double seconds = Time(Clock::now() - speedTestBegin_).count();
        // With a rate of 40, half a second allows 20,000,000 bytes. A read passes until the count
        // is above that, so it can overshoot by one block of at most 1 MiB.
        if (speedTestSent_ > usbRate_ * 1e6 * seconds) return {};
        const auto data = std::span(*kTestData).first(std::min(size, kTestData->size()));
        speedTestSent_ += static_cast<double>(data.size());
        return {.owner = kTestData, .data = data};
    }
    if (!download_.content) return {};
    // `done` never exceeds the size, so at the end this is an empty span and the read gives no
    // bytes.
    const auto data = std::span(*download_.content).subspan(download_.done);
    const std::size_t sent = std::min(size, data.size());
    download_.done += sent;
    return {.owner = download_.content, .data = data.first(sent)};
}

bool Camera::ejectDisk() {
    const std::lock_guard lock(mutex_);
    if (bus_ != Bus::Disk) return false;
    // Due at once, unlike leaving vendor mode, which waits 0.3.
    leaving_ = {now(), Bus::Video};
    return true;
}
