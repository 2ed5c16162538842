#pragma once

#include <memory>

#include "tracking/controllers/plane_tracker.h"

namespace vexa {

/// For trying out whatever follows a tracker's box. It doesn't look at the picture: its box is a square of a
/// tenth of the frame's width, which swings around the centre once in 240 updates. Only the class "unknown".
class LongTermTestTracker final : public PlaneTracker {
public:
    explicit LongTermTestTracker(std::shared_ptr<TrackerAlgorithm> tracker) : tracker_(std::move(tracker)) {}

    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    cv::Rect2d GetTrackedBox() const override;

private:
    std::shared_ptr<TrackerAlgorithm> tracker_;  ///< Kept, as by every controller, and never called.
    cv::Rect2d initialBox_;
    int phase_ = 0;
};

}  // namespace vexa
