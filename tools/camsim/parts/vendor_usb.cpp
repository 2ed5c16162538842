/*
 * Answers the vendor's control requests and carries file data in both directions. A program starts
 * a transfer by writing a record, and reading the same request gives that record back with the
 * camera's progress in it. Meanwhile write() collects the bytes of an upload and read() hands out
 * those of a download. Photos and downloads become ready after a number of questions, not after a
 * time, so a program has to keep asking. A completed upload just marks new firmware; the version
 * changes on leaving the mode, when the device also comes back in its video role.
 */
#include "camsim/parts/vendor_usb.h"

#include <algorithm>
#include <mutex>

#include <openssl/evp.h>

#include "camsim/picture/room.h"

namespace {

enum Request { kSpeedTest = 1, kLeave = 2, kUpload = 4, kDownload = 5, kPhoto = 6 };

constexpr std::size_t kStatus = 8;  // In the records of both kinds of transfer.
constexpr std::size_t kName = 9;
enum Status : std::uint8_t { kIncomplete = 1, kDone = 2, kCannotRead = 0x71 };
constexpr std::size_t kUploadRecord = 137;
constexpr std::size_t kDownloadRecord = 225;
constexpr std::size_t kPhotoRecord = 130;
constexpr std::size_t kDigest = 16;

constexpr std::string_view kPhotoFile = "A:\\PHOTO\\0001.jpg";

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

std::array<std::uint8_t, kDigest> digestOf(std::span<const std::uint8_t> content) {
    std::array<std::uint8_t, kDigest> digest{};
    EVP_Digest(content.data(), content.size(), digest.data(), nullptr, EVP_md5(), nullptr);
    return digest;
}

// The last 16 bytes have to be the MD5 digest of all that precedes them. The size is compared
// first because first() and last() must not ask for more than the span has.
bool endsWithItsDigest(std::span<const std::uint8_t> image) {
    return image.size() >= kDigest &&
           std::ranges::equal(digestOf(image.first(image.size() - kDigest)), image.last(kDigest));
}

std::string inHexadecimal(std::span<const std::uint8_t> bytes) {
    constexpr std::string_view kDigits = "0123456789abcdef";
    std::string text;
    for (const std::uint8_t byte : bytes)
        text += {kDigits[byte >> 4], kDigits[byte & 15]};
    return text;
}

using Content = std::shared_ptr<const Bytes>;

/// Something long, made only once, to see how fast files cross.
Content testFile(std::size_t size) {
    // Shared by all callers, hence the lock. Another size replaces the content, but those who
    // still send the old one keep it alive through their own pointer.
    static std::mutex mutex;
    static Content last;
    const std::lock_guard lock(mutex);
    if (!last || last->size() != size) {
        Bytes content(size);
        // Byte 100 is 13100 >> 7, which is 102; the cast lets larger results wrap.
        for (std::size_t i = 0; i < content.size(); ++i)
            content[i] = static_cast<std::uint8_t>(i * 131 >> 7);
        last = std::make_shared<const Bytes>(std::move(content));
    }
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
    if (std::sscanf(path.c_str(), "A:\\TEST\\%d.bin", &megabytes) == 1 && megabytes > 0 &&
        megabytes <= 1024) {
        // The shift turns MiB into bytes: 64 becomes 67108864.
        return testFile(static_cast<std::size_t>(megabytes) << 20);
    }
    return nullptr;
}

/// "v3.3.0.0_build1" becomes "v3.3.0.1_build1".
std::string nextVersion(const std::string& version) {
    const auto n = versionNumbers(version);
    char text[64];
    std::snprintf(text, sizeof text, "v%d.%d.%d.%d_build%d", n[0], n[1], n[2], n[3] + 1, n[4]);
    return text;
}

}  // namespace

bool VendorUsb::request(int value, bool out, Bytes& data) {
    // Handles a record request in either direction. A wrong size is refused before any state
    // changes.
    const auto exchange = [&](std::size_t size, auto begin, auto answer) {
        if (data.size() != size) return false;
        if (out) {
            (this->*begin)(data);
        } else {
            data = (this->*answer)();
            // A transfer that was never begun has an empty record, which this fills up with zeros.
            data.resize(size);
        }
        return true;
    };
    switch (value) {
        case kSpeedTest:
            if (!out || data.size() != 1) return false;
            switchSpeedTest(data[0] == 1);
            return true;
        case kLeave:
            if (out) leave();
            return out;
        case kUpload:
            return exchange(kUploadRecord, &VendorUsb::beginUpload, &VendorUsb::uploadRecord);
        case kDownload:
            return exchange(kDownloadRecord, &VendorUsb::beginDownload, &VendorUsb::downloadRecord);
        case kPhoto:
            return exchange(kPhotoRecord, &VendorUsb::beginPhoto, &VendorUsb::photoRecord);
        default:
            return false;
    }
}

void VendorUsb::switchSpeedTest(bool on) {
    speedTest_ = on;
    // Time and count start over together, since read() compares one with the other.
    speedTestBegin_ = Clock::now();
    speedTestSent_ = 0;
}

void VendorUsb::leave() {
    // Clearing the flag afterwards keeps a second leave from raising the version again for the
    // same image.
    if (newFirmware_) identity_.firmware = nextVersion(identity_.firmware);
    newFirmware_ = false;
    speedTest_ = false;
    bus_.comeBackAs(Bus::Role::Video);
}

void VendorUsb::beginPhoto(const Bytes& record) {
    // This also sets the number of questions back to 0.
    photo_ = {.record = record};
}

/// It takes a few questions until the camera is in photo mode, and until the picture is stored.
Bytes VendorUsb::photoRecord() {
    constexpr std::uint8_t kTake = 0x80;
    constexpr std::uint8_t kTaken = 0x81;
    Bytes& record = photo_.record;
    record.resize(kPhotoRecord);
    // The first two questions find the camera not ready, the third does.
    const bool ready = ++photo_.polls >= 3;
    if (ready && record[1] == kTake) {
        record[1] = kTaken;
        storeText(record, 2, 127, std::string(kPhotoFile));
    }
    Bytes answer = record;
    // Just the copy is changed, so the stored record is intact once the camera is ready.
    if (!ready && record[1] != kTake) answer[0] = 0;
    return answer;
}

void VendorUsb::beginUpload(const Bytes& record) {
    // Bytes received for an earlier upload are dropped here. The status starts as incomplete,
    // whatever the program wrote into it.
    upload_ = {.record = record, .file = loadText(record, kName, 128)};
    upload_.record[kStatus] = kIncomplete;
}

Bytes VendorUsb::uploadRecord() {
    // A finished upload keeps its answer, so its digest isn't computed again with each question.
    if (upload_.record.size() != kUploadRecord || upload_.record[kStatus] == kDone) return upload_.record;
    const std::size_t announced = load<std::uint32_t>(upload_.record, 0);
    // The record's first four bytes announce the length. More may arrive: with 1000 announced and
    // 1024 received the image is whole, and the digests cover the first 1000. The file name has to
    // be the one for this product.
    const bool whole =
        upload_.received.size() >= announced && upload_.file == imageName(identity_.model.productId);
    // `whole` has to be tested first, as first(announced) needs that many bytes to be there.
    const bool genuine =
        !strictImages || (whole && endsWithItsDigest(std::span(upload_.received).first(announced)));
    if (whole && genuine) {
        upload_.record[kStatus] = kDone;
        newFirmware_ = true;
        imageDigest_ = inHexadecimal(digestOf(std::span(upload_.received).first(announced)));
    }
    return upload_.record;
}

void VendorUsb::beginDownload(const Bytes& record) {
    download_ = {};
    // A record with status 0 ends the current download: the content is already gone, so read() has
    // nothing more to send.
    if (record[kStatus] == 0) return;
    download_.record = record;
    download_.file = loadText(record, kName, 216);
    download_.content = readFile(download_.file, identity_.firmware);
    if (!download_.content) download_.record[kStatus] = kCannotRead;
}

Bytes VendorUsb::downloadRecord() {
    Bytes record = download_.record;
    record.resize(kDownloadRecord);
    // Beyond this line there is content, because a file that can't be read has another status and
    // a cleared record has 0.
    if (record[kStatus] != kIncomplete) return record;
    // The size is 0 for the first two questions and the real one from the third on.
    const bool ready = ++download_.polls > 2;
    store(record, 0, ready ? static_cast<std::uint32_t>(download_.content->size()) : 0u);
    // Done means that read() has handed out the last byte, not merely that the file was found.
    if (ready && download_.done == download_.content->size()) record[kStatus] = kDone;
    return record;
}

void VendorUsb::write(std::span<const std::byte> data) {
    const auto* begin = reinterpret_cast<const std::uint8_t*>(data.data());
    upload_.received.insert(upload_.received.end(), begin, begin + data.size());
}

VendorUsb::Outgoing VendorUsb::read(std::size_t size) {
    static const auto kTestData = std::make_shared<const Bytes>(1 << 20, std::uint8_t{0x5A});
    if (speedTest_) {
        const double seconds = OwnClock::Time(Clock::now() - speedTestBegin_).count();
        // Holds the test to its speed: at 400 MB/s, 4000000 bytes are due after 0.01 s, and once
        // more than that has gone out the answer is empty until time catches up.
        if (speedTestSent_ > megabytesPerSecond * 1e6 * seconds) return {};
        const auto data = std::span(*kTestData).first(std::min(size, kTestData->size()));
        speedTestSent_ += static_cast<double>(data.size());
        return {.owner = kTestData, .data = data};
    }
    if (!download_.content) return {};
    const auto data = std::span(*download_.content).subspan(download_.done);
    const std::size_t sent = std::min(size, data.size());
    download_.done += sent;
    // The owner keeps the bytes alive even if another download begins before they are used. At the
    // end of the file the data is empty.
    return {.owner = download_.content, .data = data.first(sent)};
}
