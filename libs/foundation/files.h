#pragma once

#include <filesystem>
#include <string_view>

/// Where the programs keep their files, and how they write those that others read.
namespace files {

/// The user's folder for all programs of this system. Not created.
std::filesystem::path appData();

/// Gives a file new content, and creates its folder if need be. Readers find the old content or the new one, never a
/// part. False when it can't be written; the old content then stays.
bool replace(const std::filesystem::path& file, std::string_view content);

}  // namespace files
