/*
 * Plays every sub-block one step late, so that its gain can already take the next one's peak into
 * account. For each sub-block aspAgcAnalyze runs first and aspAgcApply once after it: the first
 * fills the newer half of lookAhead, the second outputs the older half and moves the newer one
 * down. Gains come from curveGain, are smoothed, and are capped by ceilingTracker. The tail
 * carries samples with their gain already applied, so whole and segmented sub-blocks can follow
 * each other.
 */
#include "media/alignment/gain/agc.h"

#include <cassert>

namespace vexa::asp {
namespace {

constexpr float kFirstSound = 100;
constexpr int kPeakHold = 2;
constexpr float kPeakDecay = 0.63212056f;

/// The factor that leaves a tenth after this many samples.
float keptPerStep(double samples, int stepLength) {
    // With 4800 samples and steps of 480 this is 0.1^0.1, about 0.79. The small addend makes a
    // time of 0 give a factor of 0 rather than a division by zero.
    return static_cast<float>(std::pow(0.1, stepLength / (samples + 1e-8)));
}

double dbOfFullScale(double peak) {
    return 20 * std::log10(peak / 2147480000.0);
}

float momentaryGain(const aspAgc& agc, float peak) {
    return agc.targetPeak / (peak + 1);
}

/// A soft knee: the output nears the target as the peak nears full scale.
float curveGain(const aspAgc& agc, float peak) {
    const double targetDb = dbOfFullScale(agc.targetPeak);
    const double kneeDb = targetDb - 20 * std::log10(static_cast<double>(agc.maxGain)) - agc.kneeOffsetDb;
    const double peakDb = dbOfFullScale(peak);
    // The knee is a fraction of full scale and the peak is not, so only silence lies below it.
    if (std::pow(10.0, kneeDb / 20) > peak || peakDb > 0) return momentaryGain(agc, peak);
    // At the knee the exponent is 0 and the gain is exactly maxGain. With a target of -6 dB, a
    // maximum gain of 20 dB and an offset of 3 dB the knee lies at -29 dB: a peak there comes out
    // at -9 dB, and one of -10 dB at about -6.45 dB. Quieter peaks ask for more than maxGain,
    // which the callers cap with ceilingTracker.
    const double outputDb = targetDb - agc.kneeOffsetDb * std::exp(1 - kneeDb / (peakDb + 1e-8));
    return static_cast<float>(std::pow(10.0, (outputDb - peakDb) / 20));
}

// A higher peak counts at once, while a lower one waits for kPeakHold calls. After a rise to 1000,
// four silent calls give 1000, 1000, 368 and 135. Only another rise restarts the wait.
float holdPeak(aspAgc& agc, float peak) {
    float held = agc.heldPeak.value_or(peak);
    if (peak > held) {
        held = peak;
        agc.heldFor = 0;
    } else if (agc.heldFor < kPeakHold) {
        ++agc.heldFor;
    } else {
        held += (peak - held) * kPeakDecay;
    }
    agc.heldPeak = held;
    return held;
}

void trackCeiling(aspAgc& agc, float peak) {
    const float momentary = momentaryGain(agc, peak);
    // The factor depends on whether the peak leaves room for maxGain, not on which way the tracker
    // moves.
    agc.ceilingTracker = momentary > agc.maxGain ? blended(agc.maxGain, agc.ceilingTracker, agc.riseFactor)
                                                 : blended(momentary, agc.ceilingTracker, agc.fallFactor);
}

/// The gain falls at once, and rises no faster than the release allows.
void analyzeWhole(aspAgc& agc, float heldPeak) {
    const float wanted = curveGain(agc, heldPeak);
    agc.smoothedGain = std::min(blended(wanted, agc.smoothedGain, agc.releaseFactor), wanted);
    // This cap comes from earlier peaks: trackCeiling runs afterwards, so the current peak moves
    // only the next call's ceiling. In analyzeSegments the ceiling moves first.
    agc.gain = std::min(agc.smoothedGain, agc.ceilingTracker);
    trackCeiling(agc, heldPeak);
}

void analyzeSegments(aspAgc& agc) {
    const std::size_t quarter = agc.tail.size() / 4;
    for (int segment = 0; segment < kAgcSegments; ++segment) {
        // Segments are half a sub-block long and start a quarter apart, so the seventh covers the
        // last two of the eight quarters in lookAhead.
        const float peak = peakOf(Samples(agc.lookAhead).subspan(segment * quarter, 2 * quarter));
        const float wanted = curveGain(agc, peak);
        agc.smoothedGain = blended(wanted, agc.smoothedGain, agc.slowFactor);
        trackCeiling(agc, peak);
        // The wanted gain is part of the minimum because smoothedGain falls slowly here too.
        agc.segmentGains[segment] = std::min({agc.ceilingTracker, agc.smoothedGain, wanted});
    }
}

/// Each quarter fades from the gain of the segment that ends in it to that of the one that begins there.
void applySegmentGains(aspAgc& agc) {
    const std::size_t quarter = agc.tail.size() / 4;
    for (int part = 0; part <= kAgcSegments; ++part) {
        const float from = agc.segmentGains[std::max(part - 1, 0)];
        const float to = agc.segmentGains[std::min(part, kAgcSegments - 1)];
        for (std::size_t i = 0; i < quarter; ++i) {
            const std::size_t place = part * quarter + i;
            // The result goes to a buffer of its own, because the newer half of lookAhead is
            // needed without gain in the next call. Stepping by 4 runs through the whole ramp in a
            // quarter.
            agc.segmentWork[place] = agc.lookAhead[place] * blended(from, to, agc.ramp[4 * i]);
        }
    }
}

// The older half fades in under this gain, on top of the tail that faded it out under the last
// one. Between gains of 2 and 4, the middle sample gets 2 * 0.5 + 4 * 0.5 = 3.
void crossfade(aspAgc& agc, const float* twoSubBlocks, float gain, float* output) {
    const std::size_t length = agc.tail.size();
    const float* const ramp = agc.ramp.data();
    float* const tail = agc.tail.data();
    for (std::size_t i = 0; i < length; ++i)
        output[i] = gain * twoSubBlocks[i] * ramp[i] + tail[i];
    for (std::size_t i = 0; i < length; ++i)
        tail[i] = gain * twoSubBlocks[length + i] * (1 - ramp[i]);
}

}  // namespace

aspAgc aspAgcCreate(const AgcSetup& setup) {
    const std::size_t length = setup.length;
    // Four times the release over a whole sub-block is the same factor as the plain release over a
    // quarter, which is the distance between segments.
    aspAgc agc{.targetPeak = setup.targetPeak,
               .maxGain = setup.maxGain,
               .kneeOffsetDb = setup.kneeOffsetDb,
               .maySegment = setup.maySegment,
               .releaseFactor = keptPerStep(setup.release, setup.length),
               .slowFactor = keptPerStep(4.0 * setup.release, setup.length),
               .fallFactor = keptPerStep(setup.ceilingFall, setup.length),
               .riseFactor = keptPerStep(setup.ceilingRise, setup.length),
               .lookAhead = std::vector<float>(2 * length),
               .tail = std::vector<float>(length),
               .ramp = std::vector<float>(length),
               .ceilingTracker = setup.maxGain,
               .segmentWork = std::vector<float>(2 * length)};
    for (std::size_t i = 0; i < length; ++i)
        agc.ramp[i] = static_cast<float>(i) / static_cast<float>(length);
    return agc;
}

void aspAgcSetCeiling(aspAgc& agc, const AgcCeiling& ceiling) {
    agc.ceiling = ceiling;
}

void aspAgcUpdateCeiling(aspAgc& agc, float levelDb, float nominalGain) {
    // Needs a slope other than 0, so aspAgcSetCeiling comes first. With a reference of 50 dB and a
    // slope of 2, a level of 70 dB gives 10^-0.5, which turns a nominal gain of 10 into 3.16.
    // Levels below the reference keep the nominal gain.
    const double share = std::pow(10.0, (agc.ceiling.referenceDb - levelDb) / (20.0 * agc.ceiling.slope));
    agc.maxGain = std::min(
        nominalGain, std::max(static_cast<float>(nominalGain * std::min(1.0, share)), agc.ceiling.floor));
}

void aspAgcAnalyze(aspAgc& agc, ConstSamples subBlock) {
    assert(subBlock.size() == agc.tail.size());
    std::ranges::copy(subBlock, agc.lookAhead.begin() + std::ssize(subBlock));
    const float peak = peakOf(agc.lookAhead);
    // Stored, because the owner may change soundIsLoud before aspAgcApply, which must use the
    // gains that were computed here.
    agc.isSegmented = agc.maySegment && agc.soundIsLoud;
    const float heldPeak = agc.isSegmented ? peak : holdPeak(agc, peak);
    agc.awaitsFirstSound = agc.awaitsFirstSound && peak < kFirstSound;
    if (agc.awaitsFirstSound)
        agc.gain = agc.maxGain;
    else if (agc.isSegmented)
        analyzeSegments(agc);
    else
        analyzeWhole(agc, heldPeak);
}

void aspAgcApply(aspAgc& agc, float gain, Samples output) {
    assert(output.size() == agc.tail.size());
    if (agc.isSegmented) {
        applySegmentGains(agc);
        crossfade(agc, agc.segmentWork.data(), 1, output.data());
    } else {
        crossfade(agc, agc.lookAhead.data(), gain, output.data());
    }
    std::ranges::copy(Samples(agc.lookAhead).last(output.size()), agc.lookAhead.begin());
}

void aspAgcReset(aspAgc& agc) {
    agc.ceilingTracker = agc.maxGain;
    agc.smoothedGain = 1;
    agc.soundIsLoud = false;
    agc.awaitsFirstSound = true;
    agc.heldPeak.reset();
    agc.heldFor = 0;
}

float aspLevelDb(ConstSamples samples) {
    return 10 * std::log10(energyOf(samples) / static_cast<float>(samples.size()));
}

}  // namespace vexa::asp
