#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "foundation/stopwatch.h"
#include "image/failure.h"

namespace qorm {

/// The process-wide switch of all TimeLoggers that are made from now on. It starts off.
void setPerformanceLog(bool on);

/// Times the steps of a function, and writes them as one line of the log when it goes out of scope. While the
/// performance log is off it does nothing. The texts that it is given must outlive it.
class TimeLogger {
public:
    explicit TimeLogger(const char* function, const char* path = Caller::current().file_name());
    ~TimeLogger();
    TimeLogger(const TimeLogger&) = delete;
    TimeLogger& operator=(const TimeLogger&) = delete;

    /// Ends a step and begins the next.
    void Mark(const char* step) {
        if (lap_) steps_.push_back({.name = step, .milliseconds = lap_->lap()});
    }

private:
    struct Step {
        const char* name;
        double milliseconds;
    };

    const char* function_;
    std::string_view path_;
    std::optional<Stopwatch> lap_;  ///< Empty if the performance log was off at the start.
    std::vector<Step> steps_;
};

}  // namespace qorm
