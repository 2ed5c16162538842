#include "source_filter/sample_clock.h"

#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>

namespace korva::vcam {

void SampleClock::waitForPicture() const {
    if (base_) std::this_thread::sleep_until(*base_ + lastEnd_ - copyTime_);
}

void SampleClock::stamp(platform::filter::MediaSample& sample, Clock::time_point written) {
    if (!base_) base_ = Clock::now();
    std::this_thread::sleep_until(*base_ + lastEnd_);
    const auto now = std::chrono::duration_cast<Ticks>(Clock::now() - *base_);
    lastEnd_ += frameTime_ + correctionFor(written);
    while (lastEnd_ <= now)
        lastEnd_ += frameTime_;
    sample.times = {.start = now.count(), .end = lastEnd_.count()};
    sample.syncPoint = true;
}

/// Brings the next samples a little nearer to the moments at which the pictures have the right age. A camera
/// of another rate has no such moments, and one that is late tells nothing about them.
SampleClock::Ticks SampleClock::correctionFor(Clock::time_point written) {
    const Ticks most = frameTime_ / 32;  // Nobody sees it, and 24 and 25 pictures a second differ by more.
    const auto interval = written - std::exchange(lastWritten_, written);
    if (abs(interval - frameTime_) > most) return {};
    const Ticks rightAge = frameTime_ / 4;  // A picture that is a little late still goes out in its turn.
    const auto age = std::chrono::duration_cast<Ticks>(*base_ + lastEnd_ - copyTime_ - written);
    const Ticks late(std::llround(std::remainder((age - rightAge).count(), frameTime_.count())));
    return std::clamp(-late / 8, -most, most);
}

void SampleClock::waitOneFrame() const {
    std::this_thread::sleep_for(frameTime_);
}

}  // namespace korva::vcam
