/*
 * Turns a pixel format into its name, as a string or straight into a stream.
 */
#include "image/pixel_format.h"

#include <ostream>

namespace qorm {

std::string PixelFormatName(ePixelFormat format) {
    // Must follow the enum's order, which starts at 1: NV12 is 8 and finds entry 7.
    static constexpr const char* kNames[] = {"RGB24",  "BGR24", "BGRA32", "RGBA32", "YUV444",
                                             "YUV420", "YV12",  "NV12",   "NV21",   "GRAY"};
    if (format < ePixelFormat::RGB24 || format > ePixelFormat::GRAY) return "UNKNOWN";
    return kNames[static_cast<int>(format) - static_cast<int>(ePixelFormat::RGB24)];
}

std::ostream& operator<<(std::ostream& stream, ePixelFormat format) {
    return stream << PixelFormatName(format);
}

}  // namespace qorm
