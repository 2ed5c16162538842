#pragma once

#include <array>
#include <cstdint>

#include <opencv2/core/types.hpp>

/// From pixels of three bytes to a network's input in one pass: resized, padded, reordered and normalised.
namespace vexa {

struct ResizeU8C3Param {
    enum class Output { Bytes = 0, Floats = 1 };

    /// The rows are shared among so many tasks, at least one.
    int taskCount = 1;
    Output output = Output::Bytes;
    bool alignCorners = false;  ///< The corner pixels of source and target coincide, not their outer edges.
    bool keepRatio = false;     ///< The picture lies in the middle, and `fill` around it.
    bool planar = false;
    bool swap = false;  ///< The first and the third channel change places.
    /// The output is normal * (scale * value - mean). Floats must be normalised, and bytes can't be.
    bool normalize = false;
    float scale = 1;
    std::array<float, 3> mean{};  ///< In the order of the source's channels, like `normal`.
    std::array<float, 3> normal{1, 1, 1};
    int fill = 0;
};

struct ResizeSource {
    const std::uint8_t* pixels;
    cv::Size size;
    int step;  ///< Bytes from row to row.
};

struct ResizeTarget {
    void* pixels;  ///< Planes follow each other. If it is null, planar output goes into `planes`.
    std::array<void*, 3> planes{};
    cv::Size size;
    int step;  ///< Bytes from row to row.
};

/// The part of the target that the source covers: all of it, or its middle in the source's proportions.
[[nodiscard]] cv::Rect contentOf(cv::Size source, cv::Size target, bool keepRatio);

/// Returns 0, or logs why it can't and returns -1 with the target untouched. Any thread may call.
[[nodiscard]] int BilinearResizeU8C3(const ResizeSource& source, const ResizeTarget& target,
                                     const ResizeU8C3Param& param);

namespace util {
/// The same for images whose rows lie without gaps.
[[nodiscard]] int ResizeU8C3(const std::uint8_t* src, void* dst, cv::Size from, cv::Size to,
                             const ResizeU8C3Param& param);
}  // namespace util

}  // namespace vexa
