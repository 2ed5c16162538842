/*
 * Turns a frame's noise statistics into one gain for each bin and multiplies the spectrum by them.
 * Both public steps take the same path: raw gains with a floor first, then the smoothing that the
 * mode asks for, if it has one, then the spectrum. An estimating step must have filled
 * `ns.statistics` before. `bandStates` carries the band gains from frame to frame, for half
 * octaves in the normal mode and for third octaves in two others.
 */
#include "media/alignment/noise/suppressor.h"

namespace vexa::asp {
namespace {

/// Half octaves from 250 Hz on, as they lie at 48 kHz. The first bands are smoothed while there is no speech
/// below 2 kHz, and the others while there is none above.
constexpr std::array kHalfOctaveEdges = {0, 250, 350, 500, 700, 1000, 1400, 2000, 2800, 4000, 5600, 8000};
constexpr int kLowHalfOctaves = 7;

/// What the log-spectral amplitude has over Wiener's gain: the root of e to the exponential integral.
float amplitudeFactor(float weightedSnr) {
    static const auto kAtEachTenth = [] {
        std::array<float, 50> table{};
        for (std::size_t i = 0; i < table.size(); ++i)
            table[i] = static_cast<float>(std::exp(-0.5 * std::expint(-0.1 * static_cast<double>(i + 1))));
        return table;
    }();
    // Entry i belongs to (i + 1) / 10, so 0.1 is at index 0 and 5 at index 49. A ratio of 2.57
    // gives 24.7, cut to 24, the entry for 2.5. Raising the ratio to 0.1 keeps the index from
    // going negative, and above 5 the factor is so near 1 that the table can end.
    return weightedSnr <= 5 ? kAtEachTenth[static_cast<int>(10 * std::max(weightedSnr, 0.1f) - 1)] : 1;
}

enum class Rule { Amplitude, Wiener };

void findGains(aspNs& ns, Rule rule) {
    const NoiseStatistics& s = ns.statistics;
    SuppressionGain& gain = ns.gain;
    const bool onlyFloor =
        rule == Rule::Amplitude && ns.setup.mode != ProcessingMode::Normal && ns.frames <= kStartUpFrames;
    for (std::size_t k = 0; k < gain.gains.size(); ++k) {
        const float wiener = s.priorSnr[k] / (s.priorSnr[k] + 1);
        const float wanted = rule == Rule::Wiener ? wiener : wiener * amplitudeFactor(s.weightedSnr[k]);
        gain.smoothedPower[k] = blended(gain.smoothedPower[k], s.power[k], 0.2f);
        // The floor follows the noise's share in amplitude, up to four times its base. Noise at a
        // quarter of the smoothed power gives a share of 0.5, and so half the base.
        const float noiseShare = std::sqrt(s.noise[k] / (gain.smoothedPower[k] + kLeastNoise));
        const float floor = ns.tables.floorBase[k] * std::min(4.0f, noiseShare);
        gain.gains[k] = std::min(onlyFloor ? floor : std::max(wanted, floor), 1.0f);
        // This takes the gain before the floor, so that what the floor alone lets through doesn't
        // count as speech.
        gain.previousSpeech[k] = wanted * wanted * s.posteriorSnr[k];
    }
}

/// Gains that jump from bin to bin and from frame to frame sound like music. So all below a limit are
/// replaced by the band's slowly changing one.
void flatten(Samples gains, float state, float limit) {
    std::ranges::replace_if(
        gains, [&](float gain) { return gain < limit; }, state);
}

void smoothBand(Samples gains, float& state, float limit) {
    state = blended(state, meanOf(gains), 0.1f);
    flatten(gains, state, limit);
}

void smoothLowGains(Samples gains, float& state) {
    constexpr float kLimit = 0.8f;
    float sum = 0;
    int count = 0;
    for (const float gain : gains) {
        if (gain >= kLimit) continue;
        sum += gain;
        ++count;
    }
    // With no low gain there is no mean to take, and the state waits unchanged.
    if (count == 0) return;
    state = blended(state, sum / count, 0.2f);
    flatten(gains, state, kLimit);
}

void smoothHalfOctavesWithoutSpeech(aspNs& ns, int firstBand, int endBand) {
    // At another rate the same bins stand for other frequencies: at 32 kHz the edge of 2000 lies
    // at 1333 Hz.
    const BlockFormat asIfTableRate{.rate = kTableFormat.rate, .block = ns.setup.format.block};
    const auto bins = [&](int first, int end) {
        return asIfTableRate.binsOf(kHalfOctaveEdges[first], kHalfOctaveEdges[end]);
    };
    const Samples ratios = bins(firstBand, endBand).of(ns.statistics.priorSnr);
    // The cap keeps a few strong bins from passing for speech: one ratio of 1000 among nine zeros
    // makes a mean of 1, not 100.
    const auto limited = [](float ratio) { return std::min(ratio, 10.0f); };
    if (folded(ratios, limited, std::plus<float>()) / ratios.size() >= 5) return;
    for (int band = firstBand; band < endBand; ++band)
        smoothBand(bins(band, band + 1).of(ns.gain.gains), ns.gain.bandStates[band], 0.98f);
}

void smoothThirdOctaves(aspNs& ns) {
    for (std::size_t band = 0; band < ns.gain.bandStates.size(); ++band) {
        const Samples gains = Bins{kThirdOctaveEdges[band], kThirdOctaveEdges[band + 1]}.of(ns.gain.gains);
        if (ns.setup.mode == ProcessingMode::CappedNoise)
            smoothBand(gains, ns.gain.bandStates[band], 0.95f);
        else
            smoothLowGains(gains, ns.gain.bandStates[band]);
    }
}

void suppress(aspNs& ns, Rule rule) {
    findGains(ns, rule);
    if (ns.setup.mode == ProcessingMode::Normal) {
        smoothHalfOctavesWithoutSpeech(ns, 0, kLowHalfOctaves);
        smoothHalfOctavesWithoutSpeech(ns, kLowHalfOctaves, kHalfOctaveEdges.size() - 1);
    }
    if (rule == Rule::Amplitude && smoothsThirdOctaves(ns.setup.mode)) smoothThirdOctaves(ns);
    for (int k = 0; k < ns.setup.format.block; ++k)
        ns.spectrum[k] *= ns.gain.gains[k];
}

}  // namespace

bool smoothsThirdOctaves(ProcessingMode mode) {
    return mode == ProcessingMode::CappedNoise || mode == ProcessingMode::SmoothedBands;
}

void aspNsGainLsa(aspNs& ns) {
    suppress(ns, Rule::Amplitude);
}

void aspNsGainWiener(aspNs& ns) {
    suppress(ns, Rule::Wiener);
}

}  // namespace vexa::asp
