#pragma once

#include <opencv2/core/mat.hpp>

namespace vexa {

/// The mean of each 3 x 3 pixels of an image of bytes, mirrored at its edges. It equals `cv::blur`, in a
/// fraction of the time. `smoothed` must be another matrix than `image`.
void smoothen(const cv::Mat& image, cv::Mat& smoothed);

}  // namespace vexa
