/*
 * Turns BGR bytes into floats: centred around 0, as grey, or as hue, saturation and value. Each
 * function creates its output at need, and the two written out here go row by row, so that the
 * rows of the input may have gaps between them.
 */
#include "tracking/single/kernels/colours.h"

#include <algorithm>
#include <cstdint>

#include <opencv2/core.hpp>

namespace vexa {
namespace {

/// In degrees.
float hueOf(int blue, int green, int red, int highest, int range) {
    // Grey has no hue, and the division by the range would fail.
    if (range == 0) return 0;
    const auto from = [&](double start, int difference) {
        return static_cast<float>(60.0 * difference / range + start);
    };
    // If two channels tie, either branch gives the same: for blue and green at 200 and red at 0,
    // 240 - 60 and 120 + 60 are both 180.
    if (highest == blue) return from(240, red - green);
    if (highest == green) return from(120, blue - red);
    // Starting from 360 keeps the hue from becoming negative.
    return from(green < blue ? 360 : 0, green - blue);
}

}  // namespace

void centreBytes(const cv::Mat& bytes, cv::Mat& floats) {
    bytes.convertTo(floats, CV_32F, 1 / 255.0, -0.5);
}

void BgrToGreyFloat(const cv::Mat& bgr, cv::Mat& grey) {
    grey.create(bgr.size(), CV_32F);
    for (int y = 0; y < bgr.rows; ++y) {
        const std::uint8_t* in = bgr.ptr(y);
        float* out = grey.ptr<float>(y);
        for (int x = 0; x < bgr.cols; ++x) {
            const int thousandfold = 114 * in[3 * x] + 587 * in[3 * x + 1] + 299 * in[3 * x + 2];
            // The weights add up to 1000, so white stays 255; 500 more rounds to the nearest.
            const int rounded = (thousandfold + 500) / 1000;
            out[x] = static_cast<float>(rounded);
        }
    }
}

void BgrToHsvFloat(const cv::Mat& bgr, cv::Mat& hsv) {
    hsv.create(bgr.size(), CV_32FC3);
    for (int y = 0; y < bgr.rows; ++y) {
        const std::uint8_t* in = bgr.ptr(y);
        float* out = hsv.ptr<float>(y);
        for (int x = 0; x < bgr.cols; ++x, in += 3, out += 3) {
            const auto [lowest, highest] = std::minmax({in[0], in[1], in[2]});
            const int range = highest - lowest;
            out[0] = hueOf(in[0], in[1], in[2], highest, range) * 0.5f;
            out[1] = highest == 0 ? 0 : static_cast<float>(range) * 255 / highest;
            out[2] = highest;
        }
    }
}

}  // namespace vexa
