/*
 * Checks and converts colour pictures before they reach a network, and tests boxes against the
 * picture's bounds.
 */
#include "tracking/engines/pictures.h"

#include <opencv2/imgproc.hpp>

#include "vision/common/status.h"

namespace vexa::util {

int checkColourImage(const cv::Mat& image) {
    if (image.empty()) return status::kEmptyImage;
    return image.type() == CV_8UC3 || image.type() == CV_8UC4 ? status::kOk : status::kInvalidFormat;
}

cv::Mat toBgr(const cv::Mat& image) {
    // The result shares its pixels with the argument here, so writing to it would change the
    // caller's image.
    if (image.channels() == 3) return image;
    cv::Mat bgr;
    cv::cvtColor(image, bgr, cv::COLOR_BGRA2BGR);
    return bgr;
}

cv::Mat toRgb(const cv::Mat& image) {
    cv::Mat rgb;
    cv::cvtColor(image, rgb, image.channels() == 4 ? cv::COLOR_BGRA2RGB : cv::COLOR_BGR2RGB);
    return rgb;
}

bool IsRoiInside(const cv::Rect& roi, cv::Size image) {
    // Subtracting from the image's size can't overflow as `roi.x + roi.width` could. In an image
    // 100 wide, a box at 90 with width 20 fails because 90 > 80.
    return roi.x >= 0 && roi.y >= 0 && !roi.empty() && roi.x <= image.width - roi.width &&
           roi.y <= image.height - roi.height;
}

}  // namespace vexa::util
