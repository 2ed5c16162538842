// Files that a camera in the vendor's USB mode hands out.
#include <cstring>

#include "fuzz/support/fuzzer.h"
#include "platform/system/clock.h"
#include "support/scratch_pc.h"
#include "uvc/simple_class.h"

namespace {

/// Answers each request with the next of the bytes.
struct Device final : platform::UsbDevice {
    explicit Device(std::string_view all) : bytes(all) {}
    int claimInterface(int) override { return 0; }
    int releaseInterface(int) override { return 0; }
    // Requests to the camera succeed without using up input. An answer takes at most 16 bytes but
    // reports the full size asked for. Once the input is empty each request fails, which lets a
    // download come to an end.
    int controlTransfer(std::uint8_t type, std::uint8_t, std::uint16_t, std::uint16_t,
                        std::span<std::byte> data, std::chrono::milliseconds) override {
        constexpr std::size_t kRecord = 16;  // The rest of the answer isn't read.
        constexpr std::uint8_t kFromCamera = 0x80;
        if (bytes.empty()) return -1;
        if (type & kFromCamera) take(data.first(std::min(data.size(), kRecord)));
        return static_cast<int>(data.size());
    }
    int bulkTransfer(std::uint8_t, std::span<std::byte> data, int& transferred,
                     std::chrono::milliseconds) override {
        constexpr std::size_t kPiece = 40;
        transferred = take(data.first(std::min(data.size(), kPiece)));
        return transferred > 0 ? 0 : -1;
    }
    // Copies what is left, up to the size of data, and drops it from the front. Control and bulk
    // transfers share this one stream, so their order decides which bytes each gets.
    int take(std::span<std::byte> data) {
        const std::size_t size = std::min(data.size(), bytes.size());
        std::memcpy(data.data(), bytes.data(), size);
        bytes.remove_prefix(size);
        return static_cast<int>(size);
    }

    std::string_view bytes;
};

}  // namespace

// Each record is 9 + 7 = 16 bytes, what one control answer takes, and each run of x is 40, one
// bulk piece. The explicit length 9 keeps the zero bytes of the literal.
std::vector<std::string> samples() {
    const std::string goesOn = std::string("\x64\0\0\0\0\0\0\0\x01", 9) + std::string(7, '\0');
    const std::string ends = std::string("\x64\0\0\0\0\0\0\0\x02", 9) + std::string(7, '\0');
    return {goesOn + std::string(40, 'x') + goesOn + std::string(40, 'x') + ends};
}

void tryInput(std::string_view input) {
    static const ScratchPc pc;
    static const platform::clock::Faster noPauses(1e6);
    Device device(input);
    (void)uvc::simple_class::DownloadFileFromCamera(device, "A:\\A", pc.folder() / "file");
}
