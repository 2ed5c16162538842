#pragma once

#include <filesystem>
#include <string>

/// Programs that start whenever this user signs in. Each entry has a name that could be a file's.
namespace platform::autostart {

[[nodiscard]] bool add(const std::string& name, const std::filesystem::path& program);
/// It may be missing.
void remove(const std::string& name);

}  // namespace platform::autostart
