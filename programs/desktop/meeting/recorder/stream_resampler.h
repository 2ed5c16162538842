#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "desktop/meeting/recorder/audio_format_info.h"

struct SwrContext;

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
    /// Frees the converter. False when there was none, as for a stream that has the mixed signal's format.
    [[nodiscard]] bool release();

    /// Converts a block, for the next call of EnsureFixedFrameCount. Nothing to convert is no failure.
    [[nodiscard]] bool ResampleAudio(std::span<const std::byte> data);
    /// Exactly so many samples, valid until the next call: a surplus waits for the next block, and a
    /// shortfall is filled with zeros.
    [[nodiscard]] std::span<float> EnsureFixedFrameCount(std::size_t count);

private:
    struct Free {
        void operator()(SwrContext* context) const;
    };
    [[nodiscard]] bool convert(const AudioBlock& block);

    const std::string label_;
    AudioFormatInfo format_;
    std::unique_ptr<SwrContext, Free> context_;
    std::vector<float> samples_;
    std::vector<float> fifo_;
};

}  // namespace Webcam
