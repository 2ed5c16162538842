/*
 * Runs the output channels through chains of biquads, in place. Each channel has chains of its
 * own, as a filter's memory must not pass between channels. Where there is a bank B, both banks
 * filter the same input and their outputs are blended.
 */
#include "media/alignment/processor/equaliser_stage.h"

namespace vexa::asp {
namespace {

std::vector<aspBiquad> design(const EqualiserBank& bank, int rate) {
    std::vector<aspBiquad> chain(bank.count);
    for (int i = 0; i < bank.count; ++i)
        chain[i] = aspBiquadDesign(bank.types[i], rate, bank.hertz[i], bank.gainDb[i], bank.quality[i]);
    return chain;
}

void run(std::span<aspBiquad> chain, Samples samples) {
    for (aspBiquad& section : chain)
        aspBiquadRun(section, samples);
}

}  // namespace

EqualiserStage::EqualiserStage(const aspIAC3Param& param)
    : bankA_(param.outputChannels, design(bankA(param), param.sampleRate)),
      copy_(blockFormatOf(param).block) {
    // Otherwise `bankB_` stays empty, which is how `process` knows that bank A works alone.
    if (param.enableSelector && param.enableEqB)
        bankB_.assign(param.outputChannels, design(bankB(param), param.sampleRate));
}

void EqualiserStage::process(Channels& block, float blend) {
    for (int channel = 0; channel < block.count(); ++channel) {
        const Samples samples = block[channel];
        // The copy must be taken first, since bank A overwrites the samples that bank B needs.
        std::ranges::copy(samples, copy_.begin());
        run(bankA_[channel], samples);
        if (bankB_.empty()) continue;
        // Bank B runs whatever the blend is, so its memory keeps up with the signal.
        run(bankB_[channel], copy_);
        std::ranges::transform(copy_, samples, samples.begin(),
                               [&](float b, float a) { return blended(b, a, blend); });
    }
}

void EqualiserStage::reset() {
    for (Chain& chain : bankA_)
        std::ranges::for_each(chain, aspBiquadReset);
}

}  // namespace vexa::asp
