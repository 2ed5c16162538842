/*
 * Splits every channel at the crossover, finds the one with the least low-band energy, and adds
 * its low band to the high bands of the two designated channels. All low-pass filters run in each
 * block, even for channels that aren't chosen, so their state is up to date when the choice moves.
 * All filtering ends before the outputs overwrite the first two channels, which may themselves be
 * inputs.
 */
#include "media/alignment/microphones/dual_mic.h"

namespace vexa::asp {

aspDualMic aspDualMicCreate(int blockLength, int channels, int rate, float crossoverHertz) {
    const CrossoverSide lowPass(BiquadType::LowPass, rate, crossoverHertz);
    const CrossoverSide highPass(BiquadType::HighPass, rate, crossoverHertz);
    return {.lowPasses = std::vector(channels, lowPass),
            .highPasses = {highPass, highPass},
            .lowBands = Channels(channels, blockLength),
            .highBands = Channels(2, blockLength),
            .lowBandEnergies = std::vector<float>(channels)};
}

void aspDualMicProcess(aspDualMic& dualMic, ChannelPair designated, Channels& block) {
    for (int channel = 0; channel < block.count(); ++channel) {
        dualMic.lowPasses[channel].run(block[channel], dualMic.lowBands[channel]);
        dualMic.lowBandEnergies[channel] = energyOf(dualMic.lowBands[channel]);
    }
    for (const int side : {0, 1})
        dualMic.highPasses[side].run(block[designated[side]], dualMic.highBands[side]);

    // Both are low bands of the current block. The fade starts wholly on the last choice, where
    // the previous block was heading, so a change of microphone makes no step.
    const ConstSamples before = dualMic.lowBands[dualMic.previousChoice];
    dualMic.previousChoice = indexOfSmallest(dualMic.lowBandEnergies);
    const ConstSamples now = dualMic.lowBands[dualMic.previousChoice];
    for (const int side : {0, 1}) {
        const ConstSamples high = dualMic.highBands[side];
        const Samples output = block[side];
        for (std::size_t i = 0; i < output.size(); ++i)
            output[i] = blended(before[i], now[i], static_cast<float>(i) / output.size()) + high[i];
    }
}

void aspDualMicReset(aspDualMic& dualMic) {
    std::ranges::for_each(dualMic.lowPasses, &CrossoverSide::reset);
    std::ranges::for_each(dualMic.highPasses, &CrossoverSide::reset);
}

}  // namespace vexa::asp
