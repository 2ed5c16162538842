/*
 * Reshapes the spectrum in place, bin by bin, against tones and excess treble, and measures how
 * harmonic the frame is without changing it. The steps keep smoothed levels in the shared shaping
 * state, so each should run at most once a frame. Tonal suppression and the notch both fill
 * levelDb afresh, the first from the current spectrum and the second from the stored power, so
 * neither relies on what the other left there.
 */
#include "media/alignment/noise/shaping.h"

#include "media/alignment/signal/filters.h"

namespace vexa::asp {
namespace {

constexpr int kLearningFrames = 1000;
constexpr int kNeighbours = 8;

/// The mean level of the bins on both sides of a gap.
float neighbourLevel(ConstSamples levelsDb, int bin, int gap) {
    // For bin 200 and a gap of 20 these are bins 172 to 179 and 220 to 227. Only the upper side is
    // cut at the end of the spectrum, so the bin must be at least gap + 8; the lower side then
    // always fills the count.
    const int bins = static_cast<int>(levelsDb.size());
    float sum = 0;
    int count = 0;
    for (const int first : {bin - gap - kNeighbours, bin + gap}) {
        for (int k = first; k < std::min(first + kNeighbours, bins); ++k, ++count)
            sum += levelsDb[k];
    }
    return sum / count;
}

void markTonalBins(Shaping& shaping, Bins range) {
    const int bins = static_cast<int>(shaping.levelDb.size());
    for (int k = range.first; k < range.end; ++k) {
        const float level = shaping.levelDb[k];
        const int gap = k / 10;
        if (level > shaping.backgroundDb[k] + 6 && level > neighbourLevel(shaping.levelDb, k, gap) + 12) {
            // The mark spans about a tenth of the frequency to each side: bin 200 marks 179 to
            // 221. It may pass the end of the range, where the weights of the last bins still read
            // it.
            const Bins peak{std::max(range.first, k - gap - 1), std::min(k + gap + 2, bins)};
            std::ranges::fill(peak.of(shaping.isTonal), 1.0f);
        }
    }
}

void updateTonalWeights(Shaping& shaping, Bins range) {
    constexpr int kReach = 5;
    const int bins = static_cast<int>(shaping.levelDb.size());
    for (int k = range.first; k < range.end; ++k) {
        const Samples around = Bins{k - kReach, std::min(k + kReach + 1, bins)}.of(shaping.isTonal);
        const float tonalShare = std::reduce(around.begin(), around.end()) / (2 * kReach + 1);
        // A tonal bin gets full weight at once, while the others move by a fifth towards the share
        // of tonal bins around them. Without any nearby, a weight of 1 fades over 0.8 and 0.64, so
        // the suppression ends softly.
        shaping.tonalWeights[k] =
            shaping.isTonal[k] > 0 ? 1 : blended(shaping.tonalWeights[k], tonalShare, 0.2f);
    }
}

}  // namespace

void aspNsHarmonicity(aspNs& ns) {
    constexpr Bins kPitchPeriods{20, 60};
    Shaping& shaping = ns.shaping;
    // The transform works in place, so the buffer still holds the last cepstrum, and the part
    // beyond the levels has to be 0.
    silence(shaping.cepstrum);
    const Samples levels = Samples(shaping.cepstrum).first(shaping.cepstrum.size() / 2 + 1);
    for (std::size_t k = 0; k < levels.size(); ++k)
        levels[k] = powerDb(std::norm(ns.spectrum[k]));
    // A high-pass along the bins keeps the ripple of the overtones, and drops the spectrum's slope.
    aspBiquad ripple{.b0 = 0.8006f, .b1 = -1.6012f, .b2 = 0.8006f, .a1 = -1.561f, .a2 = 0.6414f};
    aspBiquadRun(ripple, levels);
    aspRealIfft(shaping.cepstrumPlan, shaping.cepstrum, shaping.cepstrum);

    const float peak = std::max(0.0f, std::ranges::max(kPitchPeriods.of(shaping.cepstrum)));
    shaping.harmonicityLevel = blended(shaping.harmonicityLevel, peak, 0.1f);
    // Goes to 1 at once and then halves in each frame below the limit: 0.5, 0.25 and so on.
    shaping.harmonicIndicator = shaping.harmonicityLevel > 300 ? 1 : shaping.harmonicIndicator / 2;
}

void aspNsTonalSuppress(aspNs& ns, float strength, float harmonicIndicator) {
    Shaping& shaping = ns.shaping;
    const Bins range = ns.setup.format.binsOf(3000, 16000);
    std::ranges::transform(ns.spectrum, shaping.levelDb.begin(),
                           [](std::complex<float> bin) { return powerDb(std::norm(bin)); });
    silence(shaping.isTonal);
    // Until then only the background is learned, so a tone that lasts through this time becomes
    // part of it and does not stand out later.
    if (ns.frames >= kLearningFrames && strength >= 0.25f) {
        markTonalBins(shaping, range);
        updateTonalWeights(shaping, range);
        const int aboveVoice = ns.setup.format.binOf(8000);
        for (int k = range.first; k < range.end; ++k) {
            // Up to 2 dB above the background nothing is taken away. At 12 dB above it, 0.6 × (2 −
            // 12) = −6 dB gives a gain of about 0.25.
            const float gain =
                std::min(1.0f, powerOfDb(0.6f * (shaping.backgroundDb[k] - shaping.levelDb[k] + 2)));
            // Overtones of a voice look like tones, so below 8000 Hz an indicator of 1 leaves only
            // a sixth of the suppression.
            const float voiceAllows = k < aboveVoice ? (1.2f - harmonicIndicator) / 1.2f : 1;
            ns.spectrum[k] *= blended(1.0f, gain, shaping.tonalWeights[k] * strength * voiceAllows);
        }
    }
    // Tonal bins keep their old background; otherwise a lasting tone would soon be its own
    // background and no longer be found.
    for (int k = range.first; k < range.end; ++k)
        if (shaping.isTonal[k] == 0)
            shaping.backgroundDb[k] = blended(shaping.backgroundDb[k], shaping.levelDb[k], 0.1f);
}

void aspNsHfTilt(aspNs& ns) {
    const int length = ns.setup.format.transformLength();
    // The bands are fractions of the transform length, so their limits follow the sample rate: at
    // 48 kHz about 200 to 2000 Hz and 2000 to 6000 Hz.
    const float low = energyIn(ns.spectrum, {length / 240, length / 24});
    const float high = energyIn(ns.spectrum, {length / 24, length / 8});
    const float ratio = high / (low + kLeastNoise);
    float& level = ns.shaping.tiltLevel;
    // A ratio above 0.4 pulls the tilt in by a quarter a frame. Between 0.2 and 0.4 it still
    // grows, but by 5 %, and at or below 0.2 it fades equally slowly.
    level = ratio > 0.4f ? blended(level, 1.0f, 0.25f) : blended(level, ratio > 0.2f ? 1.0f : 0.0f, 0.05f);
    for (int k = 1; k < ns.setup.format.block; ++k)
        ns.spectrum[k] *= blended(1.0f, ns.tables.tiltWeights[k], level);
}

float aspNsHfLimit(aspNs& ns) {
    constexpr float kLimitDb = 160;
    const BlockFormat format = ns.setup.format;
    float& level = ns.shaping.limiterLevel;
    level = blended(level, meanLevelDb(ns.spectrum, format.binsOf(3000, 10000)), 0.2f);
    if (level <= kLimitDb) return 1;
    // A level of 170 gives 0.7 × −10 = −7 dB, a gain of about 0.2.
    const float gain = powerOfDb(0.7f * (kLimitDb - level));
    const Bins slope = format.binsOf(200, 6500);
    for (int k = slope.first; k < format.bins(); ++k) {
        // The gain sets in at 200 Hz, reaches half its share after a quarter of the slope, and is
        // full from 6500 Hz to the last bin.
        const float share = std::sqrt(std::min(1.0f, static_cast<float>(k - slope.first) / slope.count()));
        ns.spectrum[k] *= blended(1.0f, gain, share);
    }
    return gain;
}

void aspNsToneNotch(aspNs& ns, NotchWidth width) {
    const float tone = ns.shaping.toneHertz;
    if (tone < 4000 || tone > 16000) return;
    const BlockFormat format = ns.setup.format;
    const int gap = format.binOf(width == NotchWidth::Narrow ? 300 : 800);
    const float thresholdDb = width == NotchWidth::Narrow ? 5 : 8;
    const std::vector<float>& power = ns.statistics.power;
    std::vector<float>& levels = ns.shaping.levelDb;
    std::ranges::transform(power, levels.begin(), powerDb);

    const Bins searched = format.binsOf(tone - 150, tone + 150);
    for (int peak = searched.first; peak < searched.end; ++peak) {
        const float around = neighbourLevel(levels, peak, gap);
        if (levels[peak] <= around + thresholdDb) continue;
        // The target is half the mean power beside the peak. Only bins above it are lowered, which
        // also rules out a division by 0.
        const float allowed = powerOfDb(around) / 2;
        for (int k = peak - gap - kNeighbours; k < std::min(peak + gap + kNeighbours, format.bins()); ++k)
            if (power[k] > allowed) ns.spectrum[k] *= allowed / power[k];
    }
}

}  // namespace vexa::asp
