#pragma once

#include <optional>

#include "platform/system/clock.h"

namespace Webcam {

/// Tells when a camera is due for its default preset: once after it was connected, and once after each sleep.
class DefaultPresetWatch {
public:
    /// True only the first time that it is asked in each of these cases.
    [[nodiscard]] bool takeTurn();
    /// For a camera that tells whether it is in use: ten seconds out of use count as a sleep.
    void noteInUse(bool inUse, platform::clock::Duration now);
    /// For any other camera, when it wakes.
    void noteWaking() { applied_ = false; }

private:
    bool applied_ = false;
    bool asleep_ = false;
    std::optional<platform::clock::Duration> idleSince_;
};

}  // namespace Webcam
