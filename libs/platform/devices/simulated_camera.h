#pragma once

#include <string_view>

namespace platform {

/// Whether the camera with this display name is a simulated one. It need not be connected any more.
[[nodiscard]] bool isSimulatedCamera(std::string_view displayName);

}  // namespace platform
