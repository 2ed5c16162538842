#pragma once

#include "media/alignment/signal/spectrum.h"

/// Takes steady noise out of one channel: it estimates the noise in each bin of a spectrum, and turns the bin
/// down by how much of it is noise. Unless a comment says otherwise, a vector here has one value a bin.
namespace vexa::asp {

/// Each mode has band tables of its own. All but the first follow the noise as it changes.
enum class ProcessingMode : std::int16_t {
    Normal,  ///< The noise is the device's known one.
    Gentle,
    FloatSamples,  ///< The processor's samples are floats, bit for bit.
    CappedNoise,   ///< Only noise up to a level is taken out.
    SmoothedBands,
};

struct SuppressorSetup {
    BlockFormat format;
    ProcessingMode mode = ProcessingMode::Normal;
    int deviceType = 0;
    /// Whether the spectra are those of a combined array, which is less noisy.
    bool arrayVariant = false;
    /// What the known noise is multiplied by from 350, 700, 1400, 2800, 5600 and 8000 Hz on.
    std::array<float, 6> bandFactors{};
    int templateVariant = 0;
};

/// The fixed bands reach up to 16 kHz.
inline constexpr int kLowestSuppressorRate = 32000;
inline constexpr int kStartUpFrames = 20;
/// Added to each noise power that is divided by.
inline constexpr float kLeastNoise = kFullScale / 10000;
/// Third octaves, in bins.
inline constexpr std::array kThirdOctaveEdges = {4,  5,  7,  9,   11,  14,  17,  22,  27,  34, 43,
                                                 54, 68, 86, 108, 137, 172, 217, 273, 344, 433};

struct BandTables {
    /// The noise that is taken out, as a multiple of the estimated one.
    std::vector<float> noiseScale;
    std::vector<float> floorBase;
    std::vector<float> lowestPriorSnr;
    std::vector<float> noiseCap;
    std::vector<float> tiltWeights;
};

/// What an estimating step hands to a gain step.
struct NoiseStatistics {
    std::vector<float> power;
    std::vector<float> noise;
    std::vector<float> posteriorSnr;
    std::vector<float> priorSnr;
    /// The posterior ratio times the Wiener gain.
    std::vector<float> weightedSnr;
};

/// The smoothed power, and its minimum within the last one or two windows of time.
struct PowerMinimum {
    std::vector<float> smoothed;
    std::vector<float> minimum;
    std::vector<float> windowMinimum;
};

struct NoiseTracker {
    PowerMinimum ofAllBins;
    PowerMinimum ofNoiseBins;
    int framesInWindow = 0;
    /// 1 for a bin that seems to hold noise alone, else 0.
    std::vector<float> isNoise;
    std::vector<float> speechPresence;
    std::vector<float> rawNoise;
};

struct SuppressionGain {
    std::vector<float> gains;
    /// The power that the last gain left, as a multiple of the noise.
    std::vector<float> previousSpeech;
    std::vector<float> smoothedPower;
    /// One for each band whose gains are smoothed over time.
    std::array<float, kThirdOctaveEdges.size() - 1> bandStates{};
};

/// See shaping.h.
struct Shaping {
    float tiltLevel = 0;
    float limiterLevel = 0;
    float toneHertz = 16000;

    aspFftPlan cepstrumPlan;
    std::vector<float> cepstrum;  ///< An eighth as long as the transform.
    float harmonicityLevel = 0;
    float harmonicIndicator = 0;

    std::vector<float> levelDb;
    std::vector<float> backgroundDb;
    std::vector<float> isTonal;  ///< 1 or 0.
    std::vector<float> tonalWeights;
};

struct aspNs {
    SuppressorSetup setup;
    BandTables tables;
    /// The owner fills in the spectrum and counts the frame before the steps, which change the spectrum.
    Spectrum spectrum;
    std::int64_t frames = 0;
    NoiseStatistics statistics;
    NoiseTracker tracker;
    SuppressionGain gain;
    Shaping shaping;
};

[[nodiscard]] aspNs aspNsCreate(const SuppressorSetup& setup);
void aspNsReset(aspNs& ns);

/// The estimating steps: the first for the normal mode, the second for all others.
void aspNsPriorSnr(aspNs& ns);
void aspNsNoiseTrack(aspNs& ns);
void aspNsNoiseCap(aspNs& ns);

/// Whether `aspNsGainLsa` needs the bins of `kThirdOctaveEdges` in this mode.
[[nodiscard]] bool smoothsThirdOctaves(ProcessingMode mode);
/// The gain steps: by the log-spectral amplitude, or by Wiener's rule. They leave the last bin as it is.
void aspNsGainLsa(aspNs& ns);
void aspNsGainWiener(aspNs& ns);

}  // namespace vexa::asp
