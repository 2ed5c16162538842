#pragma once

#include "media/alignment/noise/suppressor.h"
#include "media/alignment/signal/filters.h"

namespace vexa::asp {

inline constexpr int kMostBands = 5;
inline constexpr int kMostEqualiserStages = 20;
using PerBand = std::array<float, kMostBands>;
using PerStage = std::array<float, kMostEqualiserStages>;
using StageTypes = std::array<BiquadType, kMostEqualiserStages>;

/// Which stages the processor runs, and how. Peaks are in steps of a 32-bit integer, gains are factors.
struct aspIAC3Param {
    std::int32_t inputChannels = 0;
    std::int32_t sampleRate = 0;
    /// Samples per channel in one call.
    std::int32_t frameLength = 0;
    std::int32_t outputChannels = 0;
    /// Channels in the caller's output. Those beyond `outputChannels` repeat the first.
    std::int32_t outputSlots = 0;
    std::int32_t bandCount = 0;
    float preFilterCutoffHz = 0;

    float agcTargetPeak = 0;
    float agcMaxGain = 0;
    float agcKneeOffsetDb = 0;
    float agcReleaseMs = 0;
    /// Into how many parts the gain control cuts a block; 0 counts as 1.
    float subBlocks = 0;
    float inputGain = 0;

    /// With a selector the bands go from their B values in calm air to their A values in wind. Without one
    /// they keep the A values.
    PerBand bandTargetPeakA{};
    PerBand bandMaxGainA{};
    PerBand bandTargetPeakB{};
    PerBand bandMaxGainB{};
    PerBand bandKneeOffsetDb{};
    PerBand bandReleaseMs{};
    /// 1 lets the band's gain change faster in loud wind.
    PerBand bandSegmentMode{};
    float agcCeilingFallMs = 0;
    float agcCeilingRiseMs = 0;
    PerBand bandCeilingFallMs{};
    PerBand bandCeilingRiseMs{};
    /// How slowly the selector's confidence changes, in ms.
    float selectorTuning = 0;
    float agcCeilingRefDb = 0;
    float agcCeilingSlope = 0;
    float agcCeilingFloor = 0;
    std::int32_t combinerWeightSource = 0;

    bool enableNoiseSuppression = false;
    bool enablePreFilter = false;
    bool enableAgc = false;
    /// Of these three only the first that is set runs.
    bool enableSelector = false;
    bool enableDualMic = false;
    bool enableCombiner = false;
    bool enableEqA = false;
    bool enableMicWeights = false;
    /// It takes the place of `enableAgc`.
    bool enableBandAgc = false;
    /// With bank A and a selector: the equaliser for calm air.
    bool enableEqB = false;
    bool dualMicUseCrossover = false;
    bool combinerSelect = false;
    bool shareNoiseStatistics = false;
    /// Wiener's gain.
    bool suppressorAltGain = false;
    /// The tilt of the high frequencies.
    bool suppressorBandShaping = false;
    /// The suppressors' high band doesn't follow the selection.
    bool suppressorFromSelector = false;
    /// The suppression of tones.
    bool suppressorStepC = false;
    bool enableAgcCeiling = false;
    /// The search for a voice's overtones.
    bool suppressorStepD = false;
    bool enableChannelActivity = false;
    /// The selector compares loud channels in dB.
    bool selectorFlag = false;

    /// 1 is variant A, all else variant B.
    std::int16_t selectorVariant = 0;
    ProcessingMode processingMode = ProcessingMode::Normal;
    /// The selector's mode.
    std::int32_t selectorOption = 0;
    std::int16_t eqACount = 0;
    std::int16_t eqBCount = 0;
    /// The crossover of the two microphones, in Hz.
    float dualMicOption = 0;
    float combinerCrossoverHz = 0;
    std::int16_t deviceType = 0;
    std::int16_t dualMicChannelA = 0;
    std::int16_t dualMicChannelB = 0;
    struct {
        float lowHertz = 0;
        float highHertz = 0;
        float lowBandFadeMs = 0;
        float highBandFadeMs = 0;
    } selectorWeights;
    /// The selector's channel for calm air. A negative one counts as the first.
    std::int32_t defaultChannel = 0;
    /// How many blocks a decision of variant A covers; 0 counts as 1.
    std::int32_t selectorSpan = 0;

    StageTypes eqATypes{};
    PerStage eqAFreqHz{};
    PerStage eqAGainDb{};
    PerStage eqAQ{};
    StageTypes eqBTypes{};
    PerStage eqBFreqHz{};
    PerStage eqBGainDb{};
    PerStage eqBQ{};
    std::array<float, kMostBands - 1> crossoverHz{};
    /// The suppressors' band factors, and their template variant.
    std::array<float, 6> suppressorSetup{};
    float suppressorOption = 0;
};

/// One of the two equaliser banks.
struct EqualiserBank {
    int count = 0;
    const StageTypes& types;
    const PerStage& hertz;
    const PerStage& gainDb;
    const PerStage& quality;
};
/// A bank that doesn't run has no stages.
[[nodiscard]] EqualiserBank bankA(const aspIAC3Param& param);
[[nodiscard]] EqualiserBank bankB(const aspIAC3Param& param);

/// The blocks that the stages work on last about 10 ms.
[[nodiscard]] BlockFormat blockFormatOf(const aspIAC3Param& param);
[[nodiscard]] float samplesIn(float milliseconds, const aspIAC3Param& param);
[[nodiscard]] bool usesFixedPreFilter(const aspIAC3Param& param);
[[nodiscard]] bool usesSelectorVariantA(const aspIAC3Param& param);
/// One device delivers four channels, of which three are microphones.
[[nodiscard]] bool picksThreeOfFourChannels(const aspIAC3Param& param);

/// False when a stage would read past a table or a channel, or be given a filter that can't exist.
[[nodiscard]] bool isUsable(const aspIAC3Param& param);

}  // namespace vexa::asp
