#pragma once

#include <span>

#include <opencv2/core/mat.hpp>

#include "tracking/reid/roireid_context.h"

namespace vexa {

/// The looks of what is in each box, of which the part inside the image counts: a row of unit length. It is
/// zero for a box that shows nothing, and for all of them if the engine fails, which is logged.
[[nodiscard]] cv::Mat ExtractUnitFeatures(const cv::Mat& image, std::span<const cv::Rect2d> boxes,
                                          RoiReID& reid);

}  // namespace vexa
