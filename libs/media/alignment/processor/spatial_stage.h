#pragma once

#include <memory>

#include "media/alignment/microphones/mic_weights.h"
#include "media/alignment/processor/parameters.h"

namespace vexa::asp {

/// What the selector tells the later stages about a block. Without a selector it stays as it is here.
struct WindReport {
    float confidence = 0;
    /// The confidence, changing slowly: how far the settings for wind replace those for calm air.
    float blend = 0;
    /// How sure variant A is that the chosen microphone has wind too.
    float levelConfidence = 0;
    bool loud = false;
    /// Variant A's first spectra are empty, and tell nothing about the noise.
    bool isFillingUp = false;
};

/// Turns a block of the microphones into the spectra of the output channels.
class SpatialStage {
public:
    /// Null when the parameters ask for nothing that needs spectra.
    [[nodiscard]] static std::unique_ptr<SpatialStage> create(const aspIAC3Param& param);
    virtual ~SpatialStage() = default;

    /// The spectra last until the next call. Output channels without one are silent. The block may be
    /// changed.
    [[nodiscard]] virtual std::span<const Spectrum> process(Channels& block, WindReport& wind) = 0;
    virtual void reset() = 0;
};

/// The weighted spectra of some microphones.
class MicrophoneSpectra {
public:
    MicrophoneSpectra(const aspIAC3Param& param, int count);

    void analyze(int index, ConstSamples block, int microphone);
    /// Each spectrum from the channel of its number.
    std::span<Spectrum> analyzeAll(const Channels& block);
    [[nodiscard]] std::span<Spectrum> spectra() { return analyzer_.spectra(); }
    void reset() { analyzer_.reset(); }

private:
    Analyzer analyzer_;
    std::vector<aspMicWeights> weights_;
};

}  // namespace vexa::asp
