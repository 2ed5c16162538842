#pragma once

#include <array>
#include <string>

#include <opencv2/core/mat.hpp>

#include "vision/tensors/tensor.h"

namespace vexa {

/// Turns an image of bytes into a network's planar input: (value - mean) * normal for each channel.
struct ImageProcess {
    std::string sourceFormat;  ///< The channels by their letters, such as "BGRA".
    std::string destFormat;
    std::array<float, 4> mean;
    std::array<float, 4> normal;

    /// Pixel for pixel, with the image's edge repeated where the tensor is larger. False when the image or
    /// the tensor hasn't the channels of its format.
    [[nodiscard]] bool convert(const cv::Mat& image, const Tensor& input) const;
};

}  // namespace vexa
