#pragma once

#include <optional>
#include <span>
#include <vector>

#include "tracking/crowds/people/track_seq.h"
#include "vision/detection/detector.h"

/// What a person's joints tell of his head. They come in COCO's order, and there may be too few or none.
namespace vexa {

struct PersonPose {
    explicit PersonPose(const ObjectDetection& person)
        : box(person.box), keypoints(person.keypoints), scores(person.keypoint_scores) {}
    /// Stays valid until the track is updated.
    explicit PersonPose(const mot_frame::TrackSeq& track)
        : box(track.LastBox()),
          keypoints(track.LastRect().keypoints),
          scores(track.LastRect().keypoint_scores) {}

    cv::Rect2d box;
    std::span<const cv::Point2f> keypoints;
    std::span<const float> scores;
};

/// Whether his head and shoulders are seen.
[[nodiscard]] bool IsPersonPoseReliable(const PersonPose& pose);
/// The head, by the distance of the ears or, from the side, of the shoulders.
[[nodiscard]] std::optional<cv::Rect2d> EstimateHeadBox(const PersonPose& pose);
/// Whether the box holds his nose or the middle between his ears.
[[nodiscard]] bool hasHeadIn(const cv::Rect2d& box, const PersonPose& pose);

/// Of people whose ears are in one place, only the one with the highest score stays.
void dropTwins(std::vector<ObjectDetection>& people);

}  // namespace vexa
