/*
 * Gathers frames in a ring and decides when the ring has been filled anew, so that the decision
 * covers the oldest frame by the time it is handed on. A frame must be stored before the other
 * steps look at the position, because 0 then means a full span. The confidence precedes the
 * decision, which reads its loud flag. The level check and the decision share spanSums as scratch
 * space, and each clears it first.
 */
#include "media/alignment/microphones/selector_rules.h"

/// Variant A of the selector.
namespace vexa::asp {
namespace {

/// The device type whose third microphone is strongly preferred.
constexpr int kPrefersThird = 8;

bool spanIsFull(const aspSelector& selector) {
    return selector.position == 0;
}

void countLoudSpans(aspSelector& selector, float energy) {
    const int type = selector.setup.deviceType;
    const float loudEnergy = type == 7 || type == 8 ? 1e20f : type == 4 || type == 5 ? 8e18f : 5e19f;
    // The flag is set at 7 and cleared below 4, so from the top of 8 it takes five quieter spans
    // to lose it.
    selector.loudCounter = std::clamp(selector.loudCounter + (energy > loudEnergy ? 1 : -1), 0, 8);
    selector.loud = selector.loudCounter > 6 || (selector.loud && selector.loudCounter >= 4);
}

int findCandidate(aspSelector& selector) {
    std::vector<float>& sums = selector.spanSums;
    silence(sums);
    for (const StoredFrame& frame : selector.history)
        std::ranges::transform(sums, frame.energies.weighted, sums.begin(), std::plus());
    if (selector.setup.deviceType == kPrefersThird)
        return quietestOfThree(sums, selector.loud ? 0.0625f : 0.25f);
    return quietestChannel(sums, selector.loud ? 0.8f : 1);
}

/// In loud wind a change is easily heard, so a candidate has to last.
void followCandidate(aspSelector& selector, int candidate) {
    // A new candidate starts at 1 and takes over on its 11th span in a row while the wind stays
    // loud. A different candidate, or a return to the selected channel, starts the count again.
    constexpr int kSpansToLast = 10;
    if (!selector.loud) {
        selector.selection = candidate;
    } else if (candidate == selector.selection) {
        selector.pendingCount = 0;
    } else if (candidate != selector.lastCandidate) {
        selector.pendingCount = 1;
    } else if (++selector.pendingCount > kSpansToLast) {
        selector.selection = candidate;
        selector.pendingCount = 0;
    }
    selector.lastCandidate = candidate;
}

// Needs spanSums as findCandidate left it, and the final selection, so it comes last in the
// decision. The first span starts the smoothing at its own level. A smoothed level of 195 gives 0,
// 198.75 gives 0.5, and 210 or more gives 1.
void judgeSelectedLevel(aspSelector& selector) {
    const float level = powerDb(selector.spanSums[selector.selection]);
    const float smoothed = blended(selector.selectedLevel.value_or(level), level, 0.2f);
    selector.selectedLevel = smoothed;
    selector.levelConfidence = std::sqrt(std::clamp((smoothed - 195) / 15, 0.0f, 1.0f));
}

}  // namespace

void aspSelectorStoreA(aspSelector& selector, std::span<const Spectrum> spectra) {
    StoredFrame& frame = selector.history[selector.position];
    std::ranges::copy(spectra, frame.spectra.begin());
    frame.energies = selector.energies;
    frame.coherence = selector.meanCoherence;
    // The position now points to the oldest frame, the one to load next. With a span of 4, the
    // fourth store wraps to 0 and the first frame comes out, three frames late; a span of 1
    // returns the frame just stored.
    selector.position = (selector.position + 1) % selector.setup.span;
}

void aspSelectorLoadA(const aspSelector& selector, std::span<Spectrum> spectra) {
    std::ranges::copy(selector.history[selector.position].spectra, spectra.begin());
}

void aspSelectorConfidenceA(aspSelector& selector) {
    if (!spanIsFull(selector)) return;
    float energy = 0;
    float coherence = 0;
    for (const StoredFrame& frame : selector.history) {
        energy += meanOf(frame.energies.total);
        coherence += frame.coherence;
    }
    energy /= selector.setup.span;
    coherence /= selector.setup.span;
    // A mean energy of about 7.7e17 and a coherence of 0.425 lie halfway on both scales, and give
    // 0.71 × 0.71, about 0.5.
    selector.confidence =
        coherence < kWindyCoherence && energy > kWindyEnergy ? 1 : windConfidence(energy, coherence);

    // The selection is still that of the last decision, and the energy is that of the newest frame
    // alone, not the mean of the span.
    const float selected = selector.energies.total[selector.selection];
    const float ofSelected = selected > kWindyEnergy ? 1 : windConfidence(selected, coherence);
    selector.smoothedLevelConfidence =
        blended(ofSelected, selector.smoothedLevelConfidence, selector.confidenceSmoothing);
    countLoudSpans(selector, energy);
}

void aspSelectorLevelCheck(aspSelector& selector, ChannelActivity& activity) {
    if (!spanIsFull(selector)) return;
    std::vector<float>& levels = selector.spanSums;
    silence(levels);
    for (const StoredFrame& frame : selector.history) {
        for (std::size_t channel = 0; channel < levels.size(); ++channel)
            levels[channel] +=
                meanLevelDb(frame.spectra[channel], ChannelActivity::kBinsOfSpan) / selector.setup.span;
    }
    activity.judge(levels);
}

int aspSelectorDecideA(aspSelector& selector, int fallback) {
    const int type = selector.setup.deviceType;
    beginDecision(selector);
    // Has to run ahead of the return below, because the hold is counted in frames and not in
    // spans.
    const bool calm = windHasPassed(selector, type == kPrefersThird ? 0.4f : 0.25f);
    if (!spanIsFull(selector)) return selector.selection;

    followCandidate(selector, findCandidate(selector));
    if (type == 3 && selector.confidence <= 0.2f) selector.selection = 1;
    if (calm || (type == kPrefersThird && selector.loud && selector.confidence > 0.95f))
        selector.selection = fallback;
    judgeSelectedLevel(selector);
    return selector.selection;
}

}  // namespace vexa::asp
