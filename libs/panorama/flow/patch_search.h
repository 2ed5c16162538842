#pragma once

#include "panorama/flow/flow_level.h"
#include "panorama/flow/flow_settings.h"

namespace qorm::flow {

/// Finds the level's sparse motion. Each patch starts from the dense motion at its centre, takes the best of
/// its candidates (the initial motion, its neighbours'), and improves that by gradient descent. The level's
/// tensors must be ready. The result doesn't depend on the number of threads.
void searchPatches(FlowLevel& level, const FlowSettings& settings);

}  // namespace qorm::flow
