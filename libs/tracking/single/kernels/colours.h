#pragma once

#include <opencv2/core/mat.hpp>

/// The pixels of BGR images in bytes, as floats.
namespace vexa {

/// From -0.5 to 0.5, instead of 0 to 255.
void centreBytes(const cv::Mat& bytes, cv::Mat& floats);
/// From 0 to 255, always whole.
void BgrToGreyFloat(const cv::Mat& bgr, cv::Mat& grey);
/// The hue goes from 0 to 180, the other two to 255. Unlike OpenCV's, none of them is rounded.
void BgrToHsvFloat(const cv::Mat& bgr, cv::Mat& hsv);

}  // namespace vexa
