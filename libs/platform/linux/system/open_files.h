#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <vector>

namespace platform {

/// The user's processes other than this one that have a file open which fits.
std::vector<std::uint32_t> otherProcessesWith(const std::function<bool(const std::filesystem::path&)>& fits);
/// How many descriptors of such files the user's processes have, this one included.
int countDescriptors(const std::function<bool(const std::filesystem::path&)>& fits);

}  // namespace platform
