#pragma once

#include <algorithm>

#include "foundation/log_repeats.h"

namespace qelog {

/// Keeps whoever talks to a program from filling its log. What an ordinary visit brings is all written; of a
/// flood only the first lines are, and after them one in ten seconds. One thread.
class LogAllowance {
public:
    /// True when one more line may be written.
    [[nodiscard]] bool takeLine() {
        const auto now = platform::clock::now();
        if (spentUntil_ >= now + kMostAtOnce * kRepeatPause) return false;
        spentUntil_ = std::max(spentUntil_, now) + kRepeatPause;
        return true;
    }

private:
    static constexpr int kMostAtOnce = 200;

    /// Each line spends one pause, and time that passes gives them back.
    platform::clock::Duration spentUntil_ = platform::clock::Duration::min();
};

}  // namespace qelog
