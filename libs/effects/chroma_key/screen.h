#pragma once

#include <opencv2/core/mat.hpp>

namespace qorm::bokeh_blur {

/// How much of what is behind the people in an I420 picture, from 0 to 1, is a screen: it hangs down from the
/// upper edge, with nothing before it, and has about the colour of the key, which is red, green and blue from
/// 0 to 255. Light and the key's other values make no difference.
[[nodiscard]] double shareOfScreen(const cv::Mat& i420, const cv::Scalar& key);

/// Where it is less there is a wall with things on it, or the screen ends in mid-picture.
inline constexpr double kLeastScreen = 0.55;

}  // namespace qorm::bokeh_blur
