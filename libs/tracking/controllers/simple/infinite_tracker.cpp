/*
 * Passes frames to the visual tracker and reduces its statuses to 0 or 1. A failed update doesn't
 * keep the next one from trying again.
 */
#include "tracking/controllers/simple/infinite_tracker.h"

namespace vexa {

int InfiniteTracker::Init(const cv::Mat& image, std::int64_t, const cv::Rect2d& box, const std::string&) {
    if (tracker_->Init(image, box) != status::kOk) return status::kRefused;
    box_ = box;
    return status::kOk;
}

int InfiniteTracker::Update(const cv::Mat& image, std::int64_t, const cv::Rect2d& box) {
    if (box.width > 0) box_ = box;
    float confidence = 0;
    return tracker_->Update(image, box_, box_, confidence) == status::kOk ? status::kOk : status::kRefused;
}

}  // namespace vexa
