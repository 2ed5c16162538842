#pragma once

#include <chrono>
#include <cstdint>
#include <limits>
#include <memory>
#include <vector>

#include "desktop/meeting/recorder/audio_format_info.h"
#include "platform/devices/audio_capture.h"

namespace Webcam {

/// Turns the packets of a device, which come in any size and at any time, into a block for each tick of the
/// capture's clock. No call waits.
class CaptureStream {
public:
    /// Without a device the stream doesn't run: its blocks are empty. A device's format must be valid.
    explicit CaptureStream(std::unique_ptr<platform::AudioCapture> device = nullptr);

    /// The next block, which is valid until the next call of the stream. It is silence while less than a
    /// block has arrived, and from then on until there is a reserve of 100 ms. What has arrived is kept.
    /// `lag`: how late the block is taken. So much sound came since, and belongs to the blocks after it.
    [[nodiscard]] AudioBlock takeBlock(std::chrono::milliseconds lag = {});
    /// Drops what has arrived.
    void clear();

    [[nodiscard]] bool runs() const { return format_.rate > 0; }
    [[nodiscard]] bool hasDevice() const { return device_ != nullptr; }
    [[nodiscard]] const AudioFormatInfo& format() const { return format_; }
    [[nodiscard]] std::size_t blockFrames() const { return framesIn(kCaptureBlockTime); }
    [[nodiscard]] std::size_t waitingFrames() const;

    /// What the last takeBlock() found, for the log.
    struct Arrivals {
        std::size_t frames = 0;
        bool wasFull = false;
        std::uint64_t packetsSinceStart = 0;
    };
    [[nodiscard]] const Arrivals& arrivals() const { return arrivals_; }

private:
    [[nodiscard]] std::size_t framesIn(std::chrono::milliseconds time) const;
    [[nodiscard]] std::size_t bytesOf(std::size_t frames) const;
    void readPackets();
    [[nodiscard]] bool ReadAudioPacket();
    void drop(std::size_t frames);
    void dropStandingBacklog(std::size_t dueFrames);

    std::unique_ptr<platform::AudioCapture> device_;  ///< Null too once it is gone.
    AudioFormatInfo format_;
    std::vector<std::byte> waiting_;
    std::vector<std::byte> block_;
    Arrivals arrivals_;
    int blocksWatched_ = 0;
    std::size_t leastWaitingFrames_ = std::numeric_limits<std::size_t>::max();  ///< During those blocks.
};

}  // namespace Webcam
