#pragma once

#include <array>
#include <cstddef>
#include <mutex>

#include "foundation/stopwatch.h"

/// Times for the log, in milliseconds.
namespace vexa::bokeh {

/// The vision library's verbosity from which each call tells its times.
inline constexpr int kTimingVerbosity = 5;

/// Averages the times of some steps over all runs of the process. Any thread.
template <std::size_t Steps>
class StepTimes {
public:
    using Times = std::array<double, Steps>;
    struct Summary {
        long long runs;
        Times average;
    };

    Summary add(const Times& times) {
        const std::lock_guard lock(mutex_);
        ++summary_.runs;
        for (std::size_t step = 0; step < Steps; ++step)
            summary_.average[step] +=
                (times[step] - summary_.average[step]) / static_cast<double>(summary_.runs);
        return summary_;
    }
    [[nodiscard]] long long runs() {
        const std::lock_guard lock(mutex_);
        return summary_.runs;
    }

private:
    std::mutex mutex_;
    Summary summary_{};
};

}  // namespace vexa::bokeh
