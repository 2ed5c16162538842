/*
 * Cuts sound into windowed stretches of two blocks, each overlapping the last by one block, and
 * joins such stretches again. The analyzer keeps the last two blocks of each channel, and the
 * synthesizer keeps the half that still waits for its partner. The window sets hold only tables
 * and scratch space between calls, so one set serves all channels in turn, but not two threads at
 * once.
 */
#include "media/alignment/signal/spectrum.h"

#include <numbers>

namespace vexa::asp {

aspWindowSet aspWindowSetCreate(int block) {
    const int length = 2 * block;
    const std::vector<float> zeros(length);
    aspWindowSet windows{.analysis = zeros, .synthesis = zeros, .plan = aspFftCreate(length), .work = zeros};
    for (int i = 0; i < length; ++i)
        windows.analysis[i] =
            static_cast<float>(0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / (length - 1)));
    // Where two stretches overlap, the products of both windows are own² and overlapping² over the
    // same sum, which makes 1. With a block of 4, the sample at 0 weighs 0 and its partner at 4
    // weighs 0.95 · 1.05, so the partner carries it alone.
    for (int i = 0; i < length; ++i) {
        const float own = windows.analysis[i];
        const float overlapping = windows.analysis[(i + block) % length];
        windows.synthesis[i] = own / (own * own + overlapping * overlapping);
    }
    return windows;
}

void aspAnalyze1(ConstSamples samples, Spectrum& spectrum, aspWindowSet& windows) {
    std::vector<float>& packed = windows.work;
    const int length = windows.plan.length;
    std::ranges::transform(samples, windows.analysis, packed.begin(), std::multiplies());
    aspRealFft(windows.plan, packed, packed);
    // For real samples the bins at 0 Hz and at half the rate have no imaginary part, and the
    // packing has no place for one.
    spectrum.front() = packed[0];
    spectrum.back() = packed[length / 2];
    for (int k = 1; k < length / 2; ++k)
        spectrum[k] = {packed[k], -packed[length - k]};
}

void aspSynthesize1(Samples samples, const Spectrum& spectrum, aspWindowSet& windows) {
    std::vector<float>& packed = windows.work;
    const int length = windows.plan.length;
    for (int k = 0; k <= length / 2; ++k)
        packed[k] = spectrum[k].real();
    for (int k = 1; k < length / 2; ++k)
        packed[length - k] = -spectrum[k].imag();
    aspRealIfft(windows.plan, packed, samples);
    // The division undoes the factor of N that the inverse transform leaves.
    for (int i = 0; i < length; ++i)
        samples[i] *= windows.synthesis[i] / static_cast<float>(length);
}

Analyzer::Analyzer(int channels, int block)
    : windows_(aspWindowSetCreate(block)),
      lastTwoBlocks_(channels, 2 * block),
      spectra_(channels, Spectrum(block + 1)) {}

Spectrum& Analyzer::analyze(int channel, ConstSamples block) {
    const Samples both = lastTwoBlocks_[channel];
    const Samples newer = both.last(block.size());
    // The newer half has to move to the front before the block overwrites it. After a reset the
    // first spectrum covers silence and one block.
    std::ranges::copy(newer, both.begin());
    std::ranges::copy(block, newer.begin());
    aspAnalyze1(both, spectra_[channel], windows_);
    return spectra_[channel];
}

Synthesizer::Synthesizer(int channels, int block, float clipLevel)
    : windows_(aspWindowSetCreate(block)),
      overlaps_(channels, block),
      twoBlocks_(windows_.work.size()),
      clipLevel_(clipLevel) {}

void Synthesizer::synthesize(int channel, const Spectrum& spectrum, Samples block) {
    const Samples overlap = overlaps_[channel];
    aspSynthesize1(twoBlocks_, spectrum, windows_);
    // The transform ends with the shorter range, so only the first half of `twoBlocks_` is added.
    // The second half is kept unclipped for the next call.
    std::ranges::transform(overlap, twoBlocks_, block.begin(), std::plus());
    clip(block, clipLevel_);
    std::ranges::copy(Samples(twoBlocks_).last(overlap.size()), overlap.begin());
}

float energyIn(const Spectrum& spectrum, Bins bins) {
    float sum = 0;
    for (int k = bins.first; k < bins.end; ++k)
        sum += std::norm(spectrum[k]);
    return sum;
}

float meanLevelDb(const Spectrum& spectrum, Bins bins) {
    float sum = 0;
    // Averaging levels weighs quiet bins more than averaging powers would: powers of 1 and 10000
    // give 20 dB here, not 37. The range must hold at least one bin, or the division has no
    // result.
    for (int k = bins.first; k < bins.end; ++k)
        sum += powerDb(std::norm(spectrum[k]));
    return sum / static_cast<float>(bins.count());
}

}  // namespace vexa::asp
