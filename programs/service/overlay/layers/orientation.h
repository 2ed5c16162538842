#pragma once

#include <cstdint>

#include <opencv2/core/mat.hpp>

namespace korva::vcam {

/// How a picture must be turned to stand upright. Phones store theirs as the sensor lay, and say so.
struct Orientation {
    /// From the nine numbers of one of FFmpeg's display matrices, to the nearest quarter turn.
    [[nodiscard]] static Orientation fromDisplayMatrix(const std::int32_t* matrix);

    [[nodiscard]] bool isUpright() const { return !transposed && !flipHorizontally && !flipVertically; }
    [[nodiscard]] cv::Size uprightSize(cv::Size stored) const {
        return transposed ? cv::Size(stored.height, stored.width) : stored;
    }
    /// `upright` keeps its memory if it has the right size and type; it shares none with `stored`.
    void turn(const cv::Mat& stored, cv::Mat& upright) const;

    bool transposed = false;  ///< The transposition comes before the flips.
    bool flipHorizontally = false;
    bool flipVertically = false;
};

}  // namespace korva::vcam
