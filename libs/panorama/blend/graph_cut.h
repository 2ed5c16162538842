#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

#include "panorama/stop_check.h"

namespace qorm::elasticflow {

/// Divides the overlaps of pictures (CV_32FC3) along the lines where their colours differ least: each mask
/// loses what goes to another picture.
void cutAlongSeams(const std::vector<cv::UMat>& images, const std::vector<cv::Point>& corners,
                   std::vector<cv::UMat>& masks, const StopCheck& mustStop = neverStop);

/// A corner in a picture that was scaled.
[[nodiscard]] inline cv::Point scaledCorner(cv::Point corner, double scale) {
    return {cvRound(corner.x * scale), cvRound(corner.y * scale)};
}

}  // namespace qorm::elasticflow
