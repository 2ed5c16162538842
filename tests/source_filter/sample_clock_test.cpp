#include "source_filter/sample_clock.h"

#include <cmath>

#include <gtest/gtest.h>

using korva::vcam::SampleClock;
using namespace std::chrono_literals;

namespace {

constexpr SampleClock::Ticks kFrameTime = 2ms;
using FrameTimes = std::chrono::duration<double, std::ratio<1, 500>>;

/// Whole frame times don't count: a busy machine leaves turns out.
double partOfFrame(FrameTimes time) {
    return std::remainder(time.count(), 1);
}

struct Pace {
    FrameTimes distance{};   ///< From the last pictures to the samples that they are in.
    FrameTimes doubt{};      ///< The distance may be so much longer.
    double largestStep = 0;  ///< By which a sample was longer or shorter than a frame time.
};

/// Pictures that are written at these intervals, the first one so long after the first sample.
Pace paceFor(std::chrono::nanoseconds interval, std::chrono::nanoseconds first) {
    SampleClock clock(kFrameTime);
    platform::filter::MediaSample sample;
    const auto before = SampleClock::Clock::now();
    clock.stamp(sample);
    Pace pace{.doubt = SampleClock::Clock::now() - before};
    for (int number = 0; number < 150; ++number) {
        const SampleClock::Ticks last(sample.times.value().end);
        const auto written = first + number * interval;
        clock.stamp(sample, before + written);
        const SampleClock::Ticks end(sample.times.value().end);
        pace.largestStep = std::max(pace.largestStep, std::abs(partOfFrame(end - last)));
        pace.distance = end - written;
    }
    return pace;
}

TEST(SampleClock, BringsTheSamplesSoonBehindThePicturesInSmallSteps) {
    for (const auto first : {0us, 500us, 1000us, 1500us}) {
        const Pace samples = paceFor(kFrameTime, first);
        EXPECT_NEAR(partOfFrame(samples.distance), 3 / 8.0, 0.01 + samples.doubt.count());
        EXPECT_GT(samples.largestStep, 0);
        EXPECT_LE(samples.largestStep, 1 / 32.0);
    }
}

TEST(SampleClock, KeepsItsPaceWhenTheCameraHasAnotherOrStandsStill) {
    for (const auto interval : {kFrameTime * 30 / 25, kFrameTime * 24 / 25, 0 * kFrameTime})
        EXPECT_EQ(paceFor(interval, 500us).largestStep, 0);
}

}  // namespace
