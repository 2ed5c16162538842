/*
 * Takes the noise out of each output channel's spectrum by running the suppressor steps in a fixed
 * order. A channel is prepared, its noise estimated or taken from the first channel, and then its
 * gains and reshaping steps are applied. The results stay in the suppressors until the next block,
 * along with one limiter gain for all channels.
 */
#include "media/alignment/processor/noise_stage.h"

#include "media/alignment/noise/shaping.h"

namespace vexa::asp {

NoiseStage::NoiseStage(const aspIAC3Param& param)
    : param_(param),
      suppressors_(param.outputChannels,
                   aspNsCreate({.format = blockFormatOf(param),
                                .mode = param.processingMode,
                                .deviceType = param.deviceType,
                                .arrayVariant = param.enableCombiner,
                                .bandFactors = param.suppressorSetup,
                                .templateVariant = toInteger(param.suppressorOption)})) {}

void NoiseStage::process(std::span<const Spectrum> spectra, const WindReport& wind) {
    // Starts at 1 for each block, and each channel can only lower it, so the smallest gain
    // remains.
    limiterGain_ = 1;
    for (std::size_t channel = 0; channel < suppressors_.size(); ++channel) {
        aspNs& ns = suppressors_[channel];
        ns.spectrum = spectra[channel];
        prepare(ns, wind);
        // The first channel comes first in the loop, so its statistics are already those of this
        // block.
        if (param_.shareNoiseStatistics && channel > 0)
            ns.statistics = suppressors_.front().statistics;
        else
            estimate(ns);
        suppress(ns, wind);
    }
}

void NoiseStage::reset() {
    std::ranges::for_each(suppressors_, aspNsReset);
}

void NoiseStage::prepare(aspNs& ns, const WindReport& wind) const {
    // This must run before the tonal step, which reads the indicator that it leaves.
    if (param_.suppressorStepD) aspNsHarmonicity(ns);
    // These frames aren't counted, so the suppressor's start-up begins only after them.
    if (wind.isFillingUp) return;
    ++ns.frames;
    if (param_.suppressorStepC) aspNsTonalSuppress(ns, wind.levelConfidence, ns.shaping.harmonicIndicator);
}

void NoiseStage::estimate(aspNs& ns) const {
    param_.processingMode == ProcessingMode::Normal ? aspNsPriorSnr(ns) : aspNsNoiseTrack(ns);
    if (param_.processingMode == ProcessingMode::CappedNoise) aspNsNoiseCap(ns);
}

void NoiseStage::suppress(aspNs& ns, const WindReport& wind) {
    param_.suppressorAltGain ? aspNsGainWiener(ns) : aspNsGainLsa(ns);
    if (param_.suppressorBandShaping) aspNsHfTilt(ns);
    if (param_.deviceType == 2 && wind.levelConfidence > 0.9f)
        limiterGain_ = std::min(limiterGain_, aspNsHfLimit(ns));
    // The notches come last, on the spectrum that the gains have already changed, and only for
    // this device type.
    if (param_.deviceType != 8) return;
    if (param_.processingMode == ProcessingMode::Normal) aspNsToneNotch(ns, NotchWidth::Narrow);
    if (param_.processingMode == ProcessingMode::CappedNoise) aspNsToneNotch(ns, NotchWidth::Wide);
}

}  // namespace vexa::asp
