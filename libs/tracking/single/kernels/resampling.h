#pragma once

#include <opencv2/core/mat.hpp>

/// Cuts and resizes regions of images. A region may reach outside its image, whose border pixels then go on.
namespace vexa {

/// Resamples the region into `patch`, whose size and type stay as they are. The image holds bytes and has at
/// least the patch's channels. Nothing is allocated for patches of usual size.
void CropResize(const cv::Mat& image, const cv::Rect& region, cv::Mat& patch);
/// The region around a centre, of at least 2 x 2 pixels. A centre far outside is moved until the region
/// touches the image.
void GetSubwindow(const cv::Mat& image, cv::Point2f centre, cv::Size region, cv::Mat& patch);

}  // namespace vexa
