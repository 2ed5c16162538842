#pragma once

#include <opencv2/core/mat.hpp>

namespace vexa {

struct ResponsePeak {
    cv::Point place;  ///< The first in the order of the rows, if there are several.
    float height = 0;
    /// The squared height above the lowest value, by the mean square of all values above it. The sharper the
    /// only peak, the more; a flat response gives 0.
    float apce = 0;
};

/// The response is a matrix of floats.
[[nodiscard]] ResponsePeak findPeak(const cv::Mat& response);

}  // namespace vexa
