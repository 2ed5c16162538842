/*
 * Follows a target with a visual tracker and a failure recovery that judges each result. A target
 * of unknown class is tracked without detections. For a known class `Init` needs a matching
 * detection, and after a failure `Update` searches through the recovery until the target is found
 * and both parts are started again. `recovery_` is set only by a complete `Init`, so it also marks
 * the tracker as ready. Subclasses alter this path through `makeRecovery`, `refreshTracker` and
 * `RunDetectAssist`.
 */
#include "tracking/controllers/longterm/long_term_tracker.h"

#include <algorithm>
#include <tuple>

#include "tracking/controllers/longterm/visual_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/detection/detections.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {

// Reads without touching any member, so the caller can still adjust the result before `searchAs`
// applies it. `valid_conf` isn't read and keeps its default.
LongTermTracker::Search LongTermTracker::readSearch(const Settings& models, const Settings& param,
                                                    const Settings& recovery) {
    const Settings limits = recovery["param"];
    std::ignore = limits.number("valid_recover_thr");  // Every file has it, and nothing needs it.
    return {
        .detector = SearchEngines::DetectorModel::readFrom(models),
        .reid = SearchEngines::ReIDModel::readFrom(recovery["model_path"]),
        .param = {.max_unknown_try_num = param.integer("max_unknown_try_num"),
                  .detect_interval = param.interval("detect_interval")},
        .recovery = {.max_person_occlusion_recover_num = limits.integer("max_person_occlusion_recover_num"),
                     .max_occlusion_lost_recover_num = limits.integer("max_occlusion_lost_recover_num"),
                     .max_lost_recover_num = limits.integer("max_lost_recover_num")}};
}

void LongTermTracker::searchAs(const Search& search) {
    // The recovery was made with the former detector and settings. Dropping it makes `Update`
    // refuse until `Init` has built one with the new ones.
    recovery_.reset();
    engines_.set(search.detector);
    engines_.set(search.reid);
    param_ = search.param;
    recoveryParam_ = search.recovery;
}

int LongTermTracker::Init(const cv::Mat& image, std::int64_t, const cv::Rect2d& box,
                          const std::string& targetClass) {
    recovery_.reset();
    if (const int refusal = checkThinTarget(image, box)) return refusal;
    if (const int failure = engines_.load()) return failure;
    targetClass_ = targetClass;
    isLost_ = false;
    failures_ = 0;
    sinceAssist_ = 0;

    // Starts as the caller's box. `InitWithDetections` swaps it for the detector's box, which goes
    // to the recovery, while the visual tracker below still gets the caller's.
    TargetSighting target{.box = box};
    if (targetClass_ != label::kUnknown && !InitWithDetections(image, target))
        return refuse("failed to init longterm tracker.");
    if (tracker_->Init(image, box) != status::kOk) return refuse("failed to init tracker algorithm.");
    // Held in a local until its own `Init` succeeds; a failure thus leaves `recovery_` null and
    // the tracker not ready.
    auto recovery = makeRecovery();
    if (recovery->Init(image, target) != status::kOk) return refuse("failed to init failure recovery.");
    recovery_ = std::move(recovery);
    return status::kOk;
}

bool LongTermTracker::InitWithDetections(const cv::Mat& image, TargetSighting& target) const {
    target.detections = detectClass(*engines_.detector(), image, targetClass_);
    if (target.detections.empty()) {
        VEXA_LOG_W("Do not find valid detections.");
        return false;
    }
    // The empty list was turned away above, so `best.index` refers to a real detection.
    const BestOverlap best = findBestOverlap(target.detections, target.box);
    if (best.iou <= kLeastOverlap) {
        VEXA_LOG_W("IOU is too small.");
        return false;
    }
    target.index = static_cast<int>(best.index);
    target.box = target.detections[best.index].box;
    return true;
}

std::unique_ptr<FailureRecovery> LongTermTracker::makeRecovery() const {
    return std::make_unique<FailureRecovery>(engines_.detector(), engines_.reid(), targetClass_,
                                             recoveryParam_);
}

bool LongTermTracker::isPerson() const {
    return targetClass_ == label::kPerson;
}

int LongTermTracker::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    if (!recovery_) return refuse("the tracker is not initialized.");
    VEXA_LOG_TRACE("Tracking frame %ld.", printedIndex(frameIndex));
    return targetClass_ == label::kUnknown ? UpdateNoDetection(image, box)
                                           : UpdateWithFailureRecovery(image, box);
}

int LongTermTracker::UpdateNoDetection(const cv::Mat& image, const cv::Rect2d& box) {
    float score = 0;
    if (const int failure = follow(*tracker_, image, box, box_, score)) return failure;
    // Clears the last frame's verdict, since no recovery search runs on this path that could end a
    // failure.
    recovery_->SetFailureStatus(FailureStatus::NoFailure);
    const bool isInDoubt =
        recovery_->RunFailureDetect(image, box, box_, score, param_.valid_conf) != FailureStatus::NoFailure;
    // Comes before the doubt is counted, so a subclass can restart the visual tracker in the same
    // frame.
    if (const int failure = refreshTracker(image, score, isInDoubt)) return failure;
    if (!isInDoubt) {
        failures_ = 0;
        return status::kOk;
    }
    return countFailure(failures_, param_.max_unknown_try_num);
}

int LongTermTracker::UpdateWithFailureRecovery(const cv::Mat& image, const cv::Rect2d& box) {
    TargetSighting target{.box = box};
    float score = 0;
    // While the target is lost the visual tracker rests. The check below then gets the caller's
    // box and a score of 0, and `box_` takes that box too.
    if (!isLost_) {
        if (const int failure = follow(*tracker_, image, box, target.box, score)) return failure;
    }
    const FailureStatus failure =
        recovery_->RunFailureDetect(image, box, target.box, score, param_.valid_conf);
    box_ = target.box;
    isLost_ = failure != FailureStatus::NoFailure;
    if (isLost_) return recover(image, target);
    assistAtInterval(image);
    return status::kOk;
}

int LongTermTracker::recover(const cv::Mat& image, TargetSighting& target) {
    const FailureStatus failure = recovery_->RunFailureRecovery(image, target);
    // A final loss is told apart from a target that is missing for now. In both cases `isLost_`
    // stays true, so the next `Update` searches again.
    if (failure == FailureStatus::ObjectLoss) return status::kTargetLost;
    if (failure != FailureStatus::NoFailure) return status::kTargetMissing;
    // Clipped before both parts are started, so that they and `box_` share the same place within
    // the image.
    target.box = clippedTo(target.box, image.size());
    if (const int refusal = Reinit(image, target)) return refusal;
    box_ = target.box;
    isLost_ = false;
    sinceAssist_ = 0;
    return status::kOk;
}

// Starts both parts from one sighting, so the recovery judges later frames against the place where
// the tracker began. If either refuses, `recover` returns before it clears `isLost_`.
int LongTermTracker::Reinit(const cv::Mat& image, const TargetSighting& target) {
    if (tracker_->Init(image, target.box) != status::kOk)
        return refuse("failed to init tracker algorithm, tracking recovery failed.");
    if (recovery_->Init(image, target) != status::kOk)
        return refuse("failed to init failure recovery, tracking recovery failed.");
    return status::kOk;
}

void LongTermTracker::assistAtInterval(const cv::Mat& image) {
    // Only frames without a failure get here. With an interval of 5 the first four return, and the
    // fifth runs the assist and starts the count again.
    if (++sinceAssist_ < param_.detect_interval) return;
    sinceAssist_ = 0;
    RunDetectAssist(image, box_);
}

void LongTermTracker::RunDetectAssist(const cv::Mat& image, const cv::Rect2d& box) {
    if (!isPerson()) return;
    constexpr float kSureScore = 0.5f;
    const cv::Rect2d region = GetDetectAssistRegion(image, box);
    const std::vector<ObjectDetection> people = detectClass(*engines_.detector(), image, targetClass_);
    const auto around = std::ranges::count_if(people, [&](const ObjectDetection& one) {
        return one.score > kSureScore && !util::BoxIntersection(one.box, region).empty();
    });
    // The target is normally one of those counted, so one person means nobody else is close. A
    // target at 0.9 and a neighbour at 0.6 in the region make two; a neighbour at 0.4 isn't
    // counted.
    if (around < 2) return;
    cv::Rect2d place;
    bool isPersonNear = false;
    // `place` and `isPersonNear` are needed for the call but not used: here an occlusion is only
    // reported and the tracker isn't moved.
    if (recovery_->RunNearPersonFailureDetect(image, box, place, isPersonNear) == status::kPersonOcclusion)
        reportPersonOcclusion();
}

void LongTermTracker::reportPersonOcclusion() {
    // `isLost_` stays as it is, so the current `Update` still returns `kOk`.
    recovery_->SetFailureStatus(FailureStatus::PersonOcclusion);
}

}  // namespace vexa
