#pragma once

#include <chrono>
#include <cstddef>

namespace Webcam {

/// A meeting's sound is mono floats at this rate, from the resamplers on.
inline constexpr int kMixedRate = 48000;
/// What the encoders of its files are asked for. Opus stays at 48000 Hz all the same.
inline constexpr int kMeetingFileRate = 16000;

constexpr std::size_t mixedSamplesIn(std::chrono::seconds time) {
    return static_cast<std::size_t>(time.count()) * kMixedRate;
}

}  // namespace Webcam
