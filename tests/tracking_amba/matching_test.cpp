/*
 * Checks the conversion of colours to floating-point grey and HSV, and the correlation score of
 * two samples. The conversions are compared with fixed values. The scores use cut-outs of one
 * random field, so that the part two samples share is known from their shift; both need their
 * spectra computed before they can be scored.
 */
#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "tracking/single/kernels/colours.h"
#include "tracking/single/kernels/correlation_matcher.h"

namespace {

using testing::FloatNear;
using testing::Pointwise;

TEST(Colours, BecomeFloats) {
    struct Case {
        cv::Vec3b bgr;
        float grey;
        cv::Vec3f hsv;
    };
    // Grey is rounded to a whole number, saturation is not: for {10, 40, 20} it is 255 * 30 / 40 =
    // 191.25. Hue is in half degrees, so 330 becomes 165 in the last case.
    for (const Case& colour :
         {Case{{255, 0, 0}, 29, {120, 255, 255}}, Case{{0, 0, 255}, 76, {0, 255, 255}},
          Case{{255, 255, 255}, 255, {0, 0, 255}}, Case{{0, 0, 0}, 0, {0, 0, 0}},
          Case{{10, 40, 20}, 31, {50, 191.25, 40}}, Case{{200, 100, 200}, 141, {150, 127.5, 200}},
          Case{{50, 0, 100}, 36, {165, 255, 100}}}) {
        cv::Mat grey, hsv;
        vexa::BgrToGreyFloat(cv::Mat(2, 3, CV_8UC3, colour.bgr), grey);
        vexa::BgrToHsvFloat(cv::Mat(2, 3, CV_8UC3, colour.bgr), hsv);
        EXPECT_EQ(grey.at<float>(1, 2), colour.grey) << colour.bgr;
        EXPECT_THAT(hsv.at<cv::Vec3f>(1, 2).val, Pointwise(FloatNear(1e-4f), colour.hsv.val)) << colour.bgr;
    }
}

/// A cut-out of a random field, with mean 0 and standard deviation 1.
vexa::CorrelationSample sampleAt(cv::Point corner, cv::Size size) {
    cv::Mat1f field(90, 90);
    // The fixed seed gives the same field in each call, so cut-outs at different corners show the
    // same values where they overlap.
    cv::RNG(3).fill(field, cv::RNG::UNIFORM, 0, 1);
    const cv::Mat1f cut = field({corner, size});
    cv::Scalar mean, deviation;
    cv::meanStdDev(cut, mean, deviation);
    return {.grey = (cut - mean[0]) / deviation[0]};
}

TEST(CorrelationMatcher, ForgivesShiftsOfUpToHalfTheSize) {
    const auto score = [](cv::Size size, cv::Point shift) {
        vexa::CorrelationMatcher matcher(size);
        vexa::CorrelationSample a = sampleAt({30, 30}, size);
        vexa::CorrelationSample b = sampleAt(cv::Point(30, 30) + shift, size);
        matcher.ComputeSpectra(a);
        matcher.ComputeSpectra(b);
        return matcher.Score(a, b);
    };
    const cv::Size size(31, 20);
    for (const cv::Size& any : {size, cv::Size(1, 20), cv::Size(31, 1)})
        EXPECT_NEAR(score(any, {0, 0}), 1, 1e-5) << any;
    // What both show still agrees.
    EXPECT_NEAR(score(size, {10, 0}), 21.0 / 31, 0.08);
    EXPECT_NEAR(score(size, {-4, 5}), 27.0 / 31 * 15 / 20, 0.08);
    // 11 of 31 columns still agree, about 0.35, but a shift of 20 is more than half the width and
    // must not be found.
    EXPECT_LT(score(size, {20, 0}), 0.2);
}

}  // namespace
