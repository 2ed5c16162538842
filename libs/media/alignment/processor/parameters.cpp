/*
 * Decides whether a set of parameters can be run, and derives from it the values that several
 * stages share. `isUsable` joins one check for each part of the processing, and a part that is
 * switched off mostly passes unchecked. The checks keep table lookups, spans and filter corners
 * within range. Sizes come from `blockFormatOf`, which the stages use as well, so the checks and
 * the stages agree on the block.
 */
#include "media/alignment/processor/parameters.h"

#include "media/alignment/microphones/combiner.h"
#include "media/alignment/microphones/mic_weights.h"
#include "media/alignment/microphones/selector.h"

namespace vexa::asp {
namespace {

constexpr int kShortestBlock = 128;
constexpr int kLongestBlock = 1024;

// A corner must lie above 0 and below half the rate: at 48 kHz, 23999 Hz passes and 24000 Hz
// doesn't.
bool isCorner(float hertz, const aspIAC3Param& param) {
    return hertz > 0 && 2 * hertz < static_cast<float>(param.sampleRate);
}

bool isChannel(int channel, const aspIAC3Param& param) {
    return channel >= 0 && channel < param.inputChannels;
}

bool sizesFit(const aspIAC3Param& p) {
    return std::min({p.outputChannels, p.outputSlots, p.frameLength, p.sampleRate}) >= 1 &&
           p.inputChannels >= p.outputChannels && blockFormatOf(p).block <= kLongestBlock &&
           (!picksThreeOfFourChannels(p) || p.inputChannels >= 3);
}

bool preFilterFits(const aspIAC3Param& p) {
    // The fixed filter doesn't depend on the cutoff, so any value is accepted with it.
    return !p.enablePreFilter || usesFixedPreFilter(p) || isCorner(p.preFilterCutoffHz, p);
}

bool selectorFits(const aspIAC3Param& p) {
    const BlockFormat format = blockFormatOf(p);
    const auto& weights = p.selectorWeights;
    const Bins measured =
        usesSelectorVariantA(p) ? ChannelActivity::kBinsOfSpan : ChannelActivity::kBinsOfBlock;
    return p.inputChannels >= fewestSelectorChannels(p.deviceType) && p.defaultChannel < p.inputChannels &&
           weights.lowHertz >= 0 && weights.highHertz >= 0 &&
           format.binOf(weights.highHertz) <= kLastWeightedBin && p.selectorTuning >= 0 &&
           p.selectorSpan < kMostDecisions && (!p.enableChannelActivity || measured.end <= format.bins());
}

bool dualMicFits(const aspIAC3Param& p) {
    return p.inputChannels >= 2 && (!p.enableNoiseSuppression || p.outputChannels <= 2) &&
           isChannel(p.dualMicChannelA, p) && isChannel(p.dualMicChannelB, p) &&
           (!p.dualMicUseCrossover || isCorner(p.dualMicOption, p)) &&
           (!p.enableChannelActivity || isCorner(ChannelActivity::kHighPassHertz, p));
}

bool combinerFits(const aspIAC3Param& p) {
    const int steered = steeredChannels(p.deviceType, p.combinerWeightSource);
    const bool tableFits = steered == p.inputChannels && blockFormatOf(p).block == kTableFormat.block;
    // Where no channels are steered, neither their number nor the block matters. Otherwise both
    // must match the table exactly. A crossover of 0 is accepted too, although it is no corner.
    return (steered == 0 || tableFits) && (p.combinerCrossoverHz == 0 || isCorner(p.combinerCrossoverHz, p));
}

bool microphonesFit(const aspIAC3Param& p) {
    const int weighted = p.enableMicWeights ? weightedChannels(p.deviceType, blockFormatOf(p)) : 0;
    // A weight count of 0 asks for nothing, but any other must cover all input channels.
    if (weighted > 0 && weighted < p.inputChannels) return false;
    // Only the first method that is switched on is checked: the selector, then the two
    // microphones, then the combiner.
    if (p.enableSelector) return selectorFits(p);
    if (p.enableDualMic) return dualMicFits(p);
    return !p.enableCombiner || combinerFits(p);
}

bool suppressorFits(const aspIAC3Param& p) {
    if (!p.enableNoiseSuppression) return true;
    // Only the amplitude rule smooths third octaves. Their last edge is bin 433, so a block of 512
    // at 48 kHz has room for them, and one of 256 at 32 kHz doesn't.
    const bool needsThirdOctaves = !p.suppressorAltGain && smoothsThirdOctaves(p.processingMode);
    return p.sampleRate >= kLowestSuppressorRate &&
           (!needsThirdOctaves || kThirdOctaveEdges.back() <= blockFormatOf(p).bins());
}

bool bankFits(const EqualiserBank& bank, const aspIAC3Param& p) {
    // The count is checked before the loop, which uses it to index arrays of fixed length.
    if (bank.count < 0 || bank.count > kMostEqualiserStages) return false;
    for (int i = 0; i < bank.count; ++i) {
        // This relies on the order of `BiquadType`: a filter type added outside this range would
        // go without a check of its corner.
        const bool isFilter = bank.types[i] >= BiquadType::Peaking && bank.types[i] <= BiquadType::HighPass;
        if (isFilter && !isCorner(bank.hertz[i], p)) return false;
        if (bank.types[i] == BiquadType::Peaking && bank.quality[i] <= 0) return false;
    }
    return true;
}

bool gainControlFits(const aspIAC3Param& p) {
    if (!p.enableAgc && !p.enableBandAgc) return true;
    // A block must fall into whole sub-blocks, and these into quarters.
    const float parts = p.subBlocks == 0 ? 1 : p.subBlocks;
    // Sub-blocks come as a float, so fractions are refused first. For a block of 512, a count of 4
    // leaves no rest from 16, while a count of 3 leaves 8 from 12.
    if (parts < 1 || parts != std::trunc(parts) || std::fmod(blockFormatOf(p).block, 4 * parts) != 0)
        return false;
    if (!p.enableBandAgc) return true;
    // The count is tested first, since the span below it needs a length from 0 up to the array's
    // own.
    return p.bandCount >= 1 && p.bandCount <= kMostBands &&
           std::ranges::all_of(std::span(p.crossoverHz).first(p.bandCount - 1),
                               [&](float hertz) { return isCorner(hertz, p); });
}

}  // namespace

EqualiserBank bankA(const aspIAC3Param& p) {
    // A bank that is switched off has a count of 0, so it passes `bankFits` and its chain is
    // empty.
    return {p.enableEqA ? p.eqACount : 0, p.eqATypes, p.eqAFreqHz, p.eqAGainDb, p.eqAQ};
}

EqualiserBank bankB(const aspIAC3Param& p) {
    return {p.enableEqB ? p.eqBCount : 0, p.eqBTypes, p.eqBFreqHz, p.eqBGainDb, p.eqBQ};
}

BlockFormat blockFormatOf(const aspIAC3Param& param) {
    const int rate = param.sampleRate;
    if (rate == 16000 && param.processingMode == ProcessingMode::FloatSamples)
        return {rate, 2 * kShortestBlock};
    // The block doubles with the rate, rounded to a power of two. For 48 kHz the quotient is 3,
    // its logarithm 1.58 is rounded to 2, and the block is 128 * 4 = 512. The division drops
    // fractions, so 44.1 kHz counts as 2 and gets 256. Rates below 16 kHz get 128.
    return {rate, kShortestBlock << std::lround(std::log2(std::max(rate / 16000, 1)))};
}

float samplesIn(float milliseconds, const aspIAC3Param& param) {
    // 10 ms at 48 kHz are 480 samples; a fraction is kept.
    return milliseconds * static_cast<float>(param.sampleRate) / 1000;
}

bool usesFixedPreFilter(const aspIAC3Param& param) {
    return param.sampleRate == 16000 && param.processingMode != ProcessingMode::FloatSamples;
}

bool usesSelectorVariantA(const aspIAC3Param& param) {
    return param.selectorVariant == 1;
}

bool picksThreeOfFourChannels(const aspIAC3Param& param) {
    return param.deviceType == 5 && param.processingMode != ProcessingMode::FloatSamples;
}

bool isUsable(const aspIAC3Param& p) {
    // The sizes must be checked first, as the later checks count on a positive rate and at least
    // one channel.
    return sizesFit(p) && preFilterFits(p) && microphonesFit(p) && suppressorFits(p) &&
           bankFits(bankA(p), p) && bankFits(bankB(p), p) && gainControlFits(p);
}

}  // namespace vexa::asp
