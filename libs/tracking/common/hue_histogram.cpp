#include "tracking/common/hue_histogram.h"

#include <opencv2/imgproc.hpp>

namespace vexa {

cv::Mat NormalizedHueHistogram(const cv::Mat& bgr) {
    if (bgr.empty()) return {};
    cv::Mat hsv;
    cv::cvtColor(bgr, hsv, cv::COLOR_BGR2HSV);
    cv::Mat histogram;
    cv::calcHist(std::vector{hsv}, {0}, {}, histogram, {180}, {0, 180});
    return histogram / static_cast<double>(bgr.total());
}

}  // namespace vexa
