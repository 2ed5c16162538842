#pragma once

#include <chrono>
#include <optional>

#include "platform/filter/interfaces.h"

namespace korva::vcam {

/// Lets the samples of one run go out at an even pace. Each is due when the one before it ends.
class SampleClock {
public:
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, platform::filter::kTicksPerSecond>>;

    explicit SampleClock(Ticks frameTime) : frameTime_(frameTime) {}

    /// Waits until it is time to take the next picture: as late as still leaves the time to copy it, so that
    /// it is fresh.
    void waitForPicture() const;
    /// Waits until the next sample is due, and gives it its times. After a stall the pace begins anew, in
    /// place of a burst that would catch up.
    void stamp(platform::filter::MediaSample& sample);
    /// The wait for a sample that goes out without times.
    void waitOneFrame() const;

private:
    using Clock = std::chrono::steady_clock;

    const Ticks frameTime_;
    std::optional<Clock::time_point> base_;  ///< When the first sample was stamped.
    Ticks lastEnd_{0};
};

}  // namespace korva::vcam
