/*
 * Checks that a hue histogram holds shares that add up to one: 30 of 40 columns are red, hue 0,
 * and 10 blue, hue 120 in OpenCV's half degrees.
 */
#include "tracking/common/hue_histogram.h"

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

TEST(NormalizedHueHistogram, HoldsTheShareOfEachHue) {
    cv::Mat picture(10, 40, CV_8UC3, cv::Scalar(0, 0, 200));
    picture.colRange(0, 10) = cv::Scalar(200, 0, 0);
    const cv::Mat1f histogram = vexa::NormalizedHueHistogram(picture);
    ASSERT_EQ(histogram.size(), cv::Size(1, 180));
    EXPECT_FLOAT_EQ(histogram(0), 0.75f);
    EXPECT_FLOAT_EQ(histogram(120), 0.25f);
    EXPECT_TRUE(vexa::NormalizedHueHistogram({}).empty());
}
