#pragma once

#include "tracking/crowds/iou/overlap_tracker.h"

namespace vexa::mot_impl {

/// Joins the detections of a range of frames that lie ready. A track takes any detection of its class that no
/// other has better claims to, and none begins on top of another.
class IouPlusTracker : public OverlapTracker {
public:
    explicit IouPlusTracker(const IouTrackerConfig& config) : OverlapTracker(config) {}

    void Update(const std::vector<ObjectDetection>& detections, std::int64_t frame);
};

}  // namespace vexa::mot_impl
