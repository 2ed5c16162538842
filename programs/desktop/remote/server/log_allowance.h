#pragma once

#include <algorithm>

#include "foundation/log_repeats.h"

namespace Webcam {

/// Keeps strangers on the network from filling the log. The lines that a phone's visit brings are all
/// written; of a flood only the first are, and after them one in ten seconds.
class LogAllowance {
public:
    /// True when one more line may be written.
    [[nodiscard]] bool takeLine() {
        const auto now = platform::clock::now();
        if (spentUntil_ >= now + kMostAtOnce * qelog::kRepeatPause) return false;
        spentUntil_ = std::max(spentUntil_, now) + qelog::kRepeatPause;
        return true;
    }

private:
    static constexpr int kMostAtOnce = 200;

    /// Each line spends one pause, and time that passes gives them back.
    platform::clock::Duration spentUntil_ = platform::clock::Duration::min();
};

}  // namespace Webcam
