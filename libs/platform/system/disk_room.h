#pragma once

#include <cstdint>
#include <filesystem>

namespace platform {

/// Sets room on the disk aside for the bytes from `begin` to `end` of a file, so that writing them later
/// can't fail for lack of it. The file's size stays as it is. False when there isn't as much room; a disk
/// that can't promise anything answers true.
[[nodiscard]] bool reserveDiskRoom(const std::filesystem::path& file, std::uint64_t begin, std::uint64_t end);
/// Gives back the room that was set aside beyond the file's end.
void releaseDiskRoom(const std::filesystem::path& file);
/// Returns when what was written into the file is on the disk, where it outlives a power failure. For a
/// folder: what it lists.
void keepOnDisk(const std::filesystem::path& path);

}  // namespace platform
