#pragma once

#include <numbers>

#include "media/alignment/microphones/device_type.h"
#include "media/alignment/microphones/selector.h"

/// What the decisions of the selector's two variants have in common.
namespace vexa::asp {

/// Between these energies and these coherences the confidence goes from none to full.
inline constexpr float kCalmEnergy = 1e17f;
inline constexpr float kWindyEnergy = 6e18f;
inline constexpr float kCalmCoherence = 0.75f;
inline constexpr float kWindyCoherence = 0.1f;

[[nodiscard]] inline float windConfidence(float energy, float coherence) {
    constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;
    const float level = std::log10(energy / kCalmEnergy) / std::log10(kWindyEnergy / kCalmEnergy);
    const float likeness = (coherence - kWindyCoherence) / (kCalmCoherence - kWindyCoherence);
    return std::sin(std::clamp(level, 0.0f, 1.0f) * kQuarterTurn) *
           std::max(std::cos(likeness * kQuarterTurn), 0.0f);
}

/// The first channel, unless a later one lies below this share of the best so far.
[[nodiscard]] inline int quietestChannel(ConstSamples energies, float share) {
    int best = 0;
    for (int channel = 1; channel < std::ssize(energies); ++channel)
        if (energies[channel] < share * energies[best]) best = channel;
    return best;
}

/// Channel 2 of three, unless another lies at or below this share of it.
[[nodiscard]] inline int quietestOfThree(ConstSamples energies, float share) {
    const int best = indexOfSmallest(energies);
    return energies[best] > share * energies[2] ? 2 : best;
}

inline void beginDecision(aspSelector& selector) {
    selector.previousSelection = selector.selection;
    selector.decisions = std::min(selector.decisions + 1, kMostDecisions);
}

/// Updates the hold, and tells whether the device goes back to its fallback channel.
[[nodiscard]] inline bool windHasPassed(aspSelector& selector, float lowConfidence) {
    constexpr int kHoldFrames = 200;
    const bool windy = selector.confidence > lowConfidence;
    selector.holdCounter = windy ? 0 : std::min(selector.holdCounter + 1, kHoldFrames);
    selector.hold = windy || (selector.hold && selector.holdCounter < kHoldFrames);
    const int type = selector.setup.deviceType;
    return !selector.hold && (type == 2 || type == 7 || hasThreeMicrophones(type));
}

}  // namespace vexa::asp
