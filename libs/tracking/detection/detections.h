#pragma once

#include <optional>
#include <string>
#include <vector>

#include "vision/detection/detector.h"

/// What trackers ask of a detector's finds.
namespace vexa {

/// All things of one class in the image. Nothing if the detector fails.
[[nodiscard]] std::vector<ObjectDetection> detectClass(Detector& detector, const cv::Mat& image,
                                                       const std::string& label);

struct BestOverlap {
    std::size_t index = 0;
    double iou = 0;  ///< 0 if nothing overlaps the box. Then the index says nothing.
};

/// A detection whose IoU with a box isn't above this is something else than what the box holds.
inline constexpr double kLeastOverlap = 0.1;

/// The detection that overlaps the box best, the first of equal ones.
[[nodiscard]] BestOverlap findBestOverlap(const std::vector<ObjectDetection>& detections,
                                          const cv::Rect2d& box);

/// Whether the first box has more than 0.3 and less than 3 times the area of the second.
[[nodiscard]] bool isSimilarInSize(const cv::Rect2d& a, const cv::Rect2d& b);

struct NearbySearch {
    float sureScore = 0;   ///< A detection with a higher score may be anywhere if it is the only one.
    double diagonals = 0;  ///< Of the place: how far from it up to five may be. More may be half a diagonal.
};

/// Leaves the detections that may be a lost thing: those of a similar size around its last place. Returns the
/// index of the nearest.
[[nodiscard]] std::optional<std::size_t> keepNearby(std::vector<ObjectDetection>& detections,
                                                    const cv::Rect2d& place, const NearbySearch& search);

}  // namespace vexa
