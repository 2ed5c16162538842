#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

namespace qorm::elasticflow {

/// The columns of a tile that are worth working on: all of them, unless its mask has something at both ends
/// and a wide gap between. That is a tile which runs over the panorama's ends, and is as wide as the
/// panorama. It gives two ranges, each with a margin towards the gap.
[[nodiscard]] std::vector<cv::Range> usedColumns(const cv::Mat& mask);

}  // namespace qorm::elasticflow
