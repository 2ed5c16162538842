#pragma once

#include "panorama/geometry/remap_maps.h"

namespace qorm::elasticflow {

/// A bilinear cv::remap that resolves 1/256 pixel, as a GPU's sampler does. OpenCV rounds positions to 1/32
/// pixel, which is worth 4 levels on a hard edge; it still serves images that hold neither bytes nor
/// positions. A `result` of the right size and type keeps its memory, which must not be the source's.
void remapFinely(const cv::Mat& source, const RemapMaps& maps, int borderMode, cv::Mat& result);

}  // namespace qorm::elasticflow
