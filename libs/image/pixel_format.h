#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>

namespace qorm {

/// Layouts of an image. The name of a packed layout gives the order of a pixel's bytes.
enum class ePixelFormat : std::int32_t {
    RGB24 = 1,
    BGR24,
    BGRA32,
    RGBA32,
    YUV444,  ///< Packed: Y, U, V.
    YUV420,  ///< The Y plane, then the U plane and the V plane at half the width and height (I420).
    YV12,    ///< The same with V before U.
    NV12,    ///< The Y plane, then one plane of U, V pairs at half the width and height.
    NV21,    ///< The same with V, U pairs.
    GRAY,
};

/// The enumerator's name; "UNKNOWN" for any other value.
[[nodiscard]] std::string PixelFormatName(ePixelFormat format);

std::ostream& operator<<(std::ostream& stream, ePixelFormat format);

}  // namespace qorm
