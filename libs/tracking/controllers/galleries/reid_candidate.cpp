#include "tracking/controllers/galleries/reid_candidate.h"

#include <algorithm>

#include <opencv2/core.hpp>

#include "tracking/detection/detections.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/reid/unit_features.h"
#include "vision/common/constants.h"

namespace vexa {
namespace {

/// The first of the best.
template <class Test>
std::optional<std::size_t> bestOf(std::span<const ReIDCandidate> candidates, Test test) {
    std::optional<std::size_t> best;
    for (std::size_t i = 0; i < candidates.size(); ++i) {
        if (test(candidates[i]) && (!best || candidates[i].score > candidates[*best].score)) best = i;
    }
    return best;
}

bool mayBeSame(const cv::Rect2d& a, const cv::Rect2d& b) {
    return util::BoxIoU(a, b) > 0.1 && util::BoxAreaRatio(a, b) < 6;
}

}  // namespace

bool ReIDCandidate::hasLooks() const {
    return cv::countNonZero(feature) > 0;
}

std::vector<ReIDCandidate> BuildCandidates(const cv::Mat& image, const cv::Rect2d& trackedBox,
                                           const std::vector<ObjectDetection>& detections, RoiReID& reid) {
    std::vector<ReIDCandidate> candidates{{.detection = {.score = -1, .box = trackedBox}}};
    for (const ObjectDetection& detection : detections)
        candidates.push_back({.detection = detection});

    std::vector<cv::Rect2d> boxes;
    for (const ReIDCandidate& candidate : candidates)
        boxes.push_back(candidate.detection.box);
    const cv::Mat features = ExtractUnitFeatures(image, boxes, reid);
    for (int row = 0; row < features.rows; ++row) {
        candidates[row].feature = features.row(row);
        candidates[row].picture = image(pixelsOf(boxes[row], image.size()));
    }
    return candidates;
}

std::optional<std::size_t> FindNearTrack(std::span<const ReIDCandidate> candidates, double nearIoU) {
    const ReIDCandidate& tracked = candidates.front();
    const auto isGood = [&](const ReIDCandidate& one) {
        return one.looksLikeTarget() && one.score >= tracked.score;
    };
    const auto isGoodAndNear = [&](const ReIDCandidate& one) {
        return isGood(one) && util::BoxIoU(one.detection.box, tracked.detection.box) > nearIoU;
    };
    const auto near = bestOf(candidates, isGoodAndNear);
    return near ? near : bestOf(candidates, isGood);
}

std::optional<std::size_t> FindAnywhere(std::span<const ReIDCandidate> candidates) {
    return bestOf(candidates, [](const ReIDCandidate& one) { return one.looksLikeTarget(); });
}

std::vector<ObjectDetection> DetectPeople(Detector& detector, const cv::Mat& image) {
    std::vector<ObjectDetection> people = detectClass(detector, image, label::kPerson);
    std::erase_if(people, [](const ObjectDetection& one) { return one.score <= 0.5f; });
    return people;
}

void ThinOut(std::vector<ObjectDetection>& detections, const cv::Rect2d& box, int most) {
    if (std::ssize(detections) <= most) return;
    const auto others =
        std::stable_partition(detections.begin(), detections.end(),
                              [&](const ObjectDetection& one) { return mayBeSame(one.box, box); });
    const auto room = most - (others - detections.begin());
    if (room <= 0) {
        detections.erase(others, detections.end());
        return;
    }
    std::vector<double> areas;
    for (auto one = others; one != detections.end(); ++one)
        areas.push_back(one->box.area());
    std::ranges::nth_element(areas, areas.begin() + room, std::greater());
    const double tooSmall = areas[room];
    detections.erase(std::remove_if(others, detections.end(),
                                    [&](const ObjectDetection& one) { return one.box.area() <= tooSmall; }),
                     detections.end());
}

}  // namespace vexa
