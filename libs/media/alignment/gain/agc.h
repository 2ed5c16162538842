#pragma once

#include <optional>

#include "media/alignment/signal/samples.h"

/// A gain control that looks one sub-block ahead: it raises quiet passages up to a maximum gain, and pulls
/// loud peaks toward a target before they come out.
namespace vexa::asp {

/// Times are counted in samples.
struct AgcSetup {
    int length = 0;  ///< Of a sub-block; a multiple of 4.
    float targetPeak = 0;
    float maxGain = 0;
    float kneeOffsetDb = 0;
    float release = 0;
    float ceilingFall = 0;
    float ceilingRise = 0;
    /// Whether loud sound gets a gain for each quarter of a sub-block.
    bool maySegment = false;
};

/// Above a level the maximum gain falls, so that a loud room's noise isn't raised as much as a quiet one's.
struct AgcCeiling {
    float referenceDb = 0;
    float slope = 0;
    float floor = 0;
};

inline constexpr int kAgcSegments = 7;

struct aspAgc {
    // Its owner may change these three at any time.
    float targetPeak = 0;
    float maxGain = 0;
    bool soundIsLoud = false;
    /// What the last analysis asks for.
    float gain = 0;

    float kneeOffsetDb = 0;
    bool maySegment = false;
    AgcCeiling ceiling;
    // How much of its old value a smoothed gain keeps in one step.
    float releaseFactor = 0;
    float slowFactor = 0;
    float fallFactor = 0;
    float riseFactor = 0;

    /// The previous sub-block and the current one.
    std::vector<float> lookAhead;
    /// The previous sub-block as it fades out under the last gain.
    std::vector<float> tail;
    /// Rises from 0 toward 1 over a sub-block.
    std::vector<float> ramp;
    std::optional<float> heldPeak;
    int heldFor = 0;
    float smoothedGain = 1;
    float ceilingTracker = 0;
    bool awaitsFirstSound = true;

    bool isSegmented = false;
    std::array<float, kAgcSegments> segmentGains{};
    std::vector<float> segmentWork;
};

[[nodiscard]] aspAgc aspAgcCreate(const AgcSetup& setup);
void aspAgcSetCeiling(aspAgc& agc, const AgcCeiling& ceiling);
/// Sets the maximum gain for sound of this level.
void aspAgcUpdateCeiling(aspAgc& agc, float levelDb, float nominalGain);
/// Takes the next sub-block, and leaves in `agc.gain` what it needs.
void aspAgcAnalyze(aspAgc& agc, ConstSamples subBlock);
/// Gives the sub-block before the analysed one, fading from the last gain to this. Segmented sound has gains
/// of its own.
void aspAgcApply(aspAgc& agc, float gain, Samples output);
/// The samples inside stay, so the output has no gap.
void aspAgcReset(aspAgc& agc);

/// Of the root mean square; minus infinity for silence.
[[nodiscard]] float aspLevelDb(ConstSamples samples);

}  // namespace vexa::asp
