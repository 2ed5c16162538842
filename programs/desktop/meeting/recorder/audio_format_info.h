#pragma once

#include <chrono>
#include <cstddef>
#include <span>

#include "platform/devices/audio_endpoint.h"

namespace Webcam {

/// The length of the blocks in which a meeting is captured.
inline constexpr std::chrono::milliseconds kCaptureBlockTime{10};
/// Each step of the sound's way tells the log of one block a second.
inline constexpr int kBlocksBetweenLogLines = 100;

/// The samples of a captured stream. The rate is 0 when there is no stream.
using AudioFormatInfo = platform::AudioFormat;

/// Some frames of one stream, as its device gave them. Empty when the stream doesn't run.
struct AudioBlock {
    std::span<const std::byte> data;
    AudioFormatInfo format;

    [[nodiscard]] std::size_t frames() const {
        return format.frameBytes() > 0 ? data.size() / static_cast<std::size_t>(format.frameBytes()) : 0;
    }
};

/// What loudspeaker and microphone gave in the same 10 ms.
struct SyncBlocks {
    AudioBlock speaker;
    AudioBlock mic;
    std::chrono::milliseconds timestamp{};  ///< When they were due, since the Unix epoch.
    bool micGone = false;                   ///< No microphone is open, or no longer.
};

}  // namespace Webcam
