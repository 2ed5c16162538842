/*
 * Reduces a display matrix to an optional transposition and two flips, then applies them in that
 * order.
 */
#include "service/overlay/layers/orientation.h"

#include <cmath>

#include <opencv2/core.hpp>

namespace korva::vcam {

Orientation Orientation::fromDisplayMatrix(const std::int32_t* matrix) {
    const double xFromX = matrix[0], yFromX = matrix[1], xFromY = matrix[3], yFromY = matrix[4];
    if (std::abs(xFromX) >= std::abs(yFromX))
        return {.flipHorizontally = xFromX < 0, .flipVertically = yFromY < 0};
    // The matrix 0, 1, _, -1, 0 gives a transposition and a horizontal flip, together a clockwise
    // quarter turn.
    return {.transposed = true, .flipHorizontally = xFromY < 0, .flipVertically = yFromX < 0};
}

void Orientation::turn(const cv::Mat& stored, cv::Mat& upright) const {
    transposed ? cv::transpose(stored, upright) : stored.copyTo(upright);
    if (flipHorizontally) cv::flip(upright, upright, 1);
    if (flipVertically) cv::flip(upright, upright, 0);
}

}  // namespace korva::vcam
