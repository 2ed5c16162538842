#include "vcam/picture_file.h"

#include <string_view>
#include <vector>

#include <libyuv/convert_argb.h>
#include <libyuv/convert_from_argb.h>
#include <zlib.h>

#include "foundation/files.h"

namespace korva::vcam {
namespace {

std::string bigEndian(std::uint32_t value) {
    std::string bytes;
    for (int shift = 24; shift >= 0; shift -= 8)
        bytes += static_cast<char>(value >> shift);
    return bytes;
}

std::string chunk(std::string_view type, std::string_view data) {
    const std::string content = std::string(type).append(data);
    const auto sum =
        crc32(0, reinterpret_cast<const Bytef*>(content.data()), static_cast<uInt>(content.size()));
    return bigEndian(static_cast<std::uint32_t>(data.size())) + content +
           bigEndian(static_cast<std::uint32_t>(sum));
}

/// Three bytes a pixel: red, green, blue.
std::string encodePng(std::span<const std::uint8_t> pixels, std::uint32_t width, std::uint32_t height) {
    // Each row begins with the number of its filter: none.
    std::string rows;
    const std::size_t rowSize = std::size_t{3} * width;
    for (std::size_t at = 0; at < pixels.size(); at += rowSize)
        rows.append(1, '\0').append(reinterpret_cast<const char*>(&pixels[at]), rowSize);

    uLongf size = compressBound(rows.size());
    std::string packed(size, '\0');
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(rows.data()),
              rows.size(), Z_BEST_SPEED);
    packed.resize(size);

    constexpr std::string_view kEightBitsOfRgb("\x08\x02\0\0\0", 5);
    return "\x89PNG\r\n\x1a\n" +
           chunk("IHDR", bigEndian(width) + bigEndian(height) + std::string(kEightBitsOfRgb)) +
           chunk("IDAT", packed) + chunk("IEND", "");
}

}  // namespace

bool saveYuy2AsPng(std::span<const std::byte> picture, int width, int height,
                   const std::filesystem::path& file) {
    const std::size_t pixels = static_cast<std::size_t>(width) * height;
    if (picture.size() < pixels * 2) return false;
    std::vector<std::uint8_t> argb(pixels * 4);
    std::vector<std::uint8_t> rgb(pixels * 3);
    libyuv::YUY2ToARGB(reinterpret_cast<const std::uint8_t*>(picture.data()), width * 2, argb.data(),
                       width * 4, width, height);
    libyuv::ARGBToRAW(argb.data(), width * 4, rgb.data(), width * 3, width, height);
    return files::replace(
        file, encodePng(rgb, static_cast<std::uint32_t>(width), static_cast<std::uint32_t>(height)));
}

}  // namespace korva::vcam
