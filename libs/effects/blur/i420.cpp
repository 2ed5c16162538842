/*
 * Splits an I420 buffer into its three planes by address alone, and packs the channels of two
 * images into one.
 */
#include "effects/blur/i420.h"

#include <array>

#include <opencv2/core.hpp>

#include "foundation/log.h"

namespace qorm {
namespace {

/// Why two images can't be merged; null when they can.
const char* obstacleToMerging(const cv::Mat& a, const cv::Mat& b) {
    if (a.size() != b.size()) return "a.size() != b.size()";
    if (a.depth() != b.depth()) return "a.depth() != b.depth()";
    // Three channels and one fit, three and two don't.
    if (a.channels() + b.channels() > 4) return "channel_sum > 4";
    return nullptr;
}

}  // namespace

I420Planes::I420Planes(const cv::Mat& buffer) {
    // The planes share the buffer's memory, which must be continuous and outlive them. A buffer
    // 640 wide with 720 rows holds a 640 by 480 picture, with U at byte 307200 and V at 384000.
    const cv::Size size = pictureSizeOfI420(buffer);
    const cv::Size half = size / 2;
    y = cv::Mat(size, CV_8U, buffer.data);
    u = cv::Mat(half, CV_8U, y.data + size.area());
    v = cv::Mat(half, CV_8U, u.data + half.area());
}

cv::Size pictureSizeOfI420(const cv::Mat& buffer) {
    return {buffer.cols, buffer.rows / 3 * 2};
}

bool isI420(const cv::Mat& buffer) {
    return !buffer.empty() && buffer.type() == CV_8UC1 && buffer.isContinuous() && buffer.cols % 2 == 0 &&
           buffer.rows % 3 == 0;
}

cv::Mat MergeImages(const cv::Mat& a, const cv::Mat& b) {
    if (const char* obstacle = obstacleToMerging(a, b)) {
        LOG_E() << "qorm: qorm::MergeImages: " << obstacle;
        return {};
    }
    cv::Mat merged(a.size(), CV_MAKETYPE(a.depth(), a.channels() + b.channels()));
    // Two empty images pass the checks and give an empty result.
    if (!merged.empty()) cv::merge(std::array{a, b}, merged);
    return merged;
}

}  // namespace qorm
