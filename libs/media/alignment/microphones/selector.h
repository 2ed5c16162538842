#pragma once

#include <optional>

#include "media/alignment/microphones/channel_activity.h"

/// Chooses the microphone of an array that suffers least from wind. Wind is loud, and differs from one
/// microphone to the next, so the choice is the quietest channel, and the confidence in it grows with the
/// level and falls with the coherence of the channels.
///
/// Variant A decides once for a span of frames and hands them on late; variant B decides for each frame.
namespace vexa::asp {

struct SelectorSetup {
    BlockFormat format;
    int channels = 0;
    int deviceType = 0;
    /// The band in which the channels are compared.
    float lowHertz = 0;
    float highHertz = 0;
    float confidenceMs = 0;
    /// Variant A: how many frames one decision covers.
    int span = 1;
    /// Variant B: which table says how fast the votes change, and whether loud channels are compared in dB.
    int mode = 0;
    bool logSwitch = false;
};

/// The last bin that has an A-weighting, and the count at which decisions are no longer counted.
inline constexpr int kLastWeightedBin = 512;
inline constexpr int kMostDecisions = 1000;

/// One value a channel.
struct ChannelEnergies {
    std::vector<float> total;
    std::vector<float> weighted;
    std::vector<float> logarithmic;
    /// Of the weighted energy from one frame to the next, as a share.
    std::vector<float> change;
};

/// What variant A remembers of a frame.
struct StoredFrame {
    std::vector<Spectrum> spectra;
    ChannelEnergies energies;
    float coherence = 0;
};

struct aspSelector {
    SelectorSetup setup;
    std::vector<float> aWeighting;
    /// How much of its old value a smoothed confidence keeps in a frame.
    float confidenceSmoothing = 0;

    ChannelEnergies energies;
    /// The smoothed products of channels i and j ≥ i, at i × channels + j.
    std::vector<Spectrum> crossSpectra;
    float meanCoherence = 0;
    float confidence = 0;
    int loudCounter = 0;
    bool loud = false;
    /// Set for a while after the confidence was last high.
    bool hold = false;
    int holdCounter = 0;
    int selection = 0;
    int previousSelection = 0;
    int decisions = 0;

    // Variant A.
    std::vector<StoredFrame> history;
    int position = 0;
    std::vector<float> spanSums;
    int lastCandidate = 0;
    int pendingCount = 0;
    std::optional<float> selectedLevel;
    float levelConfidence = 0;
    float smoothedLevelConfidence = 0;

    // Variant B.
    std::vector<float> votes;
};

/// How many channels the device's rules read.
[[nodiscard]] int fewestSelectorChannels(int deviceType);
[[nodiscard]] aspSelector aspSelectorCreateA(const SelectorSetup& setup);
[[nodiscard]] aspSelector aspSelectorCreateB(const SelectorSetup& setup);
/// The selection and the stored frames stay.
void aspSelectorReset(aspSelector& selector);

/// The steps of a frame in variant A, in their order. Loading replaces the spectra by the oldest stored ones.
/// The fallback is the channel for times without wind.
void aspSelectorMeasureA(aspSelector& selector, std::span<const Spectrum> spectra);
void aspSelectorStoreA(aspSelector& selector, std::span<const Spectrum> spectra);
void aspSelectorLoadA(const aspSelector& selector, std::span<Spectrum> spectra);
void aspSelectorConfidenceA(aspSelector& selector);
void aspSelectorLevelCheck(aspSelector& selector, ChannelActivity& activity);
int aspSelectorDecideA(aspSelector& selector, int fallback);

/// The steps of a frame in variant B, in their order.
void aspSelectorMeasureB(aspSelector& selector, std::span<const Spectrum> spectra);
void aspSelectorConfidenceB(aspSelector& selector);
int aspSelectorDecideB(aspSelector& selector, int fallback);

}  // namespace vexa::asp
