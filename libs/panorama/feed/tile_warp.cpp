/*
 * Chooses how a tile is bent and applies that to its maps. A spline is fitted to the tile's own
 * flow points first; if too few are given or survive the fit, nodes that earlier fits left in
 * `grid_points` take their place. Trusted fits add their nodes there, so the result depends on the
 * order of the tiles.
 */
#include "panorama/feed/tile_warp.h"

#include <opencv2/imgproc.hpp>

namespace qorm::elasticflow {
namespace {

constexpr std::size_t kFewestFlowPairs = 16;
constexpr std::size_t kFewestInheritedPairs = 4;

// The stiffness grows with the area: 1000 x 500 pixels give 5000. Lenient bounds are 9 deviations
// in the first pass and 6 after it, strict ones 3 and 2.
SplineOptions splineOptions(cv::Size tile, const StitchSettings& settings) {
    const bool lenient =
        settings.layout.num_images_ == 5 || settings.layout.isFullSphere() || settings.fov_mode_;
    return {
        .lambda = 0.01 * tile.area(), .sigma_scale = lenient ? 3.0 : 1.0, .max_iterations = lenient ? 2 : 10};
}

/// The pairs of earlier tiles that fall into this one, in its own coordinates.
PointPairs inheritedPairs(const PointPairs& gridPoints, cv::Rect rect, const cv::Mat1b& mask) {
    const cv::Point2f origin = rect.tl();
    const cv::Rect2f inside({}, cv::Size2f(rect.size()));
    PointPairs pairs;
    for (const PointPair& node : gridPoints) {
        const PointPair pair{.src = node.src - origin, .dst = node.dst - origin};
        // The bounds come first, since a source outside the tile has no mask pixel to read.
        if (inside.contains(pair.src) && inside.contains(pair.dst) &&
            mask(cvFloor(pair.src.y), cvFloor(pair.src.x)) != 0) {
            pairs.push_back(pair);
        }
    }
    return pairs;
}

}  // namespace

// Reading the tile's maps through the warp joins both into one, with no picture resampled in
// between.
RemapMaps TileWarp::bend(const RemapMaps& tileMaps) const {
    if (maps.empty()) return tileMaps;
    if (!wraparound_) {
        return {maps.read(tileMaps.map_x, cv::INTER_CUBIC, cv::BORDER_REFLECT),
                maps.read(tileMaps.map_y, cv::INTER_CUBIC, cv::BORDER_REFLECT)};
    }
    return {swapHalves(maps.read(swapHalves(tileMaps.map_x), cv::INTER_LINEAR, cv::BORDER_CONSTANT)),
            swapHalves(maps.read(swapHalves(tileMaps.map_y), cv::INTER_LINEAR, cv::BORDER_REFLECT))};
}

TileWarp CalcFlowWarpMap(FlowPoints points, cv::Rect tile_rect, const cv::Mat& tile_mask,
                         PointPairs& grid_points, const StitchSettings& settings, const StopCheck& mustStop) {
    TileWarp warp{.wraparound_ = points.wraparound_};
    const auto fit = [&](PointPairs pairs) {
        const SplineWarp spline = CalcTpsWarpMap(std::move(pairs), tile_rect.size(),
                                                 splineOptions(tile_rect.size(), settings), mustStop);
        warp.maps = spline.maps;
        // Nodes of swapped pictures don't fit the panorama's coordinates, so they aren't passed
        // on. For the same reason such a tile inherits nothing below.
        if (!warp.wraparound_) {
            const cv::Point2f origin = tile_rect.tl();
            for (const PointPair& node : spline.nodes)
                grid_points.push_back({.src = node.src + origin, .dst = node.dst + origin});
        }
        return spline.kept.size();
    };

    if (points.pairs.size() >= kFewestFlowPairs && fit(std::move(points.pairs)) >= kFewestTrustedPairs)
        return warp;
    if (warp.wraparound_) return warp;
    PointPairs inherited = inheritedPairs(grid_points, tile_rect, tile_mask);
    // With fewer inherited pairs, the maps of a weak first fit stay, if there was one.
    if (inherited.size() >= kFewestInheritedPairs) fit(std::move(inherited));
    return warp;
}

}  // namespace qorm::elasticflow
