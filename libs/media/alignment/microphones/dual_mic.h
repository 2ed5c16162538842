#pragma once

#include "media/alignment/signal/filters.h"

/// Two channels from an array's: each has the high band of its own microphone, and both have the low band of
/// whichever microphone is the quietest there.
namespace vexa::asp {

using ChannelPair = std::array<int, 2>;

struct aspDualMic {
    std::vector<CrossoverSide> lowPasses;
    std::array<CrossoverSide, 2> highPasses;
    Channels lowBands;
    Channels highBands;
    std::vector<float> lowBandEnergies;
    int previousChoice = 0;
};

[[nodiscard]] aspDualMic aspDualMicCreate(int blockLength, int channels, int rate, float crossoverHertz);
/// The two outputs take the place of the block's first two channels.
void aspDualMicProcess(aspDualMic& dualMic, ChannelPair designated, Channels& block);
void aspDualMicReset(aspDualMic& dualMic);

}  // namespace vexa::asp
