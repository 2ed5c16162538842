/*
 * Keeps running means of the peaks' height and `apce`, and compares the last peak with them.
 */
#include "tracking/single/staple/score_history.h"

namespace vot {

void StapleScoreHistory::Record(const vexa::ResponsePeak& peak) {
    ++frameCount_;
    ++recorded_;
    const auto add = [&](float value, Score& score) {
        score.last = value;
        // The mean without a list of values: after 2, a value of 4 gives 2 + (4 - 2) / 2 = 3. The
        // new value is thus part of the mean it is compared with.
        score.mean += (value - score.mean) / recorded_;
    };
    add(peak.height, height_);
    add(peak.apce, apce_);
}

bool StapleScoreHistory::ShouldUpdate() const {
    switch (mode) {
        case Mode::EveryFrame:
            return true;
        case Mode::EveryFifth:
            return frameCount_ < 60 || frameCount_ % 5 == 0;
        default:
            return height_.last > 0.7 * height_.mean && apce_.last > 0.45 * apce_.mean;
    }
}

}  // namespace vot
