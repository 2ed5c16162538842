#pragma once

#include <cstddef>
#include <vector>

class CameraMessageResponse;

namespace korva::vcam {

/// The reply as one pipe message. A status that is too long for one goes without its path and, if need be,
/// its overlays.
std::vector<std::byte> SerializeReply(CameraMessageResponse& response);

}  // namespace korva::vcam
