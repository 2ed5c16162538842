#pragma once

#include <string>
#include <vector>

#include "vision/detection/detector.h"

/// Parts of a frame: those that are searched, and the one that is shown when nobody is followed. All but the
/// last lie inside the frame, and are all zero if nothing of them does.
namespace vexa {

[[nodiscard]] cv::Rect squareAround(cv::Point2d centre, double side, cv::Size frame);
/// A square around a box. Its area grows with `expansion`.
[[nodiscard]] cv::Rect ComputeContextRegion(const cv::Rect2d& box, cv::Size frame, double expansion);
/// Where someone may turn up again who was lost in the middle of it. At the frame's edges it moves inwards.
[[nodiscard]] cv::Rect MakeSearchRegion(cv::Point2d centre, double side, cv::Size frame);
/// A quarter of the frame's width and height, in its middle.
[[nodiscard]] cv::Rect2d centredQuarter(cv::Size frame);

/// Replaces `found` by what of one class is in a region of the image, or in all of it if that is empty. The
/// places are those in the whole image. False, with nothing found, if the detector fails.
[[nodiscard]] bool detectIn(Detector& detector, const cv::Mat& image, const cv::Rect& region,
                            const std::string& label, float minScore, std::vector<ObjectDetection>& found);

}  // namespace vexa
