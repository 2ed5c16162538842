/*
 * Elects one channel a frame by a running vote. The confidence is updated first, from the channel
 * selected in the frame before, and helps to set how fast the votes change. The channel judged
 * quietest then gains votes, and the selection stays until some channel holds a large enough share
 * or calm sends it to a preset one. The energies and the coherence must already be those of the
 * current frame.
 */
#include "media/alignment/microphones/selector_rules.h"

/// Variant B of the selector.
namespace vexa::asp {
namespace {

/// How much of the old votes is kept: a row for each mode, and a column for each step of the confidence.
constexpr std::array kConfidenceSteps = {0.25f, 0.4f, 0.6f};
constexpr float kVoteSmoothing[][4] = {{0.97f, 0.95f, 0.93f, 0.92f},
                                       {0.95f, 0.7f, 0.5f, 0.5f},
                                       {0.98f, 0.96f, 0.95f, 0.95f},
                                       {0.96f, 0.94f, 0.92f, 0.9f}};

// With three microphones the flag needs a full count of 200, and one quieter frame clears it.
// Otherwise it is set above 300 and lasts until the count is below 200, which takes 201 quieter
// frames from the top of 400.
void countLoudFrames(aspSelector& selector, float energy) {
    int& counter = selector.loudCounter;
    if (hasThreeMicrophones(selector.setup.deviceType)) {
        counter = std::clamp(counter + (energy > 8e18f ? 1 : -1), 0, 200);
        selector.loud = counter == 200;
    } else {
        counter = std::clamp(counter + (energy > 5e19f ? 1 : -1), 0, 400);
        selector.loud = counter > 300 || (selector.loud && counter >= 200);
    }
}

float voteSmoothing(const aspSelector& selector) {
    if (selector.loud) return 0.98f;
    // A young selector votes fast: at 0.5 a vote climbs from 0 through 0.5, 0.75 and 0.875 to
    // 0.9375, and so passes 0.9 in four frames. At the 0.98 of loud wind this takes 114.
    if (selector.decisions <= 100) return 0.5f;
    if (selector.decisions <= 200) return 0.9f;
    const int mode = selector.setup.mode;
    const auto step =
        std::ranges::upper_bound(kConfidenceSteps, selector.confidence) - kConfidenceSteps.begin();
    // The step counts the limits that the confidence has reached, so 0.5 reads column 2. A mode
    // without a row of its own reads row 0.
    return kVoteSmoothing[mode > 0 && mode < std::ssize(kVoteSmoothing) ? mode : 0][step];
}

int findCandidate(const aspSelector& selector) {
    const std::vector<float>& weighted = selector.energies.weighted;
    // Channel 0 has to be more than a tenth quieter: energies of 95 and 100 still give channel 1,
    // since 90 ≤ 95.
    if (hasTwoMicrophones(selector.setup.deviceType)) return 0.9f * weighted[1] <= weighted[0] ? 1 : 0;
    if (!selector.loud) return indexOfSmallest(weighted);
    if (hasThreeMicrophones(selector.setup.deviceType)) return quietestOfThree(weighted, 0.8f);
    return selector.setup.logSwitch ? indexOfSmallest(selector.energies.logarithmic)
                                    : quietestChannel(weighted, 0.8f);
}

// Channel 1 is favoured: more than half of the votes or a low confidence is enough. Channel 0
// needs nearly all votes and, close to full confidence, an energy that changes less than 1.2 times
// as much as that of channel 1.
int electedOfTwo(const aspSelector& selector) {
    if (selector.votes[1] > 0.5f || selector.confidence <= 0.2f) return 1;
    const std::vector<float>& change = selector.energies.change;
    const bool firstIsSteadyEnough = selector.confidence <= 0.95f || change[1] * 1.2f > change[0];
    return selector.votes[0] > 0.96f && firstIsSteadyEnough ? 0 : selector.selection;
}

/// The votes add up to 1 at most, so only one channel can have a majority.
int elected(const aspSelector& selector) {
    const int type = selector.setup.deviceType;
    if (hasTwoMicrophones(type)) return electedOfTwo(selector);
    if (hasThreeMicrophones(type) && selector.votes[2] > 0.75f) return 2;
    const int eligible = hasThreeMicrophones(type) ? 2 : selector.setup.channels;
    for (int channel = 0; channel < eligible; ++channel)
        if (selector.votes[channel] > 0.9f) return channel;
    return selector.selection;
}

}  // namespace

void aspSelectorConfidenceB(aspSelector& selector) {
    const float energy = selector.energies.total[selector.selection];
    const bool certain = selector.meanCoherence < kWindyCoherence || energy > kWindyEnergy;
    const float now = certain ? 1 : windConfidence(energy, selector.meanCoherence);
    selector.confidence = blended(now, selector.confidence, selector.confidenceSmoothing);
    countLoudFrames(selector, energy);
}

int aspSelectorDecideB(aspSelector& selector, int fallback) {
    beginDecision(selector);
    const float smoothing = voteSmoothing(selector);
    const int candidate = findCandidate(selector);
    // The votes go on while the fallback is in use, so they are up to date when wind returns.
    for (int channel = 0; channel < selector.setup.channels; ++channel)
        selector.votes[channel] =
            blended(channel == candidate ? 1.0f : 0.0f, selector.votes[channel], smoothing);
    selector.selection = windHasPassed(selector, 0.25f) ? fallback : elected(selector);
    return selector.selection;
}

}  // namespace vexa::asp
