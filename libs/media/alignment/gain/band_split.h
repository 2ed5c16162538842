#pragma once

#include "media/alignment/signal/filters.h"

/// Splits a channel into frequency bands whose sum is as loud as the channel at every frequency.
namespace vexa::asp {

struct Crossover {
    CrossoverSide low;
    CrossoverSide high;
};

/// What takes one band off the bottom of the rest.
struct BandCut {
    Crossover crossover;
    /// The band goes through both sides of each higher crossover, to keep the phase of the bands that do.
    std::vector<Crossover> allPasses;
};

struct aspBandSplit {
    std::vector<BandCut> cuts;
    std::vector<float> work;
};

/// The frequencies rise, and there is one band more than there are of them.
[[nodiscard]] aspBandSplit aspBandSplitCreate(int rate, ConstSamples crossoverHertz, int blockLength);
void aspBandSplitRun(aspBandSplit& splitter, ConstSamples input, Channels& bands);
void aspBandSplitReset(aspBandSplit& splitter);

}  // namespace vexa::asp
