#pragma once

#include <chrono>
#include <memory>
#include <span>

#include "camsim/bytes.h"
#include "camsim/parts/bus.h"

/// The vendor's USB mode: files to and from the camera, photos, the speed test. Results are libusb's.
class VendorUsb {
public:
    static constexpr int kOut = 0x4101;  ///< Request type and request; the index is 0.
    static constexpr int kIn = 0xC181;
    static constexpr int kErrorNoDevice = -4;
    static constexpr int kErrorPipe = -9;  ///< How a device refuses a request.

    /// What the camera has to send next; no data when it has nothing now.
    struct Outgoing {
        int result = 0;
        std::shared_ptr<const Bytes> owner;
        std::span<const std::uint8_t> data;
    };

    VendorUsb(Identity& identity, Bus& bus) : identity_(identity), bus_(bus) {}

    /// False when the camera refuses. `data` goes out, or is filled.
    [[nodiscard]] bool request(int value, bool out, Bytes& data);
    void write(std::span<const std::byte> data);
    /// At most `size` bytes.
    [[nodiscard]] Outgoing read(std::size_t size);

    /// The MD5 digest of the last image that it took, in hexadecimal; empty before the first.
    [[nodiscard]] const std::string& imageDigest() const { return imageDigest_; }

    // Set by a script.
    bool hasDriver = true;
    bool strictImages = false;
    double megabytesPerSecond = 400;  ///< As USB 3 has them.

private:
    using Clock = std::chrono::steady_clock;
    struct Transfer {
        Bytes record;  ///< What the camera answers.
        std::string file;
        Bytes received;
        std::shared_ptr<const Bytes> content;  ///< To be sent.
        std::size_t done = 0;
        int polls = 0;
    };

    void switchSpeedTest(bool on);
    void leave();
    void beginUpload(const Bytes& record);
    [[nodiscard]] Bytes uploadRecord();
    void beginDownload(const Bytes& record);
    [[nodiscard]] Bytes downloadRecord();
    void beginPhoto(const Bytes& record);
    [[nodiscard]] Bytes photoRecord();

    Identity& identity_;
    Bus& bus_;
    Transfer upload_;
    Transfer download_;
    Transfer photo_;
    bool speedTest_ = false;
    Clock::time_point speedTestBegin_;
    double speedTestSent_ = 0;
    bool newFirmware_ = false;
    std::string imageDigest_;
};
