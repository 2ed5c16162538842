/*
 * Narrows a detector's finds down to what a tracker can use: by label, by overlap with a box, or
 * by distance and size around a last place. The functions share no state; `keepNearby` shortens
 * the caller's own list.
 */
#include "tracking/detection/detections.h"

#include <algorithm>
#include <cmath>

#include "tracking/geometry/box_measures.h"
#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {

std::vector<ObjectDetection> detectClass(Detector& detector, const cv::Mat& image, const std::string& label) {
    std::vector<ObjectDetection> found;
    // What a failed run may have left in `found` is thrown away.
    if (detector.Detect(image, found, true) != status::kOk) return {};
    std::erase_if(found, [&](const ObjectDetection& one) { return one.label != label; });
    for (const ObjectDetection& one : found)
        VEXA_LOG_TRACE("det: %s, box: [%f, %f] from [%f, %f], conf: %f.", one.label.c_str(), one.box.width,
                       one.box.height, one.box.x, one.box.y, one.score);
    return found;
}

BestOverlap findBestOverlap(const std::vector<ObjectDetection>& detections, const cv::Rect2d& box) {
    BestOverlap best;
    for (std::size_t index = 0; index < detections.size(); ++index) {
        const cv::Rect2d common = util::BoxIntersection(detections[index].box, box);
        const double iou = util::BoxIoU(detections[index].box, box);
        VEXA_LOG_TRACE("intersect box: [%f, %f] from [%f, %f], iou: %f.", common.width, common.height,
                       common.x, common.y, iou);
        // Strictly greater, so the first of equals stays and an IoU of 0 never sets the index.
        if (iou > best.iou) best = {.index = index, .iou = iou};
    }
    return best;
}

bool isSimilarInSize(const cv::Rect2d& a, const cv::Rect2d& b) {
    // The order matters: areas 32 and 100 give 0.32 and pass, 100 and 32 give 3.125 and don't. If
    // the second area is 0, the answer is false.
    const double ratio = a.area() / b.area();
    return ratio > 0.3 && ratio < 3;
}

std::optional<std::size_t> keepNearby(std::vector<ObjectDetection>& detections, const cv::Rect2d& place,
                                      const NearbySearch& search) {
    constexpr std::size_t kCrowd = 6;
    const bool isOnlyOne = detections.size() == 1 && detections.front().score > search.sureScore;
    // For a place of 30 by 40 the diagonal is 50. With `diagonals` at 2, up to five detections may
    // be 100 pixels away, six or more only 25. A single sure one has no limit, but its size must
    // still fit.
    const double diagonals = isOnlyOne ? INFINITY : detections.size() < kCrowd ? search.diagonals : 0.5;
    const double radius = diagonals * std::hypot(place.width, place.height);
    const auto distance = [&](const ObjectDetection& one) { return util::BoxCenterDistance(one.box, place); };
    std::erase_if(detections, [&](const ObjectDetection& one) {
        return !(distance(one) <= radius && isSimilarInSize(place, one.box));
    });
    if (detections.empty()) return {};
    // Counted in the shortened list, not in the one that was passed in.
    return std::ranges::min_element(detections, {}, distance) - detections.begin();
}

}  // namespace vexa
