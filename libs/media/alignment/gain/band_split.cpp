/*
 * Peels bands off a channel from the lowest up, with the last band's buffer holding whatever is
 * left. Each band taken off then passes through the crossovers above it, whose two sides are added
 * again. The filters keep their state between blocks, so blocks must come in order, and `bands`
 * needs one channel more than there are cuts.
 */
#include "media/alignment/gain/band_split.h"

namespace vexa::asp {
namespace {

Crossover crossoverAt(int rate, float hertz) {
    return {.low = {BiquadType::LowPass, rate, hertz}, .high = {BiquadType::HighPass, rate, hertz}};
}

/// Leaves the high side in place of the samples.
void split(Crossover& crossover, Samples samples, Samples low) {
    // The low side must run first, since the high side overwrites the input of both.
    crossover.low.run(samples, low);
    crossover.high.run(samples, samples);
}

void reset(Crossover& crossover) {
    crossover.low.reset();
    crossover.high.reset();
}

}  // namespace

aspBandSplit aspBandSplitCreate(int rate, ConstSamples crossoverHertz, int blockLength) {
    aspBandSplit splitter{.work = std::vector<float>(blockLength)};
    for (const float hertz : crossoverHertz) {
        // Frequencies of 200, 1000 and 4000 give the first cut all-passes at 1000 and 4000, the
        // second one at 4000, and the third none.
        for (BandCut& lower : splitter.cuts)
            lower.allPasses.push_back(crossoverAt(rate, hertz));
        splitter.cuts.push_back({.crossover = crossoverAt(rate, hertz)});
    }
    return splitter;
}

void aspBandSplitRun(aspBandSplit& splitter, ConstSamples input, Channels& bands) {
    const Samples rest = bands[bands.count() - 1];
    std::ranges::copy(input, rest.begin());
    int index = 0;
    for (BandCut& cut : splitter.cuts) {
        const Samples band = bands[index++];
        split(cut.crossover, rest, band);
        for (Crossover& allPass : cut.allPasses) {
            split(allPass, band, splitter.work);
            std::ranges::transform(band, splitter.work, band.begin(), std::plus());
        }
    }
}

void aspBandSplitReset(aspBandSplit& splitter) {
    for (BandCut& cut : splitter.cuts) {
        reset(cut.crossover);
        std::ranges::for_each(cut.allPasses, reset);
    }
}

}  // namespace vexa::asp
