/*
 * Runs a state machine beside a visual tracker: a low score starts a failure, each recovery
 * attempt searches in the way that suits the present status, and too many failed attempts make the
 * status worse until the target is given up. Detections are judged by their overlap with the last
 * box or their nearness to it, or, when a person is in the way, by remembered looks.
 * `RunFailureDetect` has to come before the first attempt, as it sets the box around which the
 * search goes.
 */
#include "tracking/recovery/failure_recovery.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "tracking/detection/detections.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/reid/roireid_context.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr float kSureScore = 0.5f;
// The two limits leave a gap: a distance of 0.3 is too small for another person, yet above the
// limit for recognising the target again.
constexpr float kOtherPersonDistance = 0.45f;
constexpr float kSamePersonDistance = 0.22f;
constexpr std::size_t kMostCandidates = 5;

const char* lineOf(FailureStatus status) {
    switch (status) {
        case FailureStatus::NoFailure:
            return "redetect success, find intersect box.";
        case FailureStatus::Lost:
            return "**************recover from Lost***************";
        case FailureStatus::Occlusion:
            return "**************recover from Occlusion***************";
        case FailureStatus::PersonOcclusion:
            return "**************recover from PersonOcclusion***************";
        case FailureStatus::OcclusionLost:
            return "**************recover from OcclusionLost***************";
        case FailureStatus::ObjectLoss:
            break;
    }
    return "judge object loss.";
}

/// The `count` boxes nearest to a place, in the order in which they stand.
std::vector<cv::Rect2d> nearestBoxes(const std::vector<cv::Rect2d>& boxes, const cv::Rect2d& place,
                                     std::size_t count) {
    if (boxes.size() <= count) return boxes;
    std::vector<double> distances;
    for (const cv::Rect2d& box : boxes)
        distances.push_back(util::BoxCenterDistance(box, place));
    // A copy, because `nth_element` reorders it while `distances` must keep the order of `boxes`.
    // For distances 9, 2, 5, 7 and a count of 2 the limit is 5, which keeps the second and third
    // box. The size check in the loop stops ties from adding more.
    std::vector<double> sorted = distances;
    std::ranges::nth_element(sorted, sorted.begin() + static_cast<std::ptrdiff_t>(count) - 1);

    std::vector<cv::Rect2d> nearest;
    for (std::size_t index = 0; index < boxes.size() && nearest.size() < count; ++index) {
        if (distances[index] <= sorted[count - 1]) nearest.push_back(boxes[index]);
    }
    return nearest;
}

}  // namespace

int FailureRecovery::Init(const cv::Mat& image, const TargetSighting& target) {
    looks_.forget();
    if (isPerson()) looks_.remember(image, target.box);
    isPersonNear_ = false;
    attempts_ = 0;
    status_ = toldStatus_ = FailureStatus::NoFailure;
    return reid_->GetStatus();
}

FailureStatus FailureRecovery::RunFailureDetect(const cv::Mat& image, const cv::Rect2d& previousBox,
                                                const cv::Rect2d& currentBox, float score, float threshold) {
    // Set even while a failure lasts, so the search follows whatever place the caller passes.
    lastBox_ = previousBox;
    if (status_ != FailureStatus::NoFailure) return status_;
    if (!DetectLost(score, threshold)) return status_;
    status_ = DetectOcclusion(image, currentBox) ? FailureStatus::Occlusion : FailureStatus::Lost;
    if (isPerson()) {
        // The looks have the last word on people: a large distance means PersonOcclusion whether
        // or not `DetectOcclusion` saw something.
        const bool isOtherPerson = DetectPersonOcclusion(image, currentBox);
        if (isOtherPerson || (status_ == FailureStatus::Occlusion && isPersonNear_))
            status_ = FailureStatus::PersonOcclusion;
    }
    return status_;
}

FailureStatus FailureRecovery::RunFailureRecovery(const cv::Mat& image, TargetSighting& found) {
    // Called before the attempt for a status set outside it, and afterwards for one that the
    // attempt has changed.
    tellChange();
    const FailureStatus result = attempt(image, found);
    tellChange();
    return result;
}

void FailureRecovery::tellChange() {
    if (std::exchange(toldStatus_, status_) != status_) VEXA_LOG_I("%s", lineOf(status_));
}

FailureStatus FailureRecovery::attempt(const cv::Mat& image, TargetSighting& found) {
    switch (status_) {
        case FailureStatus::Lost:
            return conclude(RecoverFromLost(image, found), settings_.max_lost_recover_num);
        case FailureStatus::Occlusion:  // Nothing is looked for until the target counts as lost.
            return conclude(false, settings_.max_occlusion_recover_num);
        case FailureStatus::PersonOcclusion:
            return conclude(RecoverFromPersonOcclusion(image, found),
                            settings_.max_person_occlusion_recover_num);
        case FailureStatus::OcclusionLost:
            return conclude(RecoverFromOcclusionLost(image, found), settings_.max_occlusion_lost_recover_num);
        case FailureStatus::NoFailure:
        case FailureStatus::ObjectLoss:
            break;
    }
    // Without a failure, or once the target is given up, a call just restarts the count.
    attempts_ = 1;
    return status_;
}

FailureStatus FailureRecovery::conclude(bool isFound, int attemptLimit) {
    // With a limit of 2 and a count from 0, the first two failures are only counted and the third
    // changes the status. The count runs on then, so these attempts also use up part of the next
    // limit.
    if (isFound) {
        status_ = FailureStatus::NoFailure;
    } else if (attempts_ >= attemptLimit) {
        const bool isSearchedNext = status_ == FailureStatus::Lost || status_ == FailureStatus::Occlusion;
        status_ = isSearchedNext ? FailureStatus::OcclusionLost : FailureStatus::ObjectLoss;
    }
    ++attempts_;
    return status_;
}

int FailureRecovery::RunNearPersonFailureDetect(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d&,
                                                bool&) {
    if (!isPerson()) return status::kOk;
    if (DetectPersonOcclusion(image, box)) return status::kPersonOcclusion;
    // Only after the check, or the looks of somebody else would be remembered as the target's.
    looks_.remember(image, box);
    return status::kOk;
}

bool FailureRecovery::DetectLost(float score, float threshold) {
    // A score equal to the threshold counts as lost, and so does NaN, which `score <= threshold`
    // would let through.
    return !(score > threshold);
}

bool FailureRecovery::DetectOcclusion(const cv::Mat&, const cv::Rect2d&) {
    return false;
}

bool FailureRecovery::DetectPersonOcclusion(const cv::Mat& image, const cv::Rect2d& box) {
    const std::vector<float> distances = looks_.distancesTo(image, {box}, *reid_);
    return !distances.empty() && distances.front() > kOtherPersonDistance;
}

bool FailureRecovery::isPerson() const {
    return targetClass_ == label::kPerson;
}

std::vector<ObjectDetection> FailureRecovery::Detect(const cv::Mat& image) {
    return detectClass(*detector_, image, targetClass_);
}

bool FailureRecovery::RecoverFromLost(const cv::Mat& image, TargetSighting& found) {
    const std::vector<ObjectDetection> detections = Detect(image);
    if (detections.empty()) return false;
    // A single detection above 0.5 is accepted wherever it is. Otherwise the best one has to
    // overlap the last box, however high its score.
    const bool isOnlyOne = detections.size() == 1 && detections.front().score > kSureScore;
    const BestOverlap best = findBestOverlap(detections, lastBox_);
    if (!isOnlyOne && best.iou <= kLeastOverlap) return false;
    found = {
        .box = detections[best.index].box, .detections = detections, .index = static_cast<int>(best.index)};
    return true;
}

bool FailureRecovery::RecoverFromOcclusionLost(const cv::Mat& image, TargetSighting& found) {
    std::vector<ObjectDetection> detections = Detect(image);
    const auto nearest = keepNearby(detections, lastBox_, {.sureScore = kSureScore, .diagonals = 1.5});
    if (!nearest) return false;
    found.box = detections[*nearest].box;
    found.index = static_cast<int>(*nearest);
    found.detections = std::move(detections);
    return true;
}

bool FailureRecovery::RecoverFromPersonOcclusion(const cv::Mat& image, TargetSighting& found) {
    const std::vector<cv::Rect2d> candidates = FindCandidateBoxes(image);
    if (candidates.empty()) return false;
    const auto person = looks_.recognise(image, candidates, *reid_, kSamePersonDistance);
    if (!person) return false;
    found = {.box = *person};
    if (isPerson()) looks_.remember(image, *person);
    // `conclude` raises this to 1, so the next failure starts with a new count.
    attempts_ = 0;
    return true;
}

std::vector<cv::Rect2d> FailureRecovery::FindCandidateBoxes(const cv::Mat& image) {
    std::vector<cv::Rect2d> candidates;
    for (const ObjectDetection& one : Detect(image)) {
        // Filtered before the nearest five are chosen, so that unfit boxes don't take up places. A
        // box outside the image has no pixels to compare.
        if (one.score > kSureScore && isSimilarInSize(lastBox_, one.box) &&
            !visibleRoi(image, one.box).empty())
            candidates.push_back(one.box);
    }
    return nearestBoxes(candidates, lastBox_, kMostCandidates);
}

cv::Rect2d GetDetectAssistRegion(const cv::Mat& image, const cv::Rect2d& box) {
    // A box 50.7 wide gives a region 101 wide. In an image of 640 by 480 the region is kept within
    // 639 by 479.
    const cv::Size2d size(std::trunc(2 * box.width), std::trunc(2 * box.height));
    return clippedTo(boxAround(centreOf(box), size), image.size() - cv::Size(1, 1));
}

}  // namespace vexa
