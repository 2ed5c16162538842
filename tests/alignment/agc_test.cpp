#include <gmock/gmock.h>

#include "signals.h"

namespace {

using namespace vexa::asp;

constexpr int kLength = 512;
constexpr AgcSetup kSetup{.length = kLength,
                          .targetPeak = 1.05e9f,
                          .maxGain = 10,
                          .kneeOffsetDb = 2,
                          .release = 2400,
                          .maySegment = true};

Signal step(aspAgc& agc, Signal samples) {
    aspAgcAnalyze(agc, samples);
    aspAgcApply(agc, agc.gain, samples);
    return samples;
}

float gainAfter(aspAgc& agc, float level, int steps = 1) {
    for (int i = 0; i < steps; ++i)
        step(agc, Signal(kLength, level));
    return agc.gain;
}

TEST(Agc, FollowsItsCurve) {
    // The knee lies 28.2 dB below full scale, and there the output is 2 dB below the target.
    const std::pair<float, float> cases[] = {
        {50, 10}, {1e7f, 10}, {8.3404e7f, 10}, {2.1475e8f, 4.195f}, {kFullScale, 0.489f}};
    for (const auto& [peak, gain] : cases) {
        aspAgc agc = aspAgcCreate(kSetup);
        EXPECT_NEAR(gainAfter(agc, -peak, 60), gain, 0.005) << peak;
    }
}

TEST(Agc, GivesWayBeforeAPeakAndComesBackSlowly) {
    aspAgc agc = aspAgcCreate(kSetup);
    EXPECT_EQ(gainAfter(agc, 99), 10);
    gainAfter(agc, 1e7f, 60);
    const Signal before = step(agc, Signal(kLength, kFullScale));
    EXPECT_NEAR(before[0], 1e8, 1e3);
    EXPECT_NEAR(before[kLength / 2], (10 + 0.489) / 2 * 1e7, 1e4);
    EXPECT_NEAR(peakOf(step(agc, Signal(kLength, 1e7f))), 1.05e9, 1e3);

    EXPECT_NEAR(gainAfter(agc, 1e7f, 2), 0.489, 0.001);
    // The held peak has just fallen to 37 %. The release takes 39 % of the way to the gain that this allows,
    // and the ceiling lets that gain through one step later.
    EXPECT_NEAR(agc.smoothedGain, 0.80, 0.01);
    EXPECT_NEAR(gainAfter(agc, 1e7f), 1.32, 0.01);
    EXPECT_EQ(gainAfter(agc, 1e7f, 20), 10);

    aspAgcReset(agc);
    EXPECT_NEAR(step(agc, Signal(kLength, 1e7f))[0], 1e8, 1e3);
}

TEST(Agc, LowersItsCeilingInALoudRoom) {
    aspAgc agc = aspAgcCreate(kSetup);
    aspAgcSetCeiling(agc, {.referenceDb = 150, .slope = 1.5f, .floor = 5});
    for (const auto& [level, ceiling] : {std::pair{-100.0f, 10.0f}, {150, 10}, {156, 6.31f}, {165, 5}}) {
        aspAgcUpdateCeiling(agc, level, 10);
        EXPECT_NEAR(gainAfter(agc, 1e6f, 20), ceiling, 0.01) << level;
    }
}

TEST(Agc, SparesTheSamplesLongBeforeAPeakWhenSegmented) {
    Signal click(kLength, 1e7f);
    click.back() = kFullScale;
    for (const bool loud : {false, true}) {
        aspAgc agc = aspAgcCreate(kSetup);
        agc.soundIsLoud = loud;
        gainAfter(agc, 1e7f, 100);
        EXPECT_NEAR(step(agc, click).back(), loud ? 1e8 : 5e6, 2e5);
        EXPECT_NEAR(step(agc, Signal(kLength, 1e7f)).back(), 1.05e9, 5e7);
    }
}

}  // namespace
