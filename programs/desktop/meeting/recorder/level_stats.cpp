/*
 * Measures a run of samples, as root mean square and absolute peak, and words the result for a log
 * line.
 */
#include "desktop/meeting/recorder/level_stats.h"

#include <algorithm>
#include <cmath>

#include "foundation/log.h"

namespace Webcam {

std::string LevelStats::describe(const char* name) const {
    return qelog::StringPrintf(" %s_rms=%g %s_peak=%g %s_non_zero=%d", name, rms, name, peak, name, nonZero);
}

LevelStats ComputeLevelStats(std::span<const float> samples) {
    constexpr float kAudible = 0.0001f;
    // Returns zeros and false, and keeps the division below from dividing by zero.
    if (samples.empty()) return {};
    double squares = 0;
    float peak = 0;
    for (const float sample : samples) {
        // Summed as double, since a float total would lose small squares.
        squares += static_cast<double>(sample) * sample;
        peak = std::max(peak, std::abs(sample));
    }
    return {.rms = static_cast<float>(std::sqrt(squares / static_cast<double>(samples.size()))),
            .peak = peak,
            .nonZero = peak > kAudible};
}

}  // namespace Webcam
