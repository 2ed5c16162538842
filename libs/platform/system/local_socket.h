#pragma once

#include <string>

namespace platform {

/// The name under which a local socket of another library is found on this PC, and on no other simulated one.
[[nodiscard]] std::string localSocketName(const std::string& name);

}  // namespace platform
