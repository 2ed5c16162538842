#pragma once

#include "panorama/frame_format.h"
#include "panorama/geometry/global_maps.h"

/// Reading a fed frame through a tile's maps.
namespace qorm::elasticflow {

/// cv::remap for NV12, with linear interpolation. The maps have an even size.
[[nodiscard]] cv::Mat RemapNv12(const cv::Mat& src, const RemapMaps& maps, int borderMode);

/// The tile at map resolution with a byte a sample, as the working panorama takes it. NV12 becomes BGR.
Status renderTile(const cv::Mat& frame, const RemapMaps& maps, const FrameFormat& format, int borderMode,
                  cv::Mat& tile);

/// The tile at full resolution, in the frame's own format. Columns far from its mask may stay black.
[[nodiscard]] cv::Mat WarpTileFullRes(const cv::Mat& frame, const TileMaps& tile, const FrameFormat& format,
                                      float map_scale, cv::Size tile_size);

}  // namespace qorm::elasticflow
