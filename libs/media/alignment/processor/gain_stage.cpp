/*
 * Levels the output channels, each as a whole or split into bands. For each block it first updates
 * the levels and limits of the controls, and splits the channels if there are bands. Then it goes
 * through the controls band by band and finds one gain for all channels in each sub-block. With
 * bands, the block is at last replaced by their sum; without them, the gain has already worked on
 * the block itself.
 */
#include "media/alignment/processor/gain_stage.h"

#include <limits>

namespace vexa::asp {
namespace {

// Counted from 0. With three bands or fewer, or with a single control for the whole, the limiter's
// gain changes nothing here.
constexpr int kFirstLimitedBand = 3;

AgcSetup setupOfWhole(const aspIAC3Param& p, int length) {
    return {.length = length,
            .targetPeak = p.agcTargetPeak,
            .maxGain = p.agcMaxGain,
            .kneeOffsetDb = p.agcKneeOffsetDb,
            .release = samplesIn(p.agcReleaseMs, p),
            .ceilingFall = samplesIn(p.agcCeilingFallMs, p),
            .ceilingRise = samplesIn(p.agcCeilingRiseMs, p)};
}

// The peak and gain from set A are only a start when the selector is on: `adjustBands` then sets
// both anew for each block.
AgcSetup setupOfBand(const aspIAC3Param& p, int length, int band) {
    return {.length = length,
            .targetPeak = p.bandTargetPeakA[band],
            .maxGain = p.bandMaxGainA[band],
            .kneeOffsetDb = p.bandKneeOffsetDb[band],
            .release = samplesIn(p.bandReleaseMs[band], p),
            .ceilingFall = samplesIn(p.bandCeilingFallMs[band], p),
            .ceilingRise = samplesIn(p.bandCeilingRiseMs[band], p),
            .maySegment = p.enableSelector && toInteger(p.bandSegmentMode[band]) == 1};
}

void addUp(const Channels& bands, Samples sum) {
    silence(sum);
    for (int band = 0; band < bands.count(); ++band)
        std::ranges::transform(sum, bands[band], sum.begin(), std::plus());
    // Bands that each stay within bounds can still add up to more, so the limit is applied to the
    // sum.
    clip(sum, kLoudestOutput);
}

}  // namespace

GainStage::GainStage(const aspIAC3Param& param)
    : param_(param),
      format_(blockFormatOf(param)),
      subBlockLength_(format_.block / std::max(toInteger(param.subBlocks), 1)) {
    // `subBlockLength_` is worked out from `format_`, so the two must keep their order in the
    // class. A count of 0 means one sub-block: a block of 512 then stays whole, while a count of 4
    // gives 128.
    Channel channel;
    if (param.enableBandAgc) {
        for (int band = 0; band < param.bandCount; ++band)
            channel.controls.push_back(aspAgcCreate(setupOfBand(param, subBlockLength_, band)));
        // N bands have N - 1 crossovers between them, so the rest of the array is not read.
        channel.splitter = aspBandSplitCreate(
            format_.rate, std::span(param.crossoverHz).first(param.bandCount - 1), format_.block);
        channel.bands = Channels(param.bandCount, format_.block);
    } else {
        channel.controls.push_back(aspAgcCreate(setupOfWhole(param, subBlockLength_)));
    }
    for (aspAgc& agc : channel.controls)
        aspAgcSetCeiling(agc, {.referenceDb = param.agcCeilingRefDb,
                               .slope = param.agcCeilingSlope,
                               .floor = param.agcCeilingFloor});
    // Each output channel gets a copy of the finished one, and so has its own filter and gain
    // memory.
    channels_.assign(param.outputChannels, channel);
}

void GainStage::process(Channels& block, const WindReport& wind, float limiterGain) {
    for (int i = 0; i < block.count(); ++i) {
        Channel& channel = channels_[i];
        // The level is that of the input, taken before any gain of this block, and is held at
        // `kSilenceDb` or above.
        channel.levelDb = std::max(kSilenceDb, blended(channel.levelDb, aspLevelDb(block[i]), 0.05f));
        if (channel.splitter) {
            adjustBands(channel, wind);
            aspBandSplitRun(*channel.splitter, block[i], channel.bands);
        } else if (param_.enableAgcCeiling) {
            aspAgcUpdateCeiling(channel.controls.front(), channel.levelDb, param_.agcMaxGain);
        }
    }
    // The channels have equally many controls, so the first can speak for all. There must be at
    // least one channel, which `isUsable` demands.
    for (int band = 0; band < std::ssize(channels_.front().controls); ++band)
        control(band, band >= kFirstLimitedBand ? limiterGain : 1, block);
    if (!param_.enableBandAgc) return;
    for (int i = 0; i < block.count(); ++i)
        addUp(channels_[i].bands, block[i]);
}

void GainStage::reset() {
    for (Channel& channel : channels_) {
        channel.levelDb = 0;
        std::ranges::for_each(channel.controls, aspAgcReset);
        if (channel.splitter) aspBandSplitReset(*channel.splitter);
    }
}

void GainStage::adjustBands(Channel& channel, const WindReport& wind) const {
    for (int band = 0; band < param_.bandCount; ++band) {
        aspAgc& agc = channel.controls[band];
        if (param_.enableSelector) {
            agc.maxGain = blended(param_.bandMaxGainB[band], param_.bandMaxGainA[band], wind.blend);
            agc.targetPeak = blended(param_.bandTargetPeakB[band], param_.bandTargetPeakA[band], wind.blend);
            agc.soundIsLoud = wind.loud && wind.confidence > 0.6f;
        }
        // The lowest band is left out, so its ceiling doesn't follow the level.
        if (param_.enableAgcCeiling && band > 0)
            aspAgcUpdateCeiling(agc, channel.levelDb, param_.bandMaxGainB[band]);
    }
}

void GainStage::control(int band, float extraGain, Channels& block) {
    // The sub-block length must divide the block, or the last span would reach past its end.
    for (int first = 0; first < format_.block; first += subBlockLength_) {
        const auto subBlock = [&](int i) {
            return (param_.enableBandAgc ? channels_[i].bands[band] : block[i])
                .subspan(first, subBlockLength_);
        };
        float gain = std::numeric_limits<float>::max();
        // Each channel is analysed before any is changed, because the common gain is known only
        // after the last. If two channels ask for 4 and 2, both get 2, which keeps their balance;
        // a limiter gain of 0.5 makes that 1.
        for (int i = 0; i < block.count(); ++i) {
            aspAgc& agc = channels_[i].controls[band];
            aspAgcAnalyze(agc, subBlock(i));
            gain = std::min(agc.gain, gain);
        }
        for (int i = 0; i < block.count(); ++i)
            aspAgcApply(channels_[i].controls[band], gain * extraGain, subBlock(i));
    }
}

}  // namespace vexa::asp
