/*
 * Thins out overlapping detections with OpenCV's non-maximum suppression. For several classes it
 * shifts the boxes so that different classes lie apart, runs the plain suppression once over them
 * all, and shifts the survivors back.
 */
#include "tracking/geometry/suppression.h"

#include <cmath>

#include <opencv2/dnn/dnn.hpp>

namespace vexa::mmdet {

void suppressOverlaps(const std::vector<cv::Rect2d>& boxes, const std::vector<float>& scores,
                      const DetectorConfig& settings, std::vector<int>& kept) {
    constexpr float kSteadyThreshold = 1;  // A smaller factor would lower it after each kept box.
    cv::dnn::NMSBoxes(boxes, scores, settings.score_threshold, settings.iou_threshold, kept, kSteadyThreshold,
                      settings.candidate_limit);
}

// The sum is infinite or NaN as soon as one of the four values is, so one test covers them all.
bool isFinite(const cv::Rect2d& box) {
    return std::isfinite(box.x + box.y + box.width + box.height);
}

void MultiClassNMS(std::vector<cv::Rect2d>& boxes, const std::vector<float>& scores,
                   std::span<const int> classes, int classOffset, const DetectorConfig& settings,
                   std::vector<int>& kept) {
    // With an offset of 640, a box of class 2 at x = 10 goes to 1290, while one of class 0 stays.
    // `classes` needs an entry for each box.
    for (std::size_t i = 0; i < boxes.size(); ++i)
        boxes[i].x += classOffset * classes[i];
    suppressOverlaps(boxes, scores, settings, kept);
    for (const int i : kept)
        boxes[i].x -= classOffset * classes[i];
}

}  // namespace vexa::mmdet
