#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

/// A box around the camera whose walls, floor and ceiling are covered with shapes that never repeat. Pictures
/// of it are BGR.
namespace painted_box {

[[nodiscard]] cv::Mat view(const cv::Matx33f& K, const cv::Matx33f& R, cv::Size size);

/// The whole sphere, twice as wide as high, with the yaw 0 in the middle.
[[nodiscard]] cv::Mat panorama(int width);

/// Each rotation, turned by `degrees` about an axis of its own.
[[nodiscard]] std::vector<cv::Matx33f> jittered(std::vector<cv::Matx33f> rotations, float degrees);

}  // namespace painted_box
