#pragma once

#include "tracking/single/kernels/response_peak.h"

namespace vot {

/// Decides when a tracker learns, by how sure it was of the frames so far.
class StapleScoreHistory {
public:
    enum class Mode {
        EveryFrame = 0,
        WhenSure = 1,    ///< If the peak is nearly as high and sharp as it used to be.
        EveryFifth = 2,  ///< After 60 frames, each of which is learned.
    };

    Mode mode = Mode::EveryFrame;

    /// Counts the frames anew. The means go on.
    void Reset() { frameCount_ = 0; }
    void Record(const vexa::ResponsePeak& peak);
    [[nodiscard]] bool ShouldUpdate() const;

private:
    /// A value beside the mean of all so far.
    struct Score {
        double last = 0;
        double mean = 0;
    };

    int frameCount_ = 0;
    double recorded_ = 0;
    Score height_, apce_;
};

}  // namespace vot
