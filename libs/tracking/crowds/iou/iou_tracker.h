#pragma once

#include "tracking/crowds/iou/overlap_tracker.h"
#include "tracking/crowds/iou/threshold_estimator.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/matching/assignment.h"

namespace vexa {

/// Joins the detections of a live video into tracks. How far a thing may have moved since the last frame
/// depends on what it is, and on the distances that were seen so far.
class IOUTracker : public OverlapTracker {
public:
    IOUTracker(cv::Size image, const IouTrackerConfig& config);

    void Update(const std::vector<ObjectDetection>& detections, std::int64_t frame);

private:
    [[nodiscard]] double distance(const TrackSequence& track, const ObjectDetection& detection) const;
    [[nodiscard]] std::vector<int> match(const Tracks& tracks, const CostMatrix& distances);
    void learn(const std::vector<float>& distances, int pick, bool accepted);
    void handOver(const TrackSequence& ended);

    cv::Size image_;
    BoxRuler ruler_;
    GaussianThresholdEstimator threshold_;
    int updates_ = 0;
};

}  // namespace vexa
