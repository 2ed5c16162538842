#include "loopback_feeder/placeholder.h"

#include <libyuv.h>
#include <png.h>

#include "foundation/paths.h"
#include "foundation/text.h"

namespace korva::vcam {
namespace {

/// Leaves the picture as it is when the file can't be read.
void readScaled(const std::filesystem::path& file, std::vector<std::uint8_t>& bgra, int width, int height) {
    png_image image{.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_file(&image, text::toUtf8(file).c_str())) return;
    image.format = PNG_FORMAT_BGRA;
    std::vector<std::uint8_t> whole(PNG_IMAGE_SIZE(image));
    if (!png_image_finish_read(&image, nullptr, whole.data(), 0, nullptr)) return;
    const int wholeWidth = static_cast<int>(image.width);
    libyuv::ARGBScale(whole.data(), wholeWidth * 4, wholeWidth, static_cast<int>(image.height), bgra.data(),
                      width * 4, width, height, libyuv::kFilterBox);
}

}  // namespace

std::vector<std::byte> readPlaceholder(int width, int height) {
    const std::size_t pixels = static_cast<std::size_t>(width) * height;
    std::vector<std::uint8_t> bgra(pixels * 4);
    readScaled(WinPathUtil::GetPlaceholderImagePath(/*landscape=*/true), bgra, width, height);
    std::vector<std::byte> yuy2(pixels * 2);
    libyuv::ARGBToYUY2(bgra.data(), width * 4, reinterpret_cast<std::uint8_t*>(yuy2.data()), width * 2, width,
                       height);
    return yuy2;
}

}  // namespace korva::vcam
