#pragma once

#include "vision/common/image_format.h"
#include "vision/hands/hand_networks.h"

namespace vexa::bokeh {

/// The square of a frame as an RGB picture with sides of so many pixels, an even number. Nothing else of the
/// frame is looked at. What lies outside it is black.
[[nodiscard]] cv::Mat cutSquare(const cv::Mat& frame, ImageFormat format, const hands::Square& square,
                                int side);

}  // namespace vexa::bokeh
