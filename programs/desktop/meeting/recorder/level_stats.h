#pragma once

#include <span>
#include <string>

namespace Webcam {

struct LevelStats {
    float rms = 0;
    float peak = 0;
    bool nonZero = false;

    /// For the log: " NAME_rms=… NAME_peak=… NAME_non_zero=…".
    [[nodiscard]] std::string describe(const char* name) const;
};

[[nodiscard]] LevelStats ComputeLevelStats(std::span<const float> samples);

}  // namespace Webcam
