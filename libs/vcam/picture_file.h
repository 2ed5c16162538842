#pragma once

#include <cstddef>
#include <filesystem>
#include <span>

namespace korva::vcam {

/// Writes a picture of the virtual camera as a PNG file. Its rows lie back to back.
[[nodiscard]] bool saveYuy2AsPng(std::span<const std::byte> picture, int width, int height,
                                 const std::filesystem::path& file);

}  // namespace korva::vcam
