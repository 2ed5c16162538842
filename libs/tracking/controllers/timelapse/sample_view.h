#pragma once

#include "tracking/controllers/timelapse/target_looks.h"

namespace vexa {

/// Shows as debug pictures how a target has looked: its samples and the two groups into which they fall, how
/// strong their edges are, how alike they are, and how that went on. Comes when there are enough samples to
/// judge.
void ShowLooks(const TargetLooks& looks);

}  // namespace vexa
