#pragma once

#include "media/alignment/gain/agc.h"
#include "media/alignment/gain/band_split.h"
#include "media/alignment/processor/spatial_stage.h"

namespace vexa::asp {

/// The gain control of the output channels, for each as a whole or band by band. All channels get the same
/// gain, the smallest that any asks for.
class GainStage {
public:
    /// The parameters must outlive it.
    explicit GainStage(const aspIAC3Param& param);

    /// The limiter's gain lowers the bands from the fourth on.
    void process(Channels& block, const WindReport& wind, float limiterGain);
    void reset();

private:
    struct Channel {
        float levelDb = 0;
        /// One a band, or one for the whole.
        std::vector<aspAgc> controls;
        std::optional<aspBandSplit> splitter;
        Channels bands;
    };

    void adjustBands(Channel& channel, const WindReport& wind) const;
    void control(int band, float extraGain, Channels& block);

    const aspIAC3Param& param_;
    const BlockFormat format_;
    const int subBlockLength_;
    std::vector<Channel> channels_;
};

}  // namespace vexa::asp
