/*
 * Checks the geometry of a full-circle panorama: the rotation of the sphere, the lookup of pixels
 * in a tile and the padding of its two ends. columnNumbers makes each pixel's value its column, so
 * a result tells which columns it was mixed from.
 */
#include "panorama/blend/sphere_wrap.h"

#include <numbers>

#include <opencv2/core.hpp>

namespace {

using namespace qorm::elasticflow::BlenderUtils;

constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;

/// Each pixel holds its column.
cv::Mat3f columnNumbers(cv::Size size) {
    cv::Mat3f image(size);
    image.forEach([](cv::Vec3f& pixel, const int* place) { pixel = cv::Vec3f::all(place[1]); });
    return image;
}

TEST(SphereRotation, TurnsAroundZThenYThenX) {
    cv::Matx33f rotation;
    EulerRotationMatrix(kQuarterTurn, kQuarterTurn, kQuarterTurn, rotation);
    // Quarter turns make the order visible: Z, then Y, then X gives this matrix, while the reverse
    // order has 1 in the middle and -1 at the lower left.
    EXPECT_LT(cv::norm(rotation, cv::Matx33f(0, 0, 1, 0, -1, 0, 1, 0, 0)), 1e-6);
}

TEST(SphereRotation, MapsEachPixelToItsSource) {
    cv::Mat table;
    SphereRotationMap(0, 0, 0, {200, 100}, table);
    // Rows are scaled by 99 / 100, so row 40 is looked up at 39.6, while the column keeps its
    // number.
    EXPECT_LT(cv::norm(table.at<cv::Vec2f>(40, 170), cv::Vec2f(170, 99 * 0.4f)), 0.01);
    EXPECT_NEAR(table.at<cv::Vec2f>(0, 170)[0], 50, 0.01) << "the pole has no direction of its own";

    SphereRotationMap(0, kQuarterTurn, 0, {200, 100}, table);
    EXPECT_LT(cv::norm(table.at<cv::Vec2f>(0, 30), cv::Vec2f(0, 49.5f)), 0.05);
    EXPECT_LT(cv::norm(table.at<cv::Vec2f>(50, 50), cv::Vec2f(50, 49.5f)), 0.05) << "the axis stays";
    EXPECT_TRUE(cv::checkRange(table));
}

TEST(SphereRotation, MovesAPlaneFromItsCornerAndAcrossTheEnds) {
    const cv::Mat2f places =
        (cv::Mat2f(1, 3) << cv::Vec2f(12.5f, 21), cv::Vec2f(109.5f, 21), cv::Vec2f(9, 21));
    cv::Mat plain = columnNumbers({100, 4}), wrapped = plain;
    // Places count from the panorama's origin. Less the corner, 12.5 becomes column 2.5 and 9
    // becomes -1, which lies outside here but is column 99 when the ends are joined.
    RemapIntoFrame(plain, places, {10, 20}, 0, cv::BORDER_CONSTANT);
    RemapIntoFrame(wrapped, places, {10, 20}, 1, cv::BORDER_CONSTANT);
    ASSERT_EQ(plain.size(), places.size());
    EXPECT_FLOAT_EQ(plain.at<cv::Vec3f>(0)[0], 2.5f);
    EXPECT_FLOAT_EQ(wrapped.at<cv::Vec3f>(0)[0], 2.5f);
    EXPECT_FLOAT_EQ(plain.at<cv::Vec3f>(2)[0], 0);
    EXPECT_FLOAT_EQ(wrapped.at<cv::Vec3f>(2)[0], 99);
}

TEST(SphereWrap, PadsEachEndWithTheOtherAndCutsThatOffAgain) {
    const cv::Mat original = columnNumbers({100, 50});
    cv::Mat image = original;
    WrapPadHorizontal(image, image, 0.1f);
    ASSERT_EQ(image.size(), cv::Size(120, 50));
    EXPECT_EQ(cv::norm(image.colRange(0, 10), original.colRange(90, 100)), 0);
    EXPECT_EQ(cv::norm(image.colRange(110, 120), original.colRange(0, 10)), 0);
    ASSERT_TRUE(WrapCropBlend(image));
    EXPECT_LT(cv::norm(image, original, cv::NORM_INF), 1e-4);
}

TEST(SphereWrap, FadesThePaddingIntoTheOtherEnd) {
    cv::Mat image = columnNumbers({120, 50});
    ASSERT_TRUE(WrapCropBlend(image));
    // Of the 120 columns, 10 at each end are padding, so column 0 is half of 10 and half of 110.
    // Column 99 takes 0.55 of its own 109 and 0.45 of 9, which makes 64.
    EXPECT_FLOAT_EQ(image.at<cv::Vec3f>(7, 0)[2], (110 + 10) / 2.f);
    EXPECT_FLOAT_EQ(image.at<cv::Vec3f>(7, 50)[2], 60);
    EXPECT_FLOAT_EQ(image.at<cv::Vec3f>(7, 99)[2], 0.45f * 9 + 0.55f * 109);

    for (const cv::Size unfit : {cv::Size(99, 50), cv::Size(100, 10)}) {
        image = columnNumbers(unfit);
        EXPECT_FALSE(WrapCropBlend(image));
        EXPECT_EQ(image.size(), unfit);
    }
}

}  // namespace
