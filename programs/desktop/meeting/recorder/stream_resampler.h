#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "desktop/meeting/recorder/audio_format_info.h"
#include "media/audio_resampler.h"

namespace Webcam {

/// A sample within -1 and 1. What can't be sound, being no number or beyond 10, becomes 0.
[[nodiscard]] float SanitizeSample(float sample);

/// Brings the blocks of one captured stream to the mixed signal's format, and to the length asked for.
class StreamResampler {
public:
    /// The label, "Speaker" or "Microphone", is for the log.
    explicit StreamResampler(std::string label) : label_(std::move(label)) {}

    /// Begins anew with blocks of this format. That of a stream that doesn't run is no failure.
    [[nodiscard]] bool InitializeResampler(const AudioFormatInfo& format);
    /// Frees the converter. False when there was none, as for a stream that doesn't run.
    [[nodiscard]] bool release();

    /// Converts a block, for the next calls of EnsureFixedFrameCount. Nothing to convert is no failure.
    [[nodiscard]] bool ResampleAudio(std::span<const std::byte> data);
    /// Exactly so many samples, valid until the next call: a surplus waits for the next block, and a
    /// shortfall is filled with zeros.
    [[nodiscard]] std::span<float> EnsureFixedFrameCount(std::size_t count);

private:
    const std::string label_;
    AudioFormatInfo format_;
    std::optional<hwcodec::AudioResampler> resampler_;
    std::vector<float> samples_;
};

}  // namespace Webcam
