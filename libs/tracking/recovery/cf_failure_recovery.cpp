/*
 * Judges whether a correlation-filter tracker has lost its target, from its scores, from an
 * occlusion check on the target and from the people detected around it. `Init` starts these afresh
 * for a new target, and the later checks build on what they have gathered since.
 */
#include "tracking/recovery/cf_failure_recovery.h"

#include <tuple>
#include <utility>

#include "vision/common/status.h"

namespace vexa {

int CFFailureRecovery::Init(const cv::Mat& image, const TargetSighting& target) {
    const bool isDetected = target.index >= 0 && std::cmp_less(target.index, target.detections.size());
    if (isPerson() && isDetected) {
        people_ = {};
        cv::Rect2d targetBox = target.detections[target.index].box;
        // One variable is both input and output here, which works because `Update` writes the
        // target's box only after its last use of `box`. The status is dropped, since this call
        // only records the people around.
        std::ignore = people_.Update(image, targetBox, target.detections, targetBox);
    }
    scoreSum_ = 0;
    scoreCount_ = 0;
    if (const int refusal = FailureRecovery::Init(image, target)) return refusal;
    return occlusion_.Init(image, target.box);
}

int CFFailureRecovery::RunNearPersonFailureDetect(const cv::Mat& image, const cv::Rect2d& box,
                                                  cv::Rect2d& targetBox, bool& isPersonNear) {
    if (!isPerson()) return status::kOk;
    const int result = people_.Update(image, box, Detect(image), targetBox);
    // Set before the returns below, so the caller learns of a near person even when an occlusion
    // is returned. For a target that is no person it stays untouched.
    isPersonNear = isPersonNear_ = result == status::kPersonOcclusion || result == status::kPersonNear;
    if (result == status::kNobodyAround) return status::kTargetNotFound;
    if (result != status::kOk && result != status::kPersonNear) return result;
    // Looks are remembered only while no neighbour is near.
    if (result == status::kOk) looks_.remember(image, targetBox);
    return status::kOk;
}

bool CFFailureRecovery::DetectLost(float score, float threshold) {
    ++scoreCount_;
    scoreSum_ += score;
    // The mean includes the current score, so it follows the tracker's own scale. After 10, 10 and
    // 2 it is 7.33, and 2 counts as lost because it is below 2.93.
    return score < threshold || score < 0.4 * scoreSum_ / scoreCount_;
}

bool CFFailureRecovery::DetectOcclusion(const cv::Mat& image, const cv::Rect2d& box) {
    return occlusion_.Detect(image, box).value_or(false);
}

bool CFFailureRecovery::DetectPersonOcclusion(const cv::Mat& image, const cv::Rect2d& box) {
    cv::Rect2d targetBox;
    // This moves the neighbours on as well, so it counts as a full update of `people_`.
    return people_.Update(image, box, Detect(image), targetBox) == status::kPersonOcclusion;
}

}  // namespace vexa
