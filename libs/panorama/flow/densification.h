#pragma once

#include "panorama/flow/flow_level.h"

/// From a motion for each patch to a motion for each pixel.
namespace qorm::flow {

/// Each pixel gets the mean of the sparse motion of the patches that cover it, each weighted by how well it
/// explains that pixel. Where a mask is given and 0, `dense` stays as it is.
void densify(const FlowLevel& level, Motion& dense, const cv::Mat1b& mask = {});

/// Marks the patches' centres on each level, and the pixels from which those of the coarser levels are made.
void buildSamplePoints(FlowPyramid& pyramid);

/// Makes the finest level's sparse motion the initial motion of all levels, at their sample points.
void propagateInitialFlow(FlowPyramid& pyramid);

}  // namespace qorm::flow
