#pragma once

#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>

#include "media/frame_util.h"

/// A photograph of a face under a camera's noise, and places in it at 960 x 540. CMake defines
/// PORTRAIT_FILE.
namespace portrait {

inline const cv::Size kSize(960, 540);
inline const cv::Rect kCheek(455, 222, 30, 24);
inline const cv::Rect kEye(445, 178, 40, 22);
inline const cv::Rect kHair(440, 60, 70, 40);

/// BGR.
inline cv::Mat picture(cv::Size size = kSize) {
    const cv::Mat photo = cv::imread(PORTRAIT_FILE);
    cv::Mat noise(size, CV_8U);
    cv::RNG(1).fill(noise, cv::RNG::UNIFORM, 0, 10);
    cv::cvtColor(noise, noise, cv::COLOR_GRAY2BGR);
    return FrameUtil::FitMat(photo, size) + noise;
}

/// How much fine detail a part of a picture has.
inline double detail(const cv::Mat& part) {
    cv::Mat soft;
    cv::GaussianBlur(part, soft, {}, 1.5);
    return cv::norm(part, soft, cv::NORM_L1) / static_cast<double>(part.total());
}

}  // namespace portrait
