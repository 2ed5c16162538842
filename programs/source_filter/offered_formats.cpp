/*
 * Describes a mode of the table as a media type and as capabilities, and checks a type that comes
 * back against the table. Both descriptions take their frame time from one helper, so that they
 * agree on the rate.
 */
#include "source_filter/offered_formats.h"

#include <algorithm>
#include <limits>

namespace korva::vcam {

using namespace platform::filter;

namespace {

constexpr std::uint16_t kBitsPerPixel = 16;

std::int64_t frameTimeOf(const VirtualCameraMode& mode) {
    // The fraction is cut off: 10000000 / 30 gives 333333. Dividing back in whole numbers then
    // yields 30 again, whereas 333334 would yield 29.
    return static_cast<std::int64_t>(static_cast<float>(kTicksPerSecond) / mode.framerate);
}

}  // namespace

MediaType mediaTypeOf(const VirtualCameraMode& mode) {
    VideoInfoHeader header{.AvgTimePerFrame = frameTimeOf(mode),
                           .bitmap = {.biSize = sizeof(BitmapInfoHeader),
                                      .biWidth = mode.width,
                                      .biHeight = mode.height,
                                      .biPlanes = 1,
                                      .biBitCount = kBitsPerPixel,
                                      .biCompression = mode.fourcc}};
    // Computed from the header, so its other fields must be filled by now; the sample size below
    // takes it over.
    header.bitmap.biSizeImage = imageSize(header.bitmap);
    MediaType type{.major = kMediaTypeVideo,
                   .subtype = kSubtypeYuy2,
                   .fixedSizeSamples = true,
                   .sampleSize = header.bitmap.biSizeImage};
    type.setVideoInfo(header);
    return type;
}

VideoStreamConfigCaps capabilitiesOf(const VirtualCameraMode& mode) {
    const Size size{mode.width, mode.height};
    const std::int64_t frameTime = frameTimeOf(mode);
    // The first factor is widened so that the whole product is computed in 64 bits. 1920x1080 at
    // 30 gives 995328000, which fits; 3840x2160 gives 3981312000, which is capped at 2147483647.
    const std::int64_t bits =
        std::int64_t{mode.width} * mode.height * kBitsPerPixel * (kTicksPerSecond / frameTime);
    // The bit rate of 4K doesn't fit 32 bits.
    const auto bitRate =
        static_cast<std::int32_t>(std::min<std::int64_t>(bits, std::numeric_limits<std::int32_t>::max()));
    // Smallest and largest values are equal throughout, so an entry stands for exactly one size
    // and rate, with no cropping or scaling to choose.
    return {.guid = kFormatVideoInfo,
            .InputSize = size,
            .MinCroppingSize = size,
            .MaxCroppingSize = size,
            .CropGranularityX = mode.width,
            .CropGranularityY = mode.height,
            .MinOutputSize = size,
            .MaxOutputSize = size,
            .MinFrameInterval = frameTime,
            .MaxFrameInterval = frameTime,
            .MinBitsPerSecond = bitRate,
            .MaxBitsPerSecond = bitRate};
}

bool isOffered(const MediaType& type) {
    const auto header = type.videoInfo();
    // A type without a video header ends here, since the search below dereferences it.
    if (type.major != kMediaTypeVideo || type.subtype != kSubtypeYuy2 || !header) return false;
    return std::ranges::any_of(GetVirtualCameraModes(), [&](const VirtualCameraMode& mode) {
        return mode.width == header->bitmap.biWidth && mode.height == header->bitmap.biHeight;
    });
}

}  // namespace korva::vcam
