#pragma once

#include <chrono>
#include <cstddef>
#include <span>

namespace Webcam {

/// The length of the blocks in which a meeting is captured.
inline constexpr std::chrono::milliseconds kCaptureBlockTime{10};
/// Each step of the sound's way tells the log of one block a second.
inline constexpr int kBlocksBetweenLogLines = 100;

enum class SampleFormat { Unsupported, Float32, Int16, Int32 };

/// The interleaved samples of a captured stream; all zero when there is no stream.
struct AudioFormatInfo {
    int sampleRate = 0;
    int channels = 0;
    SampleFormat sampleFormat = SampleFormat::Unsupported;
    int blockAlign = 0;  ///< The bytes of one frame.

    [[nodiscard]] bool isValid() const {
        return sampleRate > 0 && channels > 0 && blockAlign > 0 && sampleFormat != SampleFormat::Unsupported;
    }
};

/// Some frames of one stream, as its device gave them. Empty when the stream doesn't run.
struct AudioBlock {
    std::span<const std::byte> data;
    AudioFormatInfo format;

    [[nodiscard]] std::size_t frames() const {
        return format.blockAlign > 0 ? data.size() / static_cast<std::size_t>(format.blockAlign) : 0;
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
