#pragma once

#include <string_view>

namespace platform {

/// The name that a debugger and a list of processes show for the calling thread. Linux keeps 15 letters of
/// it.
void nameThisThread(std::string_view name);

}  // namespace platform
