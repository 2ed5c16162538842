#include "tracking/controllers/galleries/reidentified_target.h"

#include <opencv2/core.hpp>

#include "tracking/controllers/plane_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/log.h"

namespace vexa {

ReidentifiedTarget::ReidentifiedTarget(const Rules& rules, std::shared_ptr<TrackerAlgorithm> visual)
    : rules_(rules), visual_(std::move(visual)), samples_(rules.apartIoU) {}

int ReidentifiedTarget::Start(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    if (const int result = checkTarget(image, box)) return result;
    if (!startVisual(image, box)) return status::kRefused;
    VEXA_LOG_I("LongtermStaple: Initialize LongTermTracker at frame %ld with box [%f, %f] from [%f, %f].",
               printedIndex(frameIndex), box.width, box.height, box.x, box.y);
    samples_.Clear();
    box_ = box;
    isStarted_ = isTrusted_ = true;
    lastTrusted_ = frameIndex;
    updates_ = 0;
    return status::kOk;
}

int ReidentifiedTarget::LearnFirst(std::span<const ReIDCandidate> candidates) {
    if (!candidates.front().hasLooks()) {
        Stop();
        return refuse("the target's looks can't be extracted.");
    }
    samples_.AddTarget(candidates.front());
    samples_.Learn(candidates, box_);
    return status::kOk;
}

void ReidentifiedTarget::Follow(const cv::Mat& image) {
    if (!visual_ || isVisualResting_) return;
    cv::Rect2d moved;
    float confidence = 0;
    if (visual_->Update(image, box_, moved, confidence) == status::kOk) {
        box_ = moved;
    } else {
        VEXA_LOG_E("Frame[%d] LongtermStaple: failed to track the target.", updates_);
        isVisualResting_ = true;
    }
}

std::vector<ReIDCandidate> ReidentifiedTarget::LineUp(const cv::Mat& image,
                                                      const std::vector<ObjectDetection>& detections,
                                                      RoiReID& reid) const {
    std::vector<ReIDCandidate> candidates = BuildCandidates(image, box_, detections, reid);
    samples_.Score(candidates);
    if (dumpDirectory_)
        samples_.Show(
            image, candidates,
            dumpDirectory_->empty() ? "" : cv::format("%s/%04d", dumpDirectory_->c_str(), updates_));
    return candidates;
}

std::optional<std::size_t> ReidentifiedTarget::Identify(std::span<const ReIDCandidate> candidates) const {
    return isTrusted_ ? FindNearTrack(candidates, rules_.nearIoU) : FindAnywhere(candidates);
}

bool ReidentifiedTarget::GoOnWith(const ReIDCandidate& target, std::span<const ReIDCandidate> candidates,
                                  const cv::Mat& image) {
    if (target.isDetected() || !isTrusted_) {
        box_ = clippedTo(target.detection.box, image.size());
        if (!startVisual(image, box_) && !isTrusted_) return false;
    }
    isTrusted_ = true;
    return samples_.Learn(candidates, target.detection.box);
}

int ReidentifiedTarget::ResultAt(std::int64_t frameIndex, int patience) {
    if (!isTrusted_)
        return frameIndex - lastTrusted_ > patience ? status::kTargetLost : status::kTargetMissing;
    lastTrusted_ = frameIndex;
    return status::kOk;
}

void ReidentifiedTarget::DumpSamples(const std::string& directory) {
    dumpDirectory_ = directory;
    samples_.KeepCrops(rules_.crop);
}

bool ReidentifiedTarget::startVisual(const cv::Mat& image, const cv::Rect2d& box) {
    if (visual_ && visual_->Init(image, box) != status::kOk) {
        VEXA_LOG_E("LongtermStaple: failed to init tracker algorithm.");
        return false;
    }
    isVisualResting_ = false;
    return true;
}

}  // namespace vexa
