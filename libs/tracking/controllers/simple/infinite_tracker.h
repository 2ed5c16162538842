#pragma once

#include <memory>

#include "tracking/controllers/plane_tracker.h"

namespace vexa {

/// Hands every frame to its visual tracker, and never gives the target up.
class InfiniteTracker final : public PlaneTracker {
public:
    explicit InfiniteTracker(std::shared_ptr<TrackerAlgorithm> tracker) : tracker_(std::move(tracker)) {}

    int Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
             const std::string& targetClass) override;
    /// A box with a width takes the place of the tracked one.
    int Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) override;
    cv::Rect2d GetTrackedBox() const override { return box_; }

private:
    std::shared_ptr<TrackerAlgorithm> tracker_;
    cv::Rect2d box_;
};

}  // namespace vexa
