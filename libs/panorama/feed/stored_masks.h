#pragma once

#include "panorama/blend/warped_tiles.h"
#include "panorama/feed/working_panorama.h"

/// The masks that the feed leaves for the blend.
namespace qorm::elasticflow {

/// For a blend that searches seams: the tile's inner part and what its seam gave it, at full resolution.
void StoreSeamMask(WarpedTiles& tiles, int step, const TileCut& cut, cv::Size tile_size,
                   const StitchSettings& settings);

/// For a blend that doesn't: the seam mask itself, which the tiles of earlier steps lose.
void StoreNewestMask(WarpedTiles& tiles, int step, const cv::Mat& seamMask);

}  // namespace qorm::elasticflow
