#pragma once

#include "panorama/stitch_settings.h"

namespace qorm::elasticflow {

/// The part of an overlap on which the flow is computed. All pictures have one size.
struct OverlapStrip {
    cv::Mat gray;    ///< Of the tile.
    cv::Mat colour;  ///< Of the tile.
    cv::Mat code;    ///< 2 where the panorama shows something too.
};

/// The points of a strip at which the flow is read: a regular grid. In the upper ring of a full sphere, which
/// mostly sees ceiling or sky, only its points on texture.
[[nodiscard]] std::vector<cv::Point> flowGrid(const OverlapStrip& strip, int step,
                                              const StitchSettings& settings);

}  // namespace qorm::elasticflow
