#include "panorama/blend/graph_cut.h"

#include <opencv2/stitching/detail/seam_finders.hpp>

#include "panorama/geometry/used_columns.h"

namespace qorm::elasticflow {

void cutAlongSeams(const std::vector<cv::UMat>& images, const std::vector<cv::Point>& corners,
                   std::vector<cv::UMat>& masks) {
    // The search would spend most of its time in the gap of a tile that runs over the panorama's ends.
    std::vector<cv::UMat> pieces, pieceMasks;
    std::vector<cv::Point> pieceCorners;
    for (std::size_t i = 0; i < images.size(); ++i) {
        const std::vector<cv::Range> used = usedColumns(masks[i].getMat(cv::ACCESS_READ));
        for (const cv::Range& columns : used) {
            pieces.push_back(images[i].colRange(columns));
            pieceMasks.push_back(masks[i].colRange(columns));
            pieceCorners.push_back(corners[i] + cv::Point(columns.start, 0));
        }
    }
    constexpr float kTerminalCost = 10000;
    constexpr float kBadRegionPenalty = 1000;
    cv::detail::GraphCutSeamFinder(cv::detail::GraphCutSeamFinder::COST_COLOR, kTerminalCost,
                                   kBadRegionPenalty)
        .find(pieces, pieceCorners, pieceMasks);
}

}  // namespace qorm::elasticflow
