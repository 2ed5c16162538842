#pragma once

#include <chrono>
#include <utility>

#include "platform/system/clock.h"

/// Measures how long something takes, from its construction on and to the microsecond.
class Stopwatch {
public:
    [[nodiscard]] platform::clock::Duration elapsed() const { return platform::clock::now() - start_; }
    [[nodiscard]] double milliseconds() const {
        return std::chrono::duration<double, std::milli>(elapsed()).count();
    }
    /// The milliseconds so far; then it begins anew.
    [[nodiscard]] double lap() { return std::exchange(*this, {}).milliseconds(); }

private:
    platform::clock::Duration start_ = platform::clock::now();
};
