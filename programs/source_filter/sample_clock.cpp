#include "source_filter/sample_clock.h"

#include <thread>

namespace korva::vcam {

void SampleClock::waitForPicture() const {
    if (base_) std::this_thread::sleep_until(*base_ + lastEnd_ - frameTime_ / 3);
}

void SampleClock::stamp(platform::filter::MediaSample& sample) {
    if (!base_) base_ = Clock::now();
    std::this_thread::sleep_until(*base_ + lastEnd_);
    const auto now = std::chrono::duration_cast<Ticks>(Clock::now() - *base_);
    if (now >= lastEnd_ + frameTime_) lastEnd_ = now;
    lastEnd_ += frameTime_;
    sample.times = {.start = now.count(), .end = lastEnd_.count()};
    sample.syncPoint = true;
}

void SampleClock::waitOneFrame() const {
    std::this_thread::sleep_for(frameTime_);
}

}  // namespace korva::vcam
