#pragma once

#include <opencv2/core/mat.hpp>

namespace qorm::bokeh_blur {

/// What an I420 picture shows of a screen: it hangs down from the upper edge behind the people, with nothing
/// before it, and has about the colour of the key. Light and the key's other values make no difference.
struct Screen {
    /// How much of what is behind the people it is, from 0 to 1.
    double share = 0;
    /// 1 before the screen and 0 beside it, in few pixels.
    cv::Mat1f front;
    bool isFree = false;  ///< Nobody is before it.
    cv::Scalar yuv;       ///< Its mean colour.
};

/// The key is red, green and blue from 0 to 255.
[[nodiscard]] Screen findScreen(const cv::Mat& i420, const cv::Scalar& key);

/// Where its share is less there is a wall with things on it, or the screen ends in mid-picture.
inline constexpr double kLeastScreen = 0.55;

}  // namespace qorm::bokeh_blur
