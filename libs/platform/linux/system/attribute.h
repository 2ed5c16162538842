#pragma once

#include <filesystem>
#include <string>

namespace platform {

/// The first line of a file in which the kernel tells one fact; empty when there is none.
[[nodiscard]] std::string readAttribute(const std::filesystem::path& file);

}  // namespace platform
