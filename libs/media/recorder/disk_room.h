#pragma once

#include <filesystem>

namespace media {

/// Whether the disk has so much left that a recording into this folder wouldn't end at once.
[[nodiscard]] bool hasRoomToRecord(const std::filesystem::path& folder);

}  // namespace media
