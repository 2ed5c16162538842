#pragma once

#include "media/alignment/microphones/selector.h"
#include "media/alignment/processor/spatial_stage.h"

namespace vexa::asp {

/// Hands on the microphone that the selector chooses. For the noise suppressors a change is faded.
class SelectorStage final : public SpatialStage {
public:
    explicit SelectorStage(const aspIAC3Param& param);

    std::span<const Spectrum> process(Channels& block, WindReport& wind) override;
    void reset() override;

private:
    /// The change from one channel to another in some bins.
    struct Fade {
        Bins bins;
        int length = 0;
        int source = 0;
        int position = 0;
    };

    /// These two return the confidence.
    float selectBySpan(std::span<Spectrum> spectra);
    float selectByFrame(std::span<const Spectrum> spectra);
    void avoidInactiveChannels(const ChannelActivity& activity);
    void feed(Spectrum& output, std::span<const Spectrum> spectra);
    void advance(Fade& fade, std::span<const Spectrum> spectra, int target, Spectrum& output) const;

    const bool bySpan_;
    const int defaultChannel_;
    MicrophoneSpectra microphones_;
    aspSelector selector_;
    std::optional<ChannelActivity> activity_;
    int fallback_;

    /// One for each suppressor.
    std::vector<Spectrum> fed_;
    Fade lowBand_;
    Fade highBand_;
    int highBandChannel_ = 0;
    int fedHighBandChannel_ = 0;
};

}  // namespace vexa::asp
