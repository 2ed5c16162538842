/*
 * Feeds made-up spectra to the wind-driven microphone selector and checks which microphone it
 * settles on. Array owns a selector and repeats the A or the B sequence of steps once per frame,
 * so a test only states energies and frame counts. The selector keeps its state between calls of
 * after(), and the tests rely on that to play calm, wind and calm again.
 */
#include "media/alignment/microphones/selector.h"

#include <gmock/gmock.h>

#include "signals.h"

namespace {

using namespace vexa::asp;

// Handed to each decision as the microphone to use when wind does not force a choice.
constexpr int kFallback = 2;

/// A selector whose microphones each hear a noise of their own.
class Array {
public:
    Array(decltype(aspSelectorCreateA) create, int deviceType, int channels)
        : selector(create(
              {.format = kTableFormat, .channels = channels, .deviceType = deviceType, .highHertz = 4000})) {
        aspSelectorReset(selector);
    }

    /// The selection after so many frames with these energies.
    int after(int frames, const std::vector<double>& energies) {
        for (int frame = 0; frame < frames; ++frame) {
            std::vector<Spectrum> spectra;
            for (const double energy : energies)
                spectra.push_back(spectrumOf(energy));
            // The history tells the variants apart: without one, the selector is stepped as B.
            selector.history.empty() ? stepB(spectra) : stepA(spectra);
        }
        return selector.selection;
    }

    aspSelector selector;

private:
    Spectrum spectrumOf(double energy) {
        const int bins = kTableFormat.binOf(4000);
        Spectrum spectrum(kTableFormat.bins());
        // Spreads the energy evenly, so the squared magnitudes add up to it again. Bin 0 and the
        // bins from 4 kHz up stay zero. Random phases keep the microphones unrelated.
        for (int k = 1; k < bins; ++k)
            spectrum[k] = std::polar(std::sqrt(energy / (bins - 1)), phase_(random_));
        return spectrum;
    }
    void stepA(std::vector<Spectrum>& spectra) {
        aspSelectorMeasureA(selector, spectra);
        aspSelectorStoreA(selector, spectra);
        aspSelectorConfidenceA(selector);
        aspSelectorDecideA(selector, kFallback);
    }
    void stepB(const std::vector<Spectrum>& spectra) {
        aspSelectorMeasureB(selector, spectra);
        aspSelectorConfidenceB(selector);
        aspSelectorDecideB(selector, kFallback);
    }

    std::mt19937 random_;
    std::uniform_real_distribution<double> phase_{0, 2 * std::numbers::pi};
};

TEST(Selector, WeighsLikeTheEar) {
    // Bins are 46.875 Hz apart, so bin 21 lies at 984 Hz, where A-weighting is close to 1.
    const Signal weights = Array(aspSelectorCreateA, 0, 2).selector.aWeighting;
    EXPECT_EQ(weights[0], 0);
    EXPECT_NEAR(weights[21], 1, 0.01);
    EXPECT_NEAR(weights[53], 1.1576, 0.0005);
    EXPECT_NEAR(weights[500], 0.268, 0.001);
}

TEST(Selector, TakesNoFaintSoundForWind) {
    for (const auto create : {aspSelectorCreateA, aspSelectorCreateB}) {
        for (const double energy : {1e5, 1e12, 1e16}) {
            Array array(create, 2, 3);
            array.after(50, {energy, energy, energy});
            EXPECT_LT(array.selector.confidence, 0.01) << energy;
        }
    }
}

TEST(Selector, HoldsItsChoiceForAWhileAfterTheWind) {
    for (const auto create : {aspSelectorCreateA, aspSelectorCreateB}) {
        Array array(create, 2, 3);
        array.after(3, {0, 0, 0});
        EXPECT_EQ(array.after(100, {2e18, 8e18, 8e18}), 0);
        // 1e15 is too faint for wind, yet the old choice must last 190 frames more. It must be
        // gone 60 frames later.
        EXPECT_EQ(array.after(190, {1e15, 2e15, 2e15}), 0);
        EXPECT_EQ(array.after(60, {1e15, 2e15, 2e15}), kFallback);
    }
}

TEST(Selector, WaitsTenSpansBeforeItChangesInLoudWind) {
    Array array(aspSelectorCreateA, 0, 3);
    EXPECT_EQ(array.after(20, {2e20, 1e20, 2e20}), 1);
    // The third microphone is now the quietest, but by a mere tenth, which is not enough to
    // change.
    EXPECT_EQ(array.after(30, {2e20, 1e20, 0.9e20}), 1);
    // At 0.7 of the chosen energy the change comes on the eleventh frame, not before.
    EXPECT_EQ(array.after(10, {2e20, 1e20, 0.7e20}), 1);
    EXPECT_EQ(array.after(1, {2e20, 1e20, 0.7e20}), 2);
}

TEST(Selector, PrefersTheMicrophoneThatTheDeviceNames) {
    Array ofThree(aspSelectorCreateA, 8, 3);
    // The third is kept although the first has only 0.3 of its energy; at 0.2 one frame is enough
    // to change.
    EXPECT_EQ(ofThree.after(20, {3e18, 1e19, 1e19}), 2);
    EXPECT_EQ(ofThree.after(1, {2e18, 1e19, 1e19}), 0);

    Array ofTwo(aspSelectorCreateB, 10, 2);
    EXPECT_EQ(ofTwo.after(40, {0.95e18, 1e18}), 1);
    EXPECT_EQ(ofTwo.after(40, {0.8e18, 1e18}), 0);
    // The same ratio as before, but too faint for wind, so the preferred second microphone
    // returns.
    EXPECT_EQ(ofTwo.after(100, {0.8e15, 1e15}), 1);
}

}  // namespace
