#pragma once

#include <string>
#include <vector>

namespace crashpad {

/// Serves the processes that attach until the last one is gone, and sends what they left. Returns the
/// program's exit code.
[[nodiscard]] int HandlerMain(const std::vector<std::string>& arguments);

}  // namespace crashpad
