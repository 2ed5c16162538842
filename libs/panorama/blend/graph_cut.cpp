#include "panorama/blend/graph_cut.h"

#include <opencv2/stitching/detail/seam_finders.hpp>

namespace qorm::elasticflow {

void cutAlongSeams(const std::vector<cv::UMat>& images, const std::vector<cv::Point>& corners,
                   std::vector<cv::UMat>& masks) {
    constexpr float kTerminalCost = 10000;
    constexpr float kBadRegionPenalty = 1000;
    cv::detail::GraphCutSeamFinder(cv::detail::GraphCutSeamFinder::COST_COLOR, kTerminalCost,
                                   kBadRegionPenalty)
        .find(images, corners, masks);
}

}  // namespace qorm::elasticflow
