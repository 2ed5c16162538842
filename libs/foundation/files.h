#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

/// Files as wholes. What a call can't do it tells in the log.
namespace files {

/// Nothing when the file can't be read; that alone isn't logged, since it often just isn't there.
std::optional<std::string> read(const std::filesystem::path& file);

/// Gives the file new content, and creates its folder if need be. Readers find the old content or the new
/// one, never a part; when it can't be written, the old one stays.
bool replace(const std::filesystem::path& file, std::string_view content);

/// Removes all that is in a folder. Links are removed, never followed; also the folder must not be one.
bool clearFolder(const std::filesystem::path& folder);

}  // namespace files
