#pragma once

#include <opencv2/core/mat.hpp>

namespace qorm::bokeh_blur {

/// In what share of an I420 picture's width, from 0 to 1, a screen hangs down from the upper edge to the
/// people, with nothing of the room before it. It has about the colour of the key, which is red, green and
/// blue from 0 to 255. Light and the key's other values make no difference.
[[nodiscard]] double widthOfScreen(const cv::Mat& i420, const cv::Scalar& key);

/// What is narrower is a wall with things on it, or ends in mid-picture.
inline constexpr double kWideScreen = 0.5;

}  // namespace qorm::bokeh_blur
