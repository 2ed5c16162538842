#pragma once

#include <cstdint>
#include <span>
#include <string>

/// A picture of three bytes a pixel (red, green, blue) as a PNG file.
std::string encodePng(std::span<const std::uint8_t> pixels, std::uint32_t width, std::uint32_t height);
