#pragma once

#include <cstdio>
#include <filesystem>

namespace platform {

/// Opens a file that this process writes and others may read meanwhile. What it held stays with `append`.
/// Null when it can't be opened. Programs that are started don't inherit it.
std::FILE* openLogFile(const std::filesystem::path& path, bool append);

}  // namespace platform
