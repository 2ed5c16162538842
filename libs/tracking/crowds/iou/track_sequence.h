#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "tracking/motion/track_predictor.h"
#include "vision/detection/detector.h"

namespace vexa {

/// One thing that is followed from frame to frame. Frames never go back.
struct TrackSequence {
    /// Where it was, or should have been if a predictor says so.
    struct Place {
        std::int64_t frame;
        cv::Rect2d box;
    };

    /// Without a predictor it stays where it was seen last.
    TrackSequence(int id, std::int64_t frame, const ObjectDetection& first,
                  std::shared_ptr<TrackPredictorBase> predictor);

    [[nodiscard]] const cv::Rect2d& LastBox() const { return history.back().box; }
    /// 1 less the IoU with the last box; infinite for another class.
    [[nodiscard]] double Distance(const ObjectDetection& detection) const;

    /// Comes first in each frame, before it is known whether the thing was seen.
    void PredictAt(std::int64_t frame);
    void Update(const ObjectDetection& detection, std::int64_t frame);
    /// Goes on as the other, an older track of the same thing.
    void Absorb(const TrackSequence& other);

    int id;
    int class_id;
    std::string label;
    std::vector<Place> history;   ///< The oldest are forgotten after a thousand frames or more.
    unsigned lost_count = 0;      ///< The frames in a row in which it was missed.
    std::vector<int> neighbours;  ///< The ids of tracks that it may be a part of, since it began beside them.

private:
    void remember(const Place& place);

    std::shared_ptr<TrackPredictorBase> predictor_;
};

}  // namespace vexa
