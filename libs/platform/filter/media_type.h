#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/system/guid.h"

/// How a filter and an application describe a picture to each other. Times count 100 ns.
namespace platform::filter {

inline constexpr Guid kMediaTypeVideo = guid("{73646976-0000-0010-8000-00AA00389B71}");
inline constexpr Guid kSubtypeYuy2 = guid("{32595559-0000-0010-8000-00AA00389B71}");
inline constexpr Guid kFormatVideoInfo = guid("{05589F80-C356-11CE-BF01-00AA0055595A}");

inline constexpr std::int64_t kTicksPerSecond = 10'000'000;

struct Size {
    std::int32_t width = 0;
    std::int32_t height = 0;
};

struct Rectangle {
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t right = 0;
    std::int32_t bottom = 0;
};

struct BitmapInfoHeader {
    std::uint32_t biSize = 0;
    std::int32_t biWidth = 0;
    std::int32_t biHeight = 0;
    std::uint16_t biPlanes = 0;
    std::uint16_t biBitCount = 0;
    std::uint32_t biCompression = 0;
    std::uint32_t biSizeImage = 0;
    Size pixelsPerMeter;
    std::uint32_t biClrUsed = 0;
    std::uint32_t biClrImportant = 0;
};
static_assert(sizeof(BitmapInfoHeader) == 40);

/// The format block of kFormatVideoInfo.
struct VideoInfoHeader {
    Rectangle source;
    Rectangle target;
    std::uint32_t bitRate = 0;
    std::uint32_t bitErrorRate = 0;
    std::int64_t AvgTimePerFrame = 0;
    BitmapInfoHeader bitmap;
};
static_assert(sizeof(VideoInfoHeader) == 88);

/// The bytes of a picture whose rows are filled up to a multiple of four.
[[nodiscard]] std::uint32_t imageSize(const BitmapInfoHeader& bitmap);

struct MediaType {
    Guid major{};
    Guid subtype{};
    bool fixedSizeSamples = false;
    bool temporalCompression = false;
    std::uint32_t sampleSize = 0;
    Guid formatType{};
    std::vector<std::byte> format;

    /// Nothing when the format block is of another kind, or too short.
    [[nodiscard]] std::optional<VideoInfoHeader> videoInfo() const;
    /// Makes this the format block; the sample size stays.
    void setVideoInfo(const VideoInfoHeader& header);
};

/// What may be varied in one format of a camera.
struct VideoStreamConfigCaps {
    Guid guid{};
    std::uint32_t VideoStandard = 0;
    Size InputSize;
    Size MinCroppingSize;
    Size MaxCroppingSize;
    std::int32_t CropGranularityX = 0;
    std::int32_t CropGranularityY = 0;
    std::int32_t CropAlignX = 0;
    std::int32_t CropAlignY = 0;
    Size MinOutputSize;
    Size MaxOutputSize;
    std::int32_t OutputGranularityX = 0;
    std::int32_t OutputGranularityY = 0;
    std::int32_t StretchTapsX = 0;
    std::int32_t StretchTapsY = 0;
    std::int32_t ShrinkTapsX = 0;
    std::int32_t ShrinkTapsY = 0;
    std::int64_t MinFrameInterval = 0;
    std::int64_t MaxFrameInterval = 0;
    std::int32_t MinBitsPerSecond = 0;
    std::int32_t MaxBitsPerSecond = 0;
};
static_assert(sizeof(VideoStreamConfigCaps) == 128);

}  // namespace platform::filter
