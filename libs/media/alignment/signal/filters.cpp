/*
 * Designs second-order sections from a frequency and runs them in place over blocks, where each
 * section carries its last two inputs and outputs from call to call. Pre-filters and crossover
 * sides chain two sections, the second working on what the first has just written. Blocks join
 * without a seam as long as they come in order and each channel has sections of its own.
 */
#include "media/alignment/signal/filters.h"

#include <numbers>

namespace vexa::asp {
namespace {

constexpr double kButterworthDamping = 1.414;

aspBiquad divided(const std::array<double, 3>& b, const std::array<double, 3>& a) {
    // Scales the section so that a0 is 1, which the recursion in aspBiquadRun takes for granted.
    const auto share = [&](double value) { return static_cast<float>(value / a[0]); };
    return {.b0 = share(b[0]), .b1 = share(b[1]), .b2 = share(b[2]), .a1 = share(a[1]), .a2 = share(a[2])};
}

/// What s² + damping·s + 1 becomes under the bilinear transform, where t is the tangent of the corner.
std::array<double, 3> resonance(double t, double damping) {
    // The result is multiplied by t²(1 + z⁻¹)², so a numerator set over it has to carry that
    // factor too: the low-pass's t², 2t², t² stands for a plain 1.
    return {1 + damping * t + t * t, 2 * t * t - 2, 1 - damping * t + t * t};
}

void amplify(Samples samples, float gain) {
    for (float& sample : samples)
        sample *= gain;
}

}  // namespace

aspBiquad aspBiquadDesign(BiquadType type, int rate, float hertz, float gainDb, float quality) {
    // The corner has to lie below half the rate, where the tangent grows without bound. At a
    // quarter of the rate, such as 12000 Hz of 48000, t is 1.
    const double t = std::tan(std::numbers::pi * hertz / rate);
    const double gain = std::pow(10.0, gainDb / 20.0);
    switch (type) {
        case BiquadType::Peaking:
            return divided(resonance(t, gain / quality), resonance(t, 1.0 / quality));
        case BiquadType::LowShelf:
            // The shelves are of the first order. At 0 Hz this one gives 2·gain·t / 2t, which is
            // the gain, and at half the rate 2 / 2, which is 1.
            return divided({gain * t + 1, gain * t - 1, 0}, {t + 1, t - 1, 0});
        case BiquadType::HighShelf:
            return divided({gain + t, t - gain, 0}, {t + 1, t - 1, 0});
        case BiquadType::LowPass:
            return divided({t * t, 2 * t * t, t * t}, resonance(t, kButterworthDamping));
        case BiquadType::HighPass:
            return divided({1, -2, 1}, resonance(t, kButterworthDamping));
    }
    return {};
}

void aspBiquadRun(aspBiquad& section, Samples samples) {
    aspBiquad s = section;  // A copy can stay in registers.
    for (float& sample : samples) {
        const float y = s.b0 * sample + s.b1 * s.x1 + s.b2 * s.x2 - s.a1 * s.y1 - s.a2 * s.y2;
        // The older value moves on before the newer one takes its place; `sample` still holds the
        // input here.
        s.x2 = s.x1;
        s.x1 = sample;
        s.y2 = s.y1;
        s.y1 = y;
        sample = y;
    }
    section = s;
}

void aspBiquadReset(aspBiquad& section) {
    section.x1 = section.x2 = section.y1 = section.y2 = 0;
}

aspPreFilter aspPreFilterDesign(int rate, float cornerHertz) {
    // The second section and both gains keep their defaults, so only the first section shapes the
    // sound.
    return {.first = aspBiquadDesign(BiquadType::HighPass, rate, cornerHertz)};
}

aspPreFilter aspPreFilterDefault16k() {
    return {.first = {.b0 = 1, .b1 = -2, .b2 = 1, .a1 = -1.9467f, .a2 = 0.9509f},
            .second = {.b0 = 1, .b1 = -2, .b2 = 1, .a1 = -1.8814f, .a2 = 0.8855f},
            .gainBetween = 0.9744f,
            .outputGain = 0.9417f};
}

void aspPreFilterRun(std::span<aspPreFilter> filters, Channels& channels) {
    int channel = 0;
    for (aspPreFilter& filter : filters) {
        const Samples samples = channels[channel++];
        aspBiquadRun(filter.first, samples);
        amplify(samples, filter.gainBetween);
        aspBiquadRun(filter.second, samples);
        amplify(samples, filter.outputGain);
    }
}

void aspPreFilterReset(aspPreFilter& filter) {
    aspBiquadReset(filter.first);
    aspBiquadReset(filter.second);
}

// At the corner each section lets 0.707 through, so a side gives 0.5, and the two sides, in phase
// there, add up to 1. `second_` copies `first_`, which therefore has to be declared before it.
CrossoverSide::CrossoverSide(BiquadType side, int rate, float hertz)
    : first_(aspBiquadDesign(side, rate, hertz)), second_(first_) {}

void CrossoverSide::run(ConstSamples input, Samples output) {
    if (input.data() != output.data()) std::ranges::copy(input, output.begin());
    aspBiquadRun(first_, output);
    aspBiquadRun(second_, output);
}

void CrossoverSide::reset() {
    aspBiquadReset(first_);
    aspBiquadReset(second_);
}

}  // namespace vexa::asp
