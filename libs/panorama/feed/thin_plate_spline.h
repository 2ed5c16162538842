#pragma once

#include <vector>

#include "panorama/geometry/remap_maps.h"
#include "panorama/stop_check.h"

namespace qorm::elasticflow {

/// What a tile shows at `src` belongs at `dst`.
struct PointPair {
    cv::Point2f src;
    cv::Point2f dst;
};
using PointPairs = std::vector<PointPair>;

struct SplineOptions {
    double lambda = 0;       ///< The stiffness.
    double sigma_scale = 1;  ///< Widens the bounds beyond which a pair is an outlier.
    int max_iterations = 2;  ///< How often outliers are dropped at most.
    int grid_step = 16;      ///< The spline is evaluated at nodes this far apart, and interpolated between.
};

/// A fit that keeps fewer pairs than this says too little about its tile to be passed on to others.
inline constexpr std::size_t kFewestTrustedPairs = 15;

struct SplineWarp {
    RemapMaps maps;    ///< A tile that is read through them shows each pair's `src` at its `dst`.
    PointPairs kept;   ///< The pairs without the outliers, in their order.
    PointPairs nodes;  ///< What the maps do at each node, row by row; none if too few pairs were kept.
};

/// Fits a thin-plate spline to the pairs. Pairs that fix no spline, such as those on one line, bend nothing.
[[nodiscard]] SplineWarp CalcTpsWarpMap(PointPairs pairs, cv::Size size, const SplineOptions& options,
                                        const StopCheck& mustStop = neverStop);

}  // namespace qorm::elasticflow
