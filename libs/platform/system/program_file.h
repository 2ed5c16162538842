#pragma once

#include <string>
#include <string_view>

namespace platform {

/// This system's file name for a program: "crashpad_handler" stays as it is, or gets ".exe".
[[nodiscard]] std::string programFileName(std::string_view program);

}  // namespace platform
