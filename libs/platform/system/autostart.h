#pragma once

#include <filesystem>
#include <string>

/// Programs that start whenever this user signs in. Each entry has a name that could be a file's.
namespace platform::autostart {

[[nodiscard]] bool add(const std::string& name, const std::filesystem::path& program);
/// Does nothing when there is no such entry.
void remove(const std::string& name);

}  // namespace platform::autostart
