#pragma once

#include <opencv2/core.hpp>

/// Other noise with each call.
inline cv::Mat noiseI420(cv::Size size) {
    cv::Mat frame(size.height * 3 / 2, size.width, CV_8U);
    cv::randu(frame, 0, 256);
    return frame;
}

/// The largest of any sample.
inline double difference(const cv::Mat& one, const cv::Mat& other) {
    return cv::norm(one, other, cv::NORM_INF);
}
