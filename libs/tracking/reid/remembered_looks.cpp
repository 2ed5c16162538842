/*
 * Keeps a picture of a target and finds the box that looks most like it. `remember` stores the
 * visible pixels, `distancesTo` has the engine compare them with each box, and `recognise` picks
 * the smallest distance within a limit.
 */
#include "tracking/reid/remembered_looks.h"

#include <algorithm>

#include "tracking/geometry/boxes.h"
#include "tracking/reid/roireid_context.h"

namespace vexa {

cv::Rect visibleRoi(const cv::Mat& image, const cv::Rect2d& box) {
    return truncated(clippedTo(box, image.size()));
}

void RememberedLooks::remember(const cv::Mat& image, const cv::Rect2d& box) {
    const cv::Rect visible = visibleRoi(image, box);
    // The clone is needed because a region of a matrix shares its pixels, which would change if
    // the frame's buffer were used again.
    if (!visible.empty()) looks_ = image(visible).clone();
}

std::vector<float> RememberedLooks::distancesTo(const cv::Mat& image, const std::vector<cv::Rect2d>& boxes,
                                                RoiReID& reid) const {
    if (reid.GetStatus() != status::kOk) return {};
    RoiReID::Rois rois;
    for (const cv::Rect2d& box : boxes)
        rois.push_back(visibleRoi(image, box));
    cv::Mat distances;
    // The stored picture is already cropped, so its region is all of it. The result has one row,
    // with an element for each box in the order of `boxes`.
    const cv::Rect wholeLooks({}, looks_.size());
    if (reid.Compare(looks_, {wholeLooks}, image, rois, distances) != status::kOk) return {};
    return distances;
}

std::optional<cv::Rect2d> RememberedLooks::recognise(const cv::Mat& image,
                                                     const std::vector<cv::Rect2d>& boxes, RoiReID& reid,
                                                     double limit) const {
    const std::vector<float> distances = distancesTo(image, boxes, reid);
    const auto nearest = std::ranges::min_element(distances);
    // Written as a negation so that a NaN distance is turned down as well.
    if (nearest == distances.end() || !(*nearest <= limit)) return {};
    return boxes[nearest - distances.begin()];
}

}  // namespace vexa
