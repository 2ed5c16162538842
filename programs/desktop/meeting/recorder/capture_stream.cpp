#include "desktop/meeting/recorder/capture_stream.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

/// How late a busy PC may deliver its packets without a gap in the sound.
constexpr auto kReserve = 100ms;
// Sound that has waited beyond the tolerated time during a whole watch is only a delay, which is cut down to
// the reserve.
constexpr int kBlocksOfWatch = 3s / kCaptureBlockTime;
constexpr auto kToleratedBacklog = 150ms;

/// More is left with the device, so that one read has an end however fast it delivers.
constexpr auto kMostWaiting = 5s;

// Reads happen all the time, so the log tells only of the program's first few of each kind.
void logEmptyRead() {
    static std::atomic<std::uint64_t> reads = 0;
    if (const auto count = ++reads; count <= 5)
        LOG_W() << "ReadAudioPacket: no data available (packet_length=0) [" << count << "]";
}

void logPacket(int frames, int blockAlign) {
    static std::atomic<std::uint64_t> packets = 0;
    if (const auto count = ++packets; count <= 3) {
        LOG_I() << "ReadAudioPacket success [" << count << "]: frames=" << frames
                << ", data_size=" << frames * blockAlign << ", nBlockAlign=" << blockAlign;
    }
}

}  // namespace

CaptureStream::CaptureStream(std::unique_ptr<platform::AudioCapture> device)
    : device_(std::move(device)),
      format_(device_ ? device_->format() : AudioFormatInfo{}),
      block_(bytesOf(blockFrames())) {}

AudioBlock CaptureStream::takeBlock(std::chrono::milliseconds lag) {
    if (!runs()) return {};
    readPackets();
    // After a gap the reserve has to come in anew.
    const std::size_t reserve = arrivals_.wasFull || !device_ ? 0 : framesIn(kReserve + lag);
    arrivals_.wasFull = waitingFrames() >= blockFrames() + reserve;
    if (arrivals_.wasFull) {
        std::copy_n(waiting_.begin(), block_.size(), block_.begin());
        drop(blockFrames());
    } else {
        std::ranges::fill(block_, std::byte{});
    }
    dropStandingBacklog(framesIn(lag));
    return {.data = block_, .format = format_};
}

void CaptureStream::clear() {
    readPackets();
    waiting_.clear();
}

std::size_t CaptureStream::waitingFrames() const {
    return AudioBlock{.data = waiting_, .format = format_}.frames();
}

std::size_t CaptureStream::framesIn(std::chrono::milliseconds time) const {
    return static_cast<std::size_t>(format_.rate * time / 1s);
}

std::size_t CaptureStream::bytesOf(std::size_t frames) const {
    return frames * static_cast<std::size_t>(format_.frameBytes());
}

void CaptureStream::readPackets() {
    arrivals_.frames = 0;
    while (device_ && waitingFrames() < framesIn(kMostWaiting)) {
        if (!ReadAudioPacket()) return;
    }
}

/// False when the device has no further packet.
bool CaptureStream::ReadAudioPacket() {
    using Read = platform::AudioCapture::Read;
    platform::AudioPacket packet;
    const Read read = device_->read(packet, 0ms);
    if (read == Read::Failed) {
        LOG_E() << "ReadAudioPacket: the device is gone, its stream is silence from now on";
        device_.reset();
    }
    if (read == Read::Nothing && arrivals_.frames == 0) logEmptyRead();
    if (read != Read::Samples || packet.frames <= 0) return false;
    logPacket(packet.frames, format_.frameBytes());
    const auto frames = static_cast<std::size_t>(packet.frames);
    if (packet.silent) {
        waiting_.resize(waiting_.size() + bytesOf(frames));
    } else {
        waiting_.insert(waiting_.end(), packet.data.begin(), packet.data.end());
    }
    arrivals_.frames += frames;
    ++arrivals_.packetsSinceStart;
    return true;
}

void CaptureStream::drop(std::size_t frames) {
    const auto bytes = static_cast<std::ptrdiff_t>(std::min(bytesOf(frames), waiting_.size()));
    waiting_.erase(waiting_.begin(), waiting_.begin() + bytes);
}

/// A device that has hung for a moment, or whose clock runs fast, would otherwise stay behind the other
/// stream, by more than the alignment can make up for. What a late clock is about to take is no backlog.
void CaptureStream::dropStandingBacklog(std::size_t dueFrames) {
    leastWaitingFrames_ =
        std::min(leastWaitingFrames_, waitingFrames() - std::min(waitingFrames(), dueFrames));
    if (++blocksWatched_ < kBlocksOfWatch) return;
    blocksWatched_ = 0;
    const std::size_t standing = std::exchange(leastWaitingFrames_, std::numeric_limits<std::size_t>::max());
    if (standing > framesIn(kToleratedBacklog)) drop(standing - framesIn(kReserve));
}

}  // namespace Webcam
