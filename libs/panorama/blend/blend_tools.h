#pragma once

#include <vector>

#include "panorama/blend/warped_tiles.h"
#include "panorama/stop_check.h"

/// The steps of a blend, in their order: the masks, the colours, and one of the blenders. Each has a file of
/// its own in this folder.
namespace qorm::elasticflow::BlendTools {

/// Cuts the masks along the least visible lines, which are searched at `seam_scale` (0.01 to 1), and softens
/// their edges.
Status GraphCutSeamFinder(WarpedTiles& tiles, const FrameFormat& format, double seam_scale,
                          const StopCheck& mustStop = neverStop);
/// Without a search: brings the masks to the tiles' sizes and softens their edges.
Status PrepareBlendMasks(WarpedTiles& tiles);

/// Multiplies each tile by one factor, so that neighbours are equally bright where a seam joins them. It
/// knows only tiles with three channels of bytes and leaves others as they are.
void EvenExposures(WarpedTiles& tiles);
/// Evens out colour and exposure, by gains that are found at `mlp_scale` (0.01 to 1).
Status MLPCompensator(WarpedTiles& tiles, const FrameFormat& format, double mlp_scale,
                      const StopCheck& mustStop = neverStop);

// A blender fills `pano` and `mask` with the tiles' blend region. The mask is 255 where a tile has
// contributed.

/// The mean of the tiles, weighted by their masks. Pixels without a tile are 255.
Status TemplateBlender(const WarpedTiles& tiles, const FrameFormat& format, cv::Mat& pano, cv::Mat& mask);
/// Mixes fine detail over a short way and coarse detail over a long one, in at most `num_bands` bands. The
/// tiles have three channels.
Status MultiBlender(const WarpedTiles& tiles, cv::Mat& pano, cv::Mat& mask, int num_bands);

enum class BlenderMethod : unsigned { MultiBand, Feather };
/// One of OpenCV's blenders. It leaves the tiles with three channels of 16 bits.
Status BlenderCV(WarpedTiles& tiles, cv::Mat& pano, cv::Mat& mask, BlenderMethod method);

// For looking into a blend.

/// Tints a blended BGR panorama red where tiles are mixed, by a weight from 0 to 1.
Status DrawSeamOverlay(const WarpedTiles& tiles, cv::Mat& pano, float seam_weight);
/// Where a point lies in each tile; (-1, -1) for the tiles that don't hold it.
[[nodiscard]] std::vector<cv::Point> PanoPointToFramePoints(const WarpedTiles& tiles, cv::Point point);

}  // namespace qorm::elasticflow::BlendTools
