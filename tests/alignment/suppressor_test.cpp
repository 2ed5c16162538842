/*
 * Compares the suppressor's two gain rules on a single frame with known noise. gainOf() fills in
 * noise and spectrum, derives the prior SNR and then applies one rule, in that order, since the
 * SNR is worked out from both. Each call uses a fresh state, so no earlier frame has an influence.
 */
#include "media/alignment/noise/suppressor.h"

#include <gtest/gtest.h>

namespace {

using namespace vexa::asp;

/// The gain near 5 kHz for a first frame whose power is this multiple of the noise.
float gainOf(decltype(aspNsGainLsa) gainStep, float powerOverNoise, int framesSeen) {
    constexpr float kNoise = 1e12f;
    aspNs ns = aspNsCreate({.format = kTableFormat, .mode = ProcessingMode::FloatSamples});
    aspNsReset(ns);
    ns.frames = framesSeen;
    const float magnitude = std::sqrt(powerOverNoise * kNoise);
    std::ranges::fill(ns.statistics.noise, kNoise);
    std::ranges::fill(ns.spectrum, magnitude);
    aspNsPriorSnr(ns);
    gainStep(ns);
    // The gain step must leave the topmost bin as it was.
    EXPECT_EQ(ns.spectrum.back(), magnitude);
    return ns.spectrum[kTableFormat.binOf(5000)].real() / magnitude;
}

TEST(Suppressor, TurnsABinDownByHowMuchOfItIsNoise) {
    // The first two Wiener gains fit a prior SNR of 0.08 * (ratio - 1): 13.5 gives 1 and 1 / (1 +
    // 1) = 0.5, 4.125 gives 0.25 and 0.25 / 1.25 = 0.2. The last row differs from the first only
    // in its 20 frames, one too few for the amplitude rule.
    const struct {
        const char* name;
        float powerOverNoise;
        int framesSeen;
        float byAmplitude, byWiener;
    } cases[] = {{"the rules agree on a strong bin", 13.5f, 21, 0.5f, 0.5f},
                 {"the amplitude rule spares a weak one", 4.125f, 21, 0.2336f, 0.2f},
                 {"noise stays at the floor", 0.5f, 21, 0.0791f, 0.0791f},
                 {"the amplitude rule starts at the floor", 13.5f, 20, 0.0152f, 0.5f}};
    for (const auto& c : cases) {
        EXPECT_NEAR(gainOf(aspNsGainLsa, c.powerOverNoise, c.framesSeen), c.byAmplitude, 1e-4) << c.name;
        EXPECT_NEAR(gainOf(aspNsGainWiener, c.powerOverNoise, c.framesSeen), c.byWiener, 1e-4) << c.name;
    }
}

}  // namespace
