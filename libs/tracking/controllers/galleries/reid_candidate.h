#pragma once

#include <optional>
#include <span>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/detection/detector.h"

/// Who may be the target of a controller that knows it by its looks.
namespace vexa {

class RoiReID;

/// Somebody detected, or whatever is in the tracked box.
struct ReIDCandidate {
    [[nodiscard]] bool isDetected() const { return detection.score > 0; }
    [[nodiscard]] bool hasLooks() const;
    [[nodiscard]] bool looksLikeTarget() const { return score >= 1.5f || distanceRatio >= 1.5f; }

    ObjectDetection detection;
    cv::Mat picture;  ///< The part of the image under its box, which isn't copied.
    cv::Mat feature;  ///< A row of unit length, or of zeros if nothing is known of its looks.
    /// How many samples of the target it resembles, less those of others. Up to five count of either.
    float score = 0;
    /// How much farther the nearest sample of somebody else is than the nearest of the target.
    float distanceRatio = 0;
};

/// The first candidate stands for the tracked box. The others are the detections, in their order.
[[nodiscard]] std::vector<ReIDCandidate> BuildCandidates(const cv::Mat& image, const cv::Rect2d& trackedBox,
                                                         const std::vector<ObjectDetection>& detections,
                                                         RoiReID& reid);

/// Whoever looks most like the target, and no less than the tracked box does. Those who overlap that by more
/// than `nearIoU` go before the others.
[[nodiscard]] std::optional<std::size_t> FindNearTrack(std::span<const ReIDCandidate> candidates,
                                                       double nearIoU);
/// Whoever looks most like the target.
[[nodiscard]] std::optional<std::size_t> FindAnywhere(std::span<const ReIDCandidate> candidates);

/// All people in the image with a score above 0.5.
[[nodiscard]] std::vector<ObjectDetection> DetectPeople(Detector& detector, const cv::Mat& image);
/// Thins out a crowd to `most` detections, the largest. All that may be what is in the box stay, and come
/// first.
void ThinOut(std::vector<ObjectDetection>& detections, const cv::Rect2d& box, int most);

}  // namespace vexa
