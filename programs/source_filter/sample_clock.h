#pragma once

#include <chrono>
#include <optional>

#include "platform/filter/interfaces.h"

namespace korva::vcam {

/// Lets the samples of one run go out at an even pace, each soon after the service has written its picture.
class SampleClock {
public:
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, platform::filter::kTicksPerSecond>>;
    using Clock = std::chrono::steady_clock;

    explicit SampleClock(Ticks frameTime) : frameTime_(frameTime) {}

    /// Waits until it is time to take the next picture: as late as still leaves the time to copy it, so that
    /// it is fresh.
    void waitForPicture() const;
    /// Waits until the next sample is due, and gives it its times. `written` tells when the service wrote its
    /// picture, if that is known. After a stall the turns that are over are left out, in place of a burst
    /// that would catch up.
    void stamp(platform::filter::MediaSample& sample, Clock::time_point written = {});
    /// The wait for a sample that goes out without times.
    void waitOneFrame() const;

private:
    Ticks correctionFor(Clock::time_point written);

    const Ticks frameTime_;
    const Ticks copyTime_ = frameTime_ / 8;
    std::optional<Clock::time_point> base_;  ///< When the first sample was stamped.
    Ticks lastEnd_{0};
    Clock::time_point lastWritten_;
};

}  // namespace korva::vcam
