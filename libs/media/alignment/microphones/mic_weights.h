#pragma once

#include "media/alignment/signal/spectrum.h"

/// Evens out a microphone's response, with one gain a bin.
namespace vexa::asp {

struct aspMicWeights {
    std::vector<float> gains;
};

/// How many channels the device's table has; 0 when there is none for this device and format.
[[nodiscard]] int weightedChannels(int deviceType, BlockFormat format);
/// All gains are 1 for a channel without a table.
[[nodiscard]] aspMicWeights aspMicWeightsCreate(int deviceType, BlockFormat format, int channel);
void aspMicWeightsApply(const aspMicWeights& weights, Spectrum& spectrum);

}  // namespace vexa::asp
