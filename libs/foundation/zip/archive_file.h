#pragma once

#include <filesystem>

#include <minizip/ioapi.h>

namespace zip {

/// File calls for minizip that take a pointer to a std::filesystem::path as the file's name. Its own calls
/// take narrow text, which doesn't reach every file on Windows.
[[nodiscard]] zlib_filefunc64_def fileCallsForPaths();

}  // namespace zip
