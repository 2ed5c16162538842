#pragma once

#include "panorama/feed/flow_matcher.h"

namespace qorm::elasticflow {

/// How a tile is bent so that it fits the panorama.
struct TileWarp {
    /// A tile's maps with this warp on top.
    [[nodiscard]] RemapMaps bend(const RemapMaps& tileMaps) const;

    RemapMaps maps;            ///< Empty if the tile stays as it is.
    bool wraparound_ = false;  ///< The maps are meant for the tile with its halves swapped.
};

/// Fits the warp of the tile at `tile_rect` to its flow points. A tile with too few of them follows the warps
/// of the tiles before it, which `grid_points` collects in the panorama's coordinates.
[[nodiscard]] TileWarp CalcFlowWarpMap(FlowPoints points, cv::Rect tile_rect, const cv::Mat& tile_mask,
                                       PointPairs& grid_points, const StitchSettings& settings,
                                       const StopCheck& mustStop = neverStop);

}  // namespace qorm::elasticflow
