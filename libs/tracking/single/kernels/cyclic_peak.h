#pragma once

#include <cmath>

#include <opencv2/core/mat.hpp>

namespace vexa {

/// A row of floats with a bell curve around its first element, which goes on at the row's end. Its spectrum
/// has no imaginary part.
inline cv::Mat1f cyclicPeak(int length, double sigma) {
    cv::Mat1f row(1, length);
    for (int i = 0; i < length; ++i) {
        const double distance = std::min(i, length - i);
        row(i) = static_cast<float>(std::exp(-distance * distance / (2 * sigma * sigma)));
    }
    return row;
}

}  // namespace vexa
