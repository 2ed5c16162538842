/*
 * Runs the suppressor's spectrum-shaping steps one at a time, without any audio. A test writes a
 * flat spectrum at a known level, adds peaks where needed, calls a step and reads the level back
 * at chosen frequencies. The steps change the spectrum in place and some adapt over frames, so the
 * loops refill it before each call.
 */
#include "media/alignment/noise/shaping.h"

#include <gmock/gmock.h>

namespace {

using namespace vexa::asp;

aspNs suppressor(BlockFormat format = kTableFormat) {
    aspNs ns = aspNsCreate({.format = format});
    aspNsReset(ns);
    return ns;
}

// Levels are powers in dB, hence the root: 100 dB becomes a magnitude of 1e5.
void fillWith(float levelDb, aspNs& ns) {
    std::ranges::fill(ns.spectrum, std::sqrt(powerOfDb(levelDb)));
}

float levelAt(double hertz, const aspNs& ns) {
    return powerDb(std::norm(ns.spectrum[ns.setup.format.binOf(hertz)]));
}

TEST(Shaping, TiltsAHissingSpectrum) {
    aspNs ns = suppressor();
    for (int frame = 0; frame < 50; ++frame) {
        fillWith(100, ns);
        aspNsHfTilt(ns);
    }
    EXPECT_NEAR(levelAt(900, ns), 100, 0.01);
    // The factor of 0.625 is 4.08 dB, so 95.92 dB is expected here.
    EXPECT_NEAR(levelAt(1500, ns), 100 + 20 * std::log10(0.625), 0.01);
    EXPECT_NEAR(levelAt(23990, ns), 80, 0.1);
}

TEST(Shaping, LimitsVeryLoudHighFrequenciesAlsoAfterSilence) {
    aspNs ns = suppressor();
    // The spectrum is still all zero, and silence must give a gain of 1.
    EXPECT_EQ(aspNsHfLimit(ns), 1);
    // The same state runs through both levels: 159 dB passes untouched, while 170 dB loses 14 dB,
    // but only in the high frequencies.
    for (const auto& [level, gainDb] : {std::pair{159.0f, 0.0f}, {170, -14}}) {
        for (int frame = 0; frame < 60; ++frame) {
            fillWith(level, ns);
            aspNsHfLimit(ns);
        }
        EXPECT_NEAR(levelAt(150, ns), level, 0.01);
        EXPECT_NEAR(levelAt(7000, ns), level + gainDb, 0.01);
    }
}

TEST(Shaping, NotchesAToneThatStandsOutEvenAtTheTopOfTheSpectrum) {
    // For the second format 16 kHz is half the sample rate and so the last bin, where a notch has
    // no neighbour above.
    for (const BlockFormat format : {kTableFormat, BlockFormat{32000, 256}}) {
        for (const NotchWidth width : {NotchWidth::Narrow, NotchWidth::Wide}) {
            aspNs ns = suppressor(format);
            fillWith(100, ns);
            ns.spectrum[format.binOf(16000)] *= std::sqrt(powerOfDb(7));
            aspNsPriorSnr(ns);
            aspNsToneNotch(ns, width);
            EXPECT_EQ(levelAt(16000, ns) < 100, width == NotchWidth::Narrow);
            EXPECT_NEAR(levelAt(14000, ns), 100, 0.01);
        }
    }
}

TEST(Shaping, HearsOvertonesAlsoAfterSilence) {
    aspNs ns = suppressor();
    // Starts from an all-zero spectrum, which must not spoil the frames that follow.
    aspNsHarmonicity(ns);
    for (int frame = 0; frame < 30; ++frame) {
        fillWith(100, ns);
        // Every fourth bin stands out, which makes overtones 187.5 Hz apart.
        for (int k = 4; k < 100; k += 4)
            ns.spectrum[k] *= 30;
        aspNsHarmonicity(ns);
    }
    EXPECT_EQ(ns.shaping.harmonicIndicator, 1);
    for (int frame = 0; frame < 30; ++frame) {
        fillWith(100, ns);
        aspNsHarmonicity(ns);
    }
    EXPECT_LT(ns.shaping.harmonicIndicator, 0.01);
}

TEST(Shaping, TurnsANewWhistleDownOnceItKnowsTheBackground) {
    const struct {
        int frames;
        float strength, harmonic, hertz, expected;
    } cases[] = {{999, 1, 0, 6000, 130},     {1000, 0.2f, 0, 6000, 130}, {1000, 1, 0, 6000, 96.4f},
                 {1000, 1, 1, 6000, 128.5f}, {1000, 1, 1, 9000, 96.4f},  {1000, 1, 0, 2000, 130}};
    for (const auto& c : cases) {
        aspNs ns = suppressor();
        fillWith(100, ns);
        // Teaches the step a flat background; a strength of 0 keeps it from acting.
        for (int frame = 0; frame < 100; ++frame)
            aspNsTonalSuppress(ns, 0, 0);
        // Sets the age directly: at 999 frames the whistle stays at 100 + 30 = 130 dB, at 1000 it
        // may be lowered. A weak strength or a tone at 2 kHz also leaves it alone, and a harmonic
        // sound protects 6 kHz but not 9 kHz.
        ns.frames = c.frames;
        ns.spectrum[kTableFormat.binOf(c.hertz)] *= std::sqrt(powerOfDb(30));
        aspNsTonalSuppress(ns, c.strength, c.harmonic);
        EXPECT_NEAR(levelAt(c.hertz, ns), c.expected, 0.1) << "case " << &c - cases;
    }
}

}  // namespace
