/*
 * Analyses a block, lets one of two selector variants choose a channel, and then corrects the
 * choice if that channel is inactive. Without noise suppression the chosen spectrum is handed on
 * directly; with it, the suppressors are fed copies in which a change of channel is faded. The
 * confidence behind the choice goes into the wind report, where its slow average steers later
 * stages.
 */
#include "media/alignment/processor/selector_stage.h"

#include <utility>

namespace vexa::asp {
namespace {

/// While the selector finds its first choice, fades are short.
constexpr int kFirstDecisions = 100;
constexpr int kFirstFadeLength = 2;

aspSelector createSelector(const aspIAC3Param& param) {
    const SelectorSetup setup{.format = blockFormatOf(param),
                              .channels = param.inputChannels,
                              .deviceType = param.deviceType,
                              .lowHertz = param.selectorWeights.lowHertz,
                              .highHertz = param.selectorWeights.highHertz,
                              .confidenceMs = param.selectorTuning,
                              .span = std::max(param.selectorSpan, 1),
                              .mode = param.selectorOption,
                              .logSwitch = param.selectorFlag};
    return usesSelectorVariantA(param) ? aspSelectorCreateA(setup) : aspSelectorCreateB(setup);
}

}  // namespace

SelectorStage::SelectorStage(const aspIAC3Param& param)
    : bySpan_(usesSelectorVariantA(param)),
      defaultChannel_(std::max(param.defaultChannel, 0)),
      microphones_(param, param.inputChannels),
      selector_(createSelector(param)),
      fallback_(defaultChannel_) {
    const BlockFormat format = blockFormatOf(param);
    if (param.enableChannelActivity) activity_.emplace(param.inputChannels, format);
    if (param.enableNoiseSuppression) fed_.assign(param.outputChannels, Spectrum(format.bins()));

    // Fades are counted in blocks: at 16 kHz 50 ms are 800 samples, which make 5 blocks of 160.
    const auto blocksIn = [&](float milliseconds) {
        return toInteger(samplesIn(milliseconds, param) / format.block);
    };
    // Without `suppressorFromSelector` the split is at the end, so the high band is empty and all
    // bins follow the selection. Otherwise the bins from `highHertz` up follow `highBandChannel_`.
    const int split =
        param.suppressorFromSelector ? format.binOf(param.selectorWeights.highHertz) : format.bins();
    lowBand_ = {.bins = {0, split}, .length = blocksIn(param.selectorWeights.lowBandFadeMs)};
    highBand_ = {.bins = {split, format.bins()}, .length = blocksIn(param.selectorWeights.highBandFadeMs)};
}

std::span<const Spectrum> SelectorStage::process(Channels& block, WindReport& wind) {
    const std::span<Spectrum> spectra = microphones_.analyzeAll(block);
    const float confidence = bySpan_ ? selectBySpan(spectra) : selectByFrame(spectra);
    if (activity_) avoidInactiveChannels(*activity_);
    // The old blend is read before the report is replaced. It moves by 0.5 % of the remaining
    // distance in each block: from 0 at confidence 1 it goes to 0.005, then to 0.009975.
    wind = {.confidence = confidence,
            .blend = blended(wind.blend, confidence, 0.005f),
            .levelConfidence = selector_.smoothedLevelConfidence,
            .loud = selector_.loud,
            .isFillingUp = bySpan_ && selector_.decisions <= selector_.setup.span};
    if (fed_.empty()) return spectra.subspan(selector_.selection, 1);
    for (Spectrum& output : fed_)
        feed(output, spectra);
    return fed_;
}

void SelectorStage::reset() {
    microphones_.reset();
    aspSelectorReset(selector_);
    if (activity_) activity_->reset();
    lowBand_.position = highBand_.position = 0;
}

// Measuring comes before loading, because loading can put stored spectra, empty at first, in the
// place of the block's own. The result is the mean of two confidences: 0.8 and 0.4 give 0.6.
float SelectorStage::selectBySpan(std::span<Spectrum> spectra) {
    aspSelectorMeasureA(selector_, spectra);
    aspSelectorStoreA(selector_, spectra);
    aspSelectorLoadA(selector_, spectra);
    aspSelectorConfidenceA(selector_);
    if (activity_) aspSelectorLevelCheck(selector_, *activity_);
    aspSelectorDecideA(selector_, fallback_);
    return (selector_.confidence + selector_.levelConfidence) / 2;
}

float SelectorStage::selectByFrame(std::span<const Spectrum> spectra) {
    aspSelectorMeasureB(selector_, spectra);
    aspSelectorConfidenceB(selector_);
    aspSelectorDecideB(selector_, fallback_);
    // The activity is updated after the decision, so the selector still gets the fallback of the
    // block before, and `avoidInactiveChannels` then corrects its choice with the new findings.
    if (activity_) activity_->watchSpectra(spectra);
    return selector_.confidence;
}

// The fallback is settled first, since the selection may be replaced by it. If channel 0 is the
// default and goes dead, the fallback becomes the first active channel, say 1, and a selection of
// 0 becomes 1 as well. The default returns only when no channel is inactive.
void SelectorStage::avoidInactiveChannels(const ChannelActivity& activity) {
    if (!activity.anyInactive()) fallback_ = defaultChannel_;
    if (activity.isInactive(fallback_)) fallback_ = activity.firstActive();
    if (activity.isInactive(selector_.selection)) selector_.selection = fallback_;
    highBandChannel_ = fallback_;
}

void SelectorStage::feed(Spectrum& output, std::span<const Spectrum> spectra) {
    if (selector_.selection != selector_.previousSelection) {
        lowBand_.source = selector_.previousSelection;
        lowBand_.position = 0;
    }
    if (highBandChannel_ != fedHighBandChannel_) {
        highBand_.source = std::exchange(fedHighBandChannel_, highBandChannel_);
        highBand_.position = 0;
    }
    // The two bands meet at the split and share no bin, so together they write each bin of the
    // output once.
    advance(lowBand_, spectra, selector_.selection, output);
    advance(highBand_, spectra, highBandChannel_, output);
}

void SelectorStage::advance(Fade& fade, std::span<const Spectrum> spectra, int target,
                            Spectrum& output) const {
    // The position is raised before it is used: a length of 4 gives shares of 0.25, 0.5, 0.75 and
    // 1. A length of 0 skips the division and takes the target at once. If a short fade ended at
    // position 2 and fades then last 10 blocks, the count goes on with 3/10, but from the target
    // to itself.
    const int length = selector_.decisions < kFirstDecisions ? kFirstFadeLength : fade.length;
    const float share = fade.position < length ? static_cast<float>(++fade.position) / length : 1;
    for (int k = fade.bins.first; k < fade.bins.end; ++k)
        output[k] = blended(spectra[fade.source][k], spectra[target][k], share);
    // A short fade that has ended must not go on, from its old source, when the fades become longer.
    if (fade.position >= length) fade.source = target;
}

}  // namespace vexa::asp
