#pragma once

#include "tracking/recovery/detection_tracker.h"
#include "tracking/recovery/failure_recovery.h"
#include "tracking/recovery/occlution_detect.h"

namespace vexa {

/// For a tracker with correlation filters, whose scores have no fixed scale. It also knows the colours of the
/// target, and it follows the people around a person.
class CFFailureRecovery final : public FailureRecovery {
public:
    using FailureRecovery::FailureRecovery;

    /// Without detections the people around the target stay those who were there.
    [[nodiscard]] int Init(const cv::Mat& image, const TargetSighting& target) override;

    /// Returns 35 if nobody is where the target was. Otherwise, for a person, it tells whether another one is
    /// near, and after 0 `targetBox` is where the detector sees the target.
    [[nodiscard]] int RunNearPersonFailureDetect(const cv::Mat& image, const cv::Rect2d& box,
                                                 cv::Rect2d& targetBox, bool& isPersonNear) override;

protected:
    [[nodiscard]] bool DetectLost(float score, float threshold) override;
    [[nodiscard]] bool DetectOcclusion(const cv::Mat& image, const cv::Rect2d& box) override;
    [[nodiscard]] bool DetectPersonOcclusion(const cv::Mat& image, const cv::Rect2d& box) override;

private:
    OcclutionDetect occlusion_;
    DetectionTracker people_;
    double scoreSum_ = 0;
    int scoreCount_ = 0;
};

}  // namespace vexa
