#pragma once

#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

namespace vot {

/// Appends ten planes that tell how well each cell's colours fit ten names, or nothing without a table. The
/// patch is BGR.
///
/// The table is a text file with ten numbers for each of 32768 colours. The first call of the process reads
/// it, and all others use the same.
void ColourNamesFeature(std::vector<cv::Mat>& planes, const cv::Mat& patch, int cellSize,
                        const std::string& tablePath);

}  // namespace vot
