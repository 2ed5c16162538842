#pragma once

#include <cstdint>

namespace vexa {

/// How a frame lies in its matrix of bytes.
enum class ImageFormat : std::int32_t {
    Bgr = 0,   ///< Three channels; a fourth is ignored.
    I420 = 1,  ///< One channel, 3/2 of the picture's rows: the planes Y, U and V, one after another.
};

}  // namespace vexa
