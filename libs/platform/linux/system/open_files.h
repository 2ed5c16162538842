#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <vector>

namespace platform {

/// The processes other than this one that have a file open which fits. Only the user's own can be seen.
std::vector<std::uint32_t> otherProcessesWith(const std::function<bool(const std::filesystem::path&)>& fits);

}  // namespace platform
