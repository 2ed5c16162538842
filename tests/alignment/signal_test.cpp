/*
 * Checks the signal building blocks against results that can be worked out independently: the
 * sample queue, the Fourier transform, the single filters and the band splitter. Filters and
 * splitter share gainDb(), which sends a tone through a callable and measures what is left of it.
 * The callables build their filter anew for each tone, so no state carries over.
 */
#include <gmock/gmock.h>

#include "media/alignment/gain/band_split.h"
#include "media/alignment/signal/fifo.h"
#include "media/alignment/signal/spectrum.h"
#include "signals.h"

namespace {

using namespace vexa::asp;
using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

TEST(Fifo, RefusesWhatDoesNotFitAndChangesNothing) {
    aspFifoSet set = aspFifoCreate(2, 5000, 512, FifoKind::Input);
    ASSERT_EQ(aspFifoPush(Signal{1, 2, 3, 11, 12, 13}, set), 0);
    // Each channel already holds 3 samples. 9998 more would make 10001, one above the 10000 that
    // fit, while the 9997 pushed later fill the queue exactly.
    EXPECT_EQ(aspFifoPush(Signal(2 * 9998), set), kFifoRefused);
    Signal taken(8);
    // Asks for 4 samples per channel when 3 are there; a partial result would lose them for the
    // pop below.
    EXPECT_EQ(aspFifoPop(taken, set), kFifoRefused);
    EXPECT_EQ(aspFifoPush(Signal(2 * 9997, 7), set), 0);
    EXPECT_EQ(aspFifoPop(taken, set), 0);
    EXPECT_THAT(taken, ElementsAre(1, 2, 3, 7, 11, 12, 13, 7));
}

TEST(Fft, IsTheFourierTransformAndItsInverse) {
    for (const int length : {8, 64, 128, 2048}) {
        const Signal samples = noise(1, length);
        Signal expected(length);
        for (int k = 0; k <= length / 2; ++k) {
            std::complex<double> bin;
            for (int n = 0; n < length; ++n)
                bin +=
                    std::polar(1.0, -2 * std::numbers::pi * k * n / length) * static_cast<double>(samples[n]);
            expected[k] = static_cast<float>(bin.real());
            // Real parts go up from the front and negated imaginary parts come down from the back.
            // The first and the middle bin have no imaginary part, so everything fits into length
            // values.
            if (k > 0 && k < length / 2) expected[length - k] = static_cast<float>(-bin.imag());
        }
        aspFftPlan plan = aspFftCreate(length);
        Signal values = samples;
        aspRealFft(plan, values, values);
        EXPECT_THAT(values, Pointwise(FloatNear(1e-4f), expected));
        aspRealIfft(plan, values, values);
        // The inverse does not scale, so the round trip returns the samples times length.
        EXPECT_THAT(values, Pointwise(FloatNear(1e-6f * length), plus(Signal(length), samples, length)));
    }
}

float gainDb(const std::function<void(Signal&)>& filter, double hertz, int rate = kRate) {
    // One second of amplitude 1, so the amplitude left over is the gain itself. The measured
    // quarter second holds whole turns of the frequencies used, 5 of them at 20 Hz.
    Signal samples = tone(hertz, 1, rate, rate);
    filter(samples);
    return static_cast<float>(20 * std::log10(amplitudeAt(hertz, samples, rate)));
}

TEST(Filters, HaveTheirGainAtTheirFrequencies) {
    // The last type value is none of the five named ones and must leave the signal as it is.
    const struct {
        BiquadType type;
        float at20, at1000, at23000;
    } cases[] = {{BiquadType::Peaking, 0, 6, 0},       {BiquadType::LowShelf, 6, 3.96f, 0},
                 {BiquadType::HighShelf, 0, 3.96f, 6}, {BiquadType::LowPass, 0, -3, -94.7f},
                 {BiquadType::HighPass, -68, -3, 0},   {static_cast<BiquadType>(9), 0, 0, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.type));
        const auto filter = [&](Signal& samples) {
            aspBiquad section = aspBiquadDesign(c.type, kRate, 1000, 6, 2);
            aspBiquadRun(section, samples);
        };
        EXPECT_NEAR(gainDb(filter, 20), c.at20, 0.1);
        EXPECT_NEAR(gainDb(filter, 1000), c.at1000, 0.1);
        EXPECT_NEAR(gainDb(filter, 23000), c.at23000, 0.1);
    }
}

TEST(BandSplit, PutsAToneIntoItsBandAndSumsToTheSameLevel) {
    const Signal crossovers{200, 800, 3200, 12800};
    const int centres[] = {100, 400, 1600, 6400, 20000};
    for (int count = 1; count <= 5; ++count) {
        // Builds a filter that splits the samples and puts back only the bands that take accepts,
        // which lets gainDb() measure one band or their sum.
        const auto splitting = [&](auto take) {
            return [&, take](Signal& samples) {
                aspBandSplit splitter =
                    aspBandSplitCreate(kRate, std::span(crossovers).first(count - 1), kRate);
                Channels bands(count, kRate);
                aspBandSplitRun(splitter, samples, bands);
                silence(samples);
                for (int band = 0; band < count; ++band)
                    if (take(band)) samples = plus(samples, {bands[band].begin(), bands[band].end()});
            };
        };
        // With fewer bands the last one reaches to the top: for two bands it starts at 200 Hz, and
        // 400 Hz still lies inside.
        for (int own = 0; own < count; ++own)
            EXPECT_GT(gainDb(splitting([own](int band) { return band == own; }), centres[own]), -1.2)
                << count;
        // Includes the crossovers themselves, where neighbouring bands overlap and a poor sum
        // would show as a dip or a bump.
        for (const int hertz : {200, 500, 800, 3200, 12800})
            EXPECT_NEAR(gainDb(splitting([](int) { return true; }), hertz), 0, 0.02) << count;
    }
}

}  // namespace
