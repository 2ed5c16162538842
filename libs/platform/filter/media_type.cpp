#include "platform/filter/media_type.h"

#include <cstdlib>
#include <cstring>
#include <span>

namespace platform::filter {

std::uint32_t imageSize(const BitmapInfoHeader& bitmap) {
    const std::int64_t rowBytes = (std::int64_t{bitmap.biWidth} * bitmap.biBitCount + 31) / 32 * 4;
    return static_cast<std::uint32_t>(rowBytes * std::abs(bitmap.biHeight));
}

std::optional<VideoInfoHeader> MediaType::videoInfo() const {
    if (formatType != kFormatVideoInfo || format.size() < sizeof(VideoInfoHeader)) return std::nullopt;
    VideoInfoHeader header;
    std::memcpy(&header, format.data(), sizeof header);
    return header;
}

void MediaType::setVideoInfo(const VideoInfoHeader& header) {
    const auto bytes = std::as_bytes(std::span(&header, 1));
    formatType = kFormatVideoInfo;
    format.assign(bytes.begin(), bytes.end());
}

}  // namespace platform::filter
