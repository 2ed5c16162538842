#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include <opencv2/core/cvdef.h>

namespace half_float {
/// IEEE 754 half precision. It widens exactly, and narrows to the nearest value, the even one in a tie.
using half = cv::float16_t;
}  // namespace half_float

namespace vexa {

using Shape = std::vector<std::int64_t>;

/// The number of elements; 0 while an extent is still open, which is said by a negative one.
[[nodiscard]] inline std::size_t volumeOf(std::span<const std::int64_t> shape) {
    std::size_t volume = 1;
    for (const std::int64_t extent : shape)
        volume *= extent < 0 ? 0 : extent;
    return volume;
}

enum class ElementType { Float, Half, Other };

/// The order of an image's dimensions: batch N, channels C, height H, width W. NC4HW4 is planes of
/// four interleaved channels each, the last of them filled up.
enum class DimensionType { NHWC = 0, NCHW = 1, NC4HW4 = 2 };

/// An input or output of a network. Its memory belongs to the network.
struct Tensor {
    std::string name;
    ElementType type = ElementType::Float;
    DimensionType dimensionType = DimensionType::NCHW;
    Shape shape;
    std::span<std::byte> memory;  ///< Empty for an output before the first run.

    template <class Element>
    [[nodiscard]] Element* data() const {
        return reinterpret_cast<Element*>(memory.data());
    }
};

}  // namespace vexa
