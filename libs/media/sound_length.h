#pragma once

#include <chrono>
#include <filesystem>
#include <optional>

namespace media {

/// How long an MP3 file plays, also one whose writer never finished it. Nothing when it doesn't play.
[[nodiscard]] std::optional<std::chrono::milliseconds> soundLength(const std::filesystem::path& file);

}  // namespace media
