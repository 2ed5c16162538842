#pragma once

#include <span>
#include <vector>

#include <opencv2/core/types.hpp>

#include "vision/detection/detector_config.h"

namespace vexa::mmdet {

/// A box that isn't finite counts as overlapping every other, so it must be kept out of a suppression.
[[nodiscard]] bool isFinite(const cv::Rect2d& box);

/// Replaces `kept` by the indices of the candidates that score above the threshold and that no better one
/// overlaps too much, best first. A negative threshold throws a cv::Exception.
void suppressOverlaps(const std::vector<cv::Rect2d>& boxes, const std::vector<float>& scores,
                      const DetectorConfig& settings, std::vector<int>& kept);

/// The same, but only candidates of one class suppress each other. Classes are told apart by moving each
/// `classOffset` further to the right, so that should be the width of the model's input; with 0 they are all
/// one. Only the kept boxes are moved back.
void MultiClassNMS(std::vector<cv::Rect2d>& boxes, const std::vector<float>& scores,
                   std::span<const int> classes, int classOffset, const DetectorConfig& settings,
                   std::vector<int>& kept);

}  // namespace vexa::mmdet
