/*
 * Compares cropping with bilinear resizing against a slow reference that computes each pixel in
 * floating point. Random images make a wrong neighbour or weight show up as a large difference.
 * The subwindow test then relies on CropResize: it checks which region is chosen for a centre and
 * a size, not the blending.
 */
#include "tracking/single/kernels/resampling.h"

#include <cmath>
#include <limits>

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

namespace {

cv::Mat noise(cv::Size size, int type) {
    cv::Mat image(size, type);
    cv::RNG(7).fill(image, cv::RNG::UNIFORM, 0, 256);
    return image;
}

/// The image's value between its pixels; outside, the border goes on.
double valueAt(const cv::Mat& image, double x, double y, int channel) {
    const auto pixel = [&](double column, double row) {
        // Clamping the coordinates repeats the outermost pixels without end, so regions may reach
        // far outside the image.
        const int inColumn = std::clamp(static_cast<int>(column), 0, image.cols - 1);
        return image.ptr(std::clamp(static_cast<int>(row), 0, image.rows - 1), inColumn)[channel];
    };
    const double left = std::floor(x);
    const double top = std::floor(y);
    return std::lerp(std::lerp(pixel(left, top), pixel(left + 1, top), x - left),
                     std::lerp(pixel(left, top + 1), pixel(left + 1, top + 1), x - left), y - top);
}

double largestDifference(const cv::Mat& image, const cv::Rect& region, const cv::Mat& patch) {
    double largest = 0;
    for (int y = 0; y < patch.rows; ++y) {
        for (int x = 0; x < patch.cols; ++x) {
            // Pixel centres are mapped onto each other, which is why half a pixel is added before
            // scaling and taken off after. A patch one pixel wide over columns 20 to 28 samples 20
            // + 0.5 * 9 - 0.5 = 24, their middle.
            const double column = region.x + (x + 0.5) * region.width / patch.cols - 0.5;
            const double row = region.y + (y + 0.5) * region.height / patch.rows - 0.5;
            for (int c = 0; c < patch.channels(); ++c)
                largest = std::max(largest, std::abs(valueAt(image, column, row, c) - patch.ptr(y, x)[c]));
        }
    }
    return largest;
}

TEST(CropResize, BlendsNeighboursAndContinuesTheBorder) {
    // The whole image, a part inside it, one that sticks out at the left and top, and one that
    // sticks out at the right and bottom.
    const cv::Rect regions[] = {{0, 0, 61, 47}, {20, 10, 9, 12}, {-30, -8, 50, 20}, {50, 40, 33, 90}};
    for (const int type : {CV_8UC1, CV_8UC3, CV_8UC4}) {
        const cv::Mat whole = noise({70, 50}, type);
        const cv::Mat image = whole({4, 2, 61, 47});  // Its rows have gaps between them.
        for (const cv::Rect& region : regions) {
            for (const cv::Size size : {cv::Size(1, 1), cv::Size(32, 16), cv::Size(300, 80)}) {
                // An image with four channels still gives a patch with three; the fourth is left
                // out.
                cv::Mat patch(size, type == CV_8UC1 ? CV_8UC1 : CV_8UC3);
                vexa::CropResize(image, region, patch);
                EXPECT_LT(largestDifference(image, region, patch), 1.1)
                    << CV_MAT_CN(type) << " channels, " << region << " to " << size;
            }
        }
    }
}

TEST(GetSubwindow, StaysInTouchWithTheImage) {
    struct Case {
        cv::Point2f centre;
        cv::Size size;
        cv::Rect region;
    };
    constexpr float kNowhere = std::numeric_limits<float>::quiet_NaN();
    const cv::Mat image = noise({40, 30}, CV_8UC3);
    // The expected corners agree with the centre rounded up, plus 1, less half the size in whole
    // numbers: 0.4 gives 1 + 1 - 5 = -3. Far-off centres are pulled back until one row or column
    // of the image remains, a NaN goes to the left edge, and sizes below 2 become 2.
    for (const Case& one :
         {Case{{20, 15}, {11, 8}, {16, 12, 11, 8}}, Case{{0.4F, 29.6F}, {11, 8}, {-3, 27, 11, 8}},
          Case{{-1e9F, 1e9F}, {11, 8}, {-10, 29, 11, 8}}, Case{{kNowhere, 15}, {11, 8}, {-10, 12, 11, 8}},
          Case{{10, 10}, {0, 1}, {10, 10, 2, 2}}}) {
        cv::Mat patch(one.region.size(), CV_8UC3);
        cv::Mat expected = patch.clone();
        vexa::GetSubwindow(image, one.centre, one.size, patch);
        // Region and patch have the same size, so nothing is blended and the two must be equal to
        // the last bit.
        vexa::CropResize(image, one.region, expected);
        EXPECT_EQ(cv::norm(patch, expected, cv::NORM_INF), 0) << one.centre;
    }
}

}  // namespace
