#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace qorm::elasticflow::BlenderUtils {

/// The next level of a pyramid: a box blur and a bilinear halving, which rounds odd sizes up.
[[nodiscard]] cv::Mat PyrDownFast(const cv::Mat& level);

/// Splits an image into so many bands of detail, the finest first, and what is left after them. All are
/// floats.
void BuildLaplacePyramid(const cv::Mat& image, int bands, std::vector<cv::Mat>& pyramid);

}  // namespace qorm::elasticflow::BlenderUtils
