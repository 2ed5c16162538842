#pragma once

#include <opencv2/core/mat.hpp>

namespace vexa {

/// The share of each of 180 hues in a BGR picture of bytes: a column of floats that add up to 1. It is empty
/// if the picture is.
[[nodiscard]] cv::Mat NormalizedHueHistogram(const cv::Mat& bgr);

}  // namespace vexa
