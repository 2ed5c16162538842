#pragma once

#include <chrono>

#include "vision/common/log.h"

/// A line of the log that only the highest verbosity shows.
#define VEXA_LOG_DETAIL(...) VEXA_LOG(LOG_V, 5, __VA_ARGS__)

namespace vexa::mmdet {

/// Times a step for the log.
class Stopwatch {
public:
    /// Since it was made, in whole microseconds.
    [[nodiscard]] double milliseconds() const {
        const auto elapsed = std::chrono::floor<std::chrono::microseconds>(Clock::now() - start_);
        return std::chrono::duration<double, std::milli>(elapsed).count();
    }

private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point start_ = Clock::now();
};

}  // namespace vexa::mmdet
