#pragma once

#include <vector>

#include "panorama/geometry/tile_cameras.h"

namespace qorm::elasticflow {

/// The part of the projection's plane that the tiles cover, and the place of each tile in it.
struct PanoRange {
    [[nodiscard]] cv::Size size() const { return {pano_w_, pano_h_}; }

    float u_min = 0;
    float u_max = 0;
    float v_min = 0;
    float v_max = 0;

    int pano_w_ = 0;  ///< At map resolution.
    int pano_h_ = 0;
    std::vector<float> col_coords;  ///< The u of each column.
    std::vector<float> row_coords;  ///< The v of each row.

    // By the order of capture. All their numbers are even.
    std::vector<cv::Rect> stitch_rects_;  ///< At map resolution.
    std::vector<cv::Size> tile_sizes_;    ///< At full resolution.
};

/// kUnsupported for an unknown projection and for cameras that are not set up; kException where the
/// projection can't show the layout, or the panorama would be too large. A failure leaves `range` as it was.
Status CalcPanoRange(const TileCameras& cameras, const StitchSettings& settings, PanoRange& range);

}  // namespace qorm::elasticflow
