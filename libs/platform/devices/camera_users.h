#pragma once

#include <string>
#include <vector>

namespace platform {

/// Names of the other programs that have a camera open now, without our own. Only the user's own programs can
/// be seen on Linux.
[[nodiscard]] std::vector<std::string> programsUsingCameras();

}  // namespace platform
