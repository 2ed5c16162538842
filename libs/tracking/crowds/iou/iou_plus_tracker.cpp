/*
 * Moves the tracks to the given frame, gives them the detections that the greedy assignment picks
 * by `Distance`, with no limit on the cost here, and then starts tracks from what is left over in
 * free places.
 */
#include "tracking/crowds/iou/iou_plus_tracker.h"

#include <algorithm>

#include "tracking/geometry/box_measures.h"
#include "tracking/matching/assignment.h"

namespace vexa::mot_impl {
namespace {

/// A place is taken if a track overlaps it more than this.
constexpr double kSamePlace = 0.1;

}  // namespace

void IouPlusTracker::Update(const std::vector<ObjectDetection>& detections, std::int64_t frame) {
    const Tracks tracks = tracksAt(frame);
    const std::vector<int> matches =
        assignGreedily(costsOf(tracks, detections, [](const auto& track, const auto& detection) {
            return track->Distance(detection);
        }));
    extend(tracks, matches, detections, frame);
    // Asked after `extend`, so matched tracks have already taken their new detections, and those
    // that have just ended still hold their place.
    const auto isTaken = [&](const cv::Rect2d& place) {
        return std::ranges::any_of(
            tracks, [&](const auto& track) { return util::BoxIoU(track->LastBox(), place) > kSamePlace; });
    };
    for (int i = 0; i < std::ssize(detections); ++i) {
        if (mayStart(matches, detections, i) && !isTaken(detections[i].box)) start(detections[i], frame);
    }
}

}  // namespace vexa::mot_impl
