/*
 * Turns a block of microphone samples into output spectra in one of several ways, which `create`
 * picks once from the parameters. The crossover of two microphones works on samples, so it runs
 * before the analysis, while the combiner works on spectra and runs after it. All stages here
 * analyse through `MicrophoneSpectra`, which also applies the microphones' weights. What they
 * return are views into its memory, not copies.
 */
#include "media/alignment/processor/spatial_stage.h"

#include "media/alignment/microphones/combiner.h"
#include "media/alignment/microphones/dual_mic.h"
#include "media/alignment/processor/selector_stage.h"

namespace vexa::asp {
namespace {

/// Each output channel is the input channel of its number.
class DirectStage final : public SpatialStage {
public:
    explicit DirectStage(const aspIAC3Param& param) : microphones_(param, param.outputChannels) {}

    std::span<const Spectrum> process(Channels& block, WindReport&) override {
        return microphones_.analyzeAll(block);
    }
    void reset() override { microphones_.reset(); }

private:
    MicrophoneSpectra microphones_;
};

class CombinerStage final : public SpatialStage {
public:
    explicit CombinerStage(const aspIAC3Param& param)
        : microphones_(param, param.inputChannels),
          combiner_(aspCombinerCreate({.format = blockFormatOf(param),
                                       .channels = param.inputChannels,
                                       .deviceType = param.deviceType,
                                       .weightSource = param.combinerWeightSource,
                                       .crossoverHertz = param.combinerCrossoverHz})),
          selects_(param.combinerSelect),
          outputs_(param.enableNoiseSuppression ? param.outputChannels : 1) {}

    std::span<const Spectrum> process(Channels& block, WindReport&) override {
        const std::span<Spectrum> spectra = microphones_.analyzeAll(block);
        // Both ways leave their result in the spectra they are given, at the front. Only as many
        // as there are suppressors are handed on, or a single one without suppression.
        selects_ ? aspBeamSelect(combiner_, spectra) : aspBeamSum(combiner_, spectra);
        return spectra.first(outputs_);
    }
    void reset() override { microphones_.reset(); }

private:
    MicrophoneSpectra microphones_;
    aspCombiner combiner_;
    const bool selects_;
    const int outputs_;
};

class DualMicStage final : public SpatialStage {
public:
    explicit DualMicStage(const aspIAC3Param& param)
        : microphones_(param, 2),
          configured_{param.dualMicChannelA, param.dualMicChannelB},
          designated_(configured_),
          outputs_(std::min(param.outputChannels, 2)) {
        const BlockFormat format = blockFormatOf(param);
        if (param.dualMicUseCrossover)
            crossover_ =
                aspDualMicCreate(format.block, param.inputChannels, format.rate, param.dualMicOption);
        if (param.enableChannelActivity) activity_.emplace(param.inputChannels, format);
    }

    std::span<const Spectrum> process(Channels& block, WindReport&) override {
        // The activity is judged on the samples as they came, before the crossover changes the
        // block. It can also change the designated pair, which the next lines use.
        if (activity_) avoidInactiveChannels(*activity_, block);
        const bool crosses = crossover_ && !hadInactiveChannel_;
        if (crosses) aspDualMicProcess(*crossover_, designated_, block);
        // The crossover leaves its two results in channels 0 and 1, but the weights must still be
        // those of the real microphones. With the pair 2 and 1, side 0 reads channel 2, or channel
        // 0 after the crossover, and takes the weights of microphone 2 both times.
        for (const int side : {0, 1})
            microphones_.analyze(side, block[crosses ? side : designated_[side]], designated_[side]);
        return microphones_.spectra().first(outputs_);
    }

    void reset() override {
        microphones_.reset();
        if (crossover_) aspDualMicReset(*crossover_);
        if (activity_) activity_->reset();
    }

private:
    void avoidInactiveChannels(ChannelActivity& activity, const Channels& block) {
        activity.watchSamples(block);
        // When all channels are active again the configured pair returns, but
        // `hadInactiveChannel_` stays set, so the crossover remains off.
        if (!activity.anyInactive()) {
            designated_ = configured_;
            return;
        }
        hadInactiveChannel_ = true;
        // A side changes only if its own channel is inactive. The first looks from the front and
        // the second from the back: of four channels with the pair 0 and 3, losing both gives 1
        // and 2.
        if (activity.isInactive(designated_[0])) designated_[0] = activity.firstActive();
        if (activity.isInactive(designated_[1])) designated_[1] = activity.lastActive();
    }

    MicrophoneSpectra microphones_;
    const ChannelPair configured_;
    ChannelPair designated_;
    const int outputs_;
    std::optional<aspDualMic> crossover_;
    std::optional<ChannelActivity> activity_;
    /// A dead microphone is always the quietest, so the crossover would take its low band from it.
    bool hadInactiveChannel_ = false;
};

}  // namespace

// Plain analysis is needed only because the suppressors work on spectra. With null the processor
// makes no synthesizer and copies the samples instead.
std::unique_ptr<SpatialStage> SpatialStage::create(const aspIAC3Param& param) {
    if (param.enableSelector) return std::make_unique<SelectorStage>(param);
    if (param.enableDualMic) return std::make_unique<DualMicStage>(param);
    if (param.enableCombiner) return std::make_unique<CombinerStage>(param);
    return param.enableNoiseSuppression ? std::make_unique<DirectStage>(param) : nullptr;
}

MicrophoneSpectra::MicrophoneSpectra(const aspIAC3Param& param, int count)
    : analyzer_(count, blockFormatOf(param).block) {
    if (!param.enableMicWeights) return;
    // There are weights for every input channel, even if fewer spectra are made, because `analyze`
    // looks them up by microphone: the stage for two microphones may designate channel 3. No
    // weights at all means that none are applied.
    for (int channel = 0; channel < param.inputChannels; ++channel)
        weights_.push_back(aspMicWeightsCreate(param.deviceType, blockFormatOf(param), channel));
}

// `index` is the place of the spectrum in the analyzer, `microphone` the channel whose weights it
// gets. They differ when a stage designates its channels.
void MicrophoneSpectra::analyze(int index, ConstSamples block, int microphone) {
    Spectrum& spectrum = analyzer_.analyze(index, block);
    if (!weights_.empty()) aspMicWeightsApply(weights_[microphone], spectrum);
}

// The block needs at least as many channels as there are spectra.
std::span<Spectrum> MicrophoneSpectra::analyzeAll(const Channels& block) {
    for (int channel = 0; channel < std::ssize(spectra()); ++channel)
        analyze(channel, block[channel], channel);
    return spectra();
}

}  // namespace vexa::asp
