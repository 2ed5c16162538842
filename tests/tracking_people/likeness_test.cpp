/*
 * Tests two measures of likeness between a template and a candidate box, both on a picture of a
 * coat above trousers. The colour measure ignores where in the box a colour is, and the shape
 * measure depends on it, so swapping coat and trousers has opposite results. Both must give 0 when
 * there is nothing to compare.
 */
#include <gmock/gmock.h>

#include "support/networks.h"
#include "support/scripted_trackers.h"
#include "tracking/reid/hsv_corr.h"
#include "tracking/reid/patch_corr.h"

namespace vexa {
namespace {

const cv::Scalar kRed(0, 0, 255);
const cv::Scalar kGreen(0, 255, 0);
const cv::Rect2d kBox(100, 100, 80, 120);

/// A coat above trousers.
cv::Mat dressed(const cv::Scalar& coat, const cv::Scalar& trousers, cv::Point2d place = kBox.tl()) {
    const cv::Size2d half(kBox.width, kBox.height / 2);
    return scripted::picture(
        {{{place, half}, coat}, {{place + cv::Point2d(0, half.height), half}, trousers}});
}

TEST(HSVCorr, ComparesColours) {
    HSVCorr colours;
    // Nothing has been set yet, so this comparison fails, prints a message and counts as no
    // likeness.
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(colours.GetCorr(), 0); }), testing::HasSubstr("calcHist failed"));
    colours.SetTemplate(dressed(kRed, kGreen), kBox);
    const auto likenessOf = [&](const cv::Mat& image, const cv::Rect2d& box) {
        colours.SetCandidate(image, box);
        return colours.GetCorr();
    };
    EXPECT_NEAR(likenessOf(dressed(kGreen, kRed), kBox), 1, 0.01);
    // Half of this box, x -40 to 0, is outside the picture; the visible half has the same share of
    // both colours.
    EXPECT_NEAR(likenessOf(dressed(kRed, kGreen, {-40, 100}), {-40, 100, 80, 120}), 1, 0.01);
    EXPECT_LT(likenessOf(dressed({255, 0, 0}, {0, 255, 255}), kBox), 0);
    // This box ends at x -20, so no part of it is in the picture.
    EXPECT_EQ(likenessOf(dressed(kRed, kGreen), {-100, 100, 80, 120}), 0);
    EXPECT_EQ(likenessOf({}, kBox), 0);

    const cv::Mat black(480, 640, CV_8UC3, cv::Scalar());
    colours.SetTemplate(black, kBox);
    // The boxes differ in size and shape, which must not matter when both hold a single colour.
    EXPECT_EQ(likenessOf(black, {10, 10, 600, 1}), 1);
}

TEST(PatchCorr, ComparesShapesWhereverTheyAreInTheBox) {
    PatchCorr shapes;
    EXPECT_EQ(shapes.GetCorr(), 0);
    shapes.SetTemplate(dressed(kRed, kGreen), kBox);
    const auto likenessOf = [&](const cv::Mat& image, const cv::Rect2d& box) {
        shapes.SetCandidate(image, box);
        return shapes.GetCorr();
    };
    EXPECT_NEAR(likenessOf(dressed(kRed, kGreen), kBox), 1, 1e-4);
    EXPECT_GT(likenessOf(dressed(kRed, kGreen, {110, 105}), kBox), 0.8);
    EXPECT_LT(likenessOf(dressed(kGreen, kRed), kBox), 0.6);
    // Only plain background is in this box, so it has no shape to compare.
    EXPECT_EQ(likenessOf(dressed(kRed, kGreen), {400, 200, 50, 50}), 0);
    EXPECT_EQ(likenessOf(dressed(kRed, kGreen), {1000, 200, 50, 50}), 0);
    EXPECT_EQ(likenessOf(dressed(kRed, kGreen), {}), 0);
}

}  // namespace
}  // namespace vexa
