#pragma once

#include <functional>

namespace qorm::elasticflow {

/// Tells a long step, between its pieces, whether the run was canceled. The step then ends with its work
/// unfinished, which does no harm: a canceled run stays so, and gives no panorama. Any thread may ask.
using StopCheck = std::function<bool()>;

[[nodiscard]] inline bool neverStop() {
    return false;
}

}  // namespace qorm::elasticflow
