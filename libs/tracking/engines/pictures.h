#pragma once

#include <opencv2/core/mat.hpp>

/// What the engines ask of the pictures and boxes that they are given.
namespace vexa::util {

/// 0 for BGR or BGRA in bytes, 2 for an empty image, else 3.
[[nodiscard]] int checkColourImage(const cv::Mat& image);

/// Of an image that passes `checkColourImage`. One that is BGR already isn't copied.
[[nodiscard]] cv::Mat toBgr(const cv::Mat& image);
[[nodiscard]] cv::Mat toRgb(const cv::Mat& image);

/// Whether the region has an area and lies wholly in the image.
[[nodiscard]] bool IsRoiInside(const cv::Rect& roi, cv::Size image);

}  // namespace vexa::util
