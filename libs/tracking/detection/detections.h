#pragma once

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

/// The detection that overlaps the box best, the first of equal ones.
[[nodiscard]] BestOverlap findBestOverlap(const std::vector<ObjectDetection>& detections,
                                          const cv::Rect2d& box);

}  // namespace vexa
