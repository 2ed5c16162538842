#pragma once

#include <filesystem>

namespace platform {

/// From now on any fault or uncaught exception of this process writes one small dump, "<prefix>_<uuid>.dmp",
/// into the folder before the process ends. The folder must exist then.
void writeDumpOnCrash(const std::filesystem::path& folder, const char* prefix);

}  // namespace platform
