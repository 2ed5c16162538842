#pragma once

#include <complex>

#include "media/alignment/signal/fft.h"

/// From blocks of samples to short-time spectra and back. A spectrum covers two blocks, so what comes back is
/// one block late.
namespace vexa::asp {

/// The bins from 0 Hz to half the sample rate: one more than a block has samples.
using Spectrum = std::vector<std::complex<float>>;

/// The bins from `first` up to, but without, `end`.
struct Bins {
    int first = 0;
    int end = 0;

    [[nodiscard]] int count() const { return end - first; }
    [[nodiscard]] Samples of(Samples values) const { return values.subspan(first, count()); }
};

/// The rate and the block length, which together say where a frequency lies in a spectrum.
struct BlockFormat {
    int rate = 0;
    int block = 0;

    [[nodiscard]] int transformLength() const { return 2 * block; }
    [[nodiscard]] int bins() const { return block + 1; }
    /// A frequency beyond the last bin gives `bins()`.
    [[nodiscard]] int binOf(double hertz) const {
        return static_cast<int>(std::min<double>(hertz * transformLength() / rate, bins()));
    }
    [[nodiscard]] Bins binsOf(double lowHertz, double highHertz) const {
        return {binOf(lowHertz), binOf(highHertz)};
    }
    [[nodiscard]] double hertzOf(int bin) const {
        return static_cast<double>(bin) * rate / transformLength();
    }
    bool operator==(const BlockFormat&) const = default;
};

/// What the tables of the devices are made for.
inline constexpr BlockFormat kTableFormat{.rate = 48000, .block = 512};

/// The windows before and after the transform, whose product adds up to 1 where two blocks overlap.
struct aspWindowSet {
    std::vector<float> analysis;
    std::vector<float> synthesis;
    aspFftPlan plan;
    std::vector<float> work;
};

[[nodiscard]] aspWindowSet aspWindowSetCreate(int block);
/// The samples of these two are two blocks.
void aspAnalyze1(ConstSamples samples, Spectrum& spectrum, aspWindowSet& windows);
void aspSynthesize1(Samples samples, const Spectrum& spectrum, aspWindowSet& windows);

/// The spectra of some channels, block after block.
class Analyzer {
public:
    Analyzer(int channels, int block);

    /// Takes the channel's next block, and returns its spectrum.
    Spectrum& analyze(int channel, ConstSamples block);
    [[nodiscard]] std::span<Spectrum> spectra() { return spectra_; }
    void reset() { silence(lastTwoBlocks_.all()); }

private:
    aspWindowSet windows_;
    Channels lastTwoBlocks_;
    std::vector<Spectrum> spectra_;
};

/// Turns the spectra of some channels into blocks again, by overlapping and adding.
class Synthesizer {
public:
    Synthesizer(int channels, int block, float clipLevel);

    void synthesize(int channel, const Spectrum& spectrum, Samples block);
    void reset() { silence(overlaps_.all()); }

private:
    aspWindowSet windows_;
    Channels overlaps_;
    std::vector<float> twoBlocks_;
    float clipLevel_;
};

[[nodiscard]] float energyIn(const Spectrum& spectrum, Bins bins);
/// The mean of the bins' levels in dB.
[[nodiscard]] float meanLevelDb(const Spectrum& spectrum, Bins bins);

}  // namespace vexa::asp
