#pragma once

#include "media/alignment/signal/spectrum.h"

/// Makes one spectrum of a microphone array's, in place of the first.
namespace vexa::asp {

struct CombinerSetup {
    BlockFormat format;
    int channels = 0;
    int deviceType = 0;
    /// 0 looks forward, 1 backward. Where the device has no table for it, the first channel is taken alone.
    int weightSource = 0;
    float crossoverHertz = 0;
};

struct aspCombiner {
    /// For each channel.
    std::vector<Spectrum> weights;
    int crossoverBin = 0;
    Bins crossfade;
    std::vector<float> lowBandEnergies;
};

/// How many channels the steering table has; 0 when there is none.
[[nodiscard]] int steeredChannels(int deviceType, int weightSource);
/// A steering table needs its number of channels, and `kTableFormat`.
[[nodiscard]] aspCombiner aspCombinerCreate(const CombinerSetup& setup);
void aspBeamSum(const aspCombiner& combiner, std::span<Spectrum> spectra);
/// Below the crossover it takes the quietest channel, which has the least wind and rumble.
void aspBeamSelect(aspCombiner& combiner, std::span<Spectrum> spectra);

}  // namespace vexa::asp
