#pragma once

#include <opencv2/core/mat.hpp>

namespace qorm {

/// The planes of an I420 picture that lies in one buffer of height * 3 / 2 rows without padding. They are
/// views: they share the buffer's pixels and must not outlive it.
struct I420Planes {
    explicit I420Planes(const cv::Mat& buffer);

    cv::Mat y;
    cv::Mat u;  ///< Half as wide and half as high as `y`, like `v`.
    cv::Mat v;
};

/// The size of the picture in an I420 buffer.
[[nodiscard]] cv::Size pictureSizeOfI420(const cv::Mat& buffer);
/// Whether the image can be an I420 buffer: one channel of bytes, no padding, a picture of even sides.
[[nodiscard]] bool isI420(const cv::Mat& buffer);

/// Each pixel holds the channels of `a` and then those of `b`, at most four. Empty, and logged, when the two
/// differ in size or depth.
[[nodiscard]] cv::Mat MergeImages(const cv::Mat& a, const cv::Mat& b);

}  // namespace qorm
