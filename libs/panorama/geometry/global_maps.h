#pragma once

#include <vector>

#include "panorama/geometry/pano_range.h"

namespace qorm::elasticflow {

/// How a tile's rectangle of the panorama is read from its frame, at map resolution.
struct TileMaps {
    RemapMaps maps;  ///< Beyond the frame's edges they show its mirror image.
    cv::Mat mask;    ///< 1 where the frame has the pixel, else 0.
};

/// The maps of all tiles, by the order of capture.
[[nodiscard]] std::vector<TileMaps> computeTileMaps(const PanoRange& range, const TileCameras& cameras,
                                                    const StitchSettings& settings);

}  // namespace qorm::elasticflow
