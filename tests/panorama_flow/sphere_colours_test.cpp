/*
 * Checks that the compensator evens out tiles of different exposure on a whole sphere.
 * unevenlyExposedSphere builds the tiles, blendOf turns them into a panorama, and largestStep
 * measures the edges left in it. MLPCompensator changes the tiles in place, so the blend for
 * comparison has to come before it.
 */
#include <opencv2/imgproc.hpp>

#include "panorama/blend/blend_tools.h"

namespace {

using namespace qorm::elasticflow;

/// 0.16 of it is odd.
constexpr int kWidth = 1206;
constexpr double kScale = 0.16;

/// An evenly lit sphere, taken by rings of tiles whose exposures differ. A tile that goes over the panorama's
/// ends is as wide as the panorama.
WarpedTiles unevenlyExposedSphere(const std::vector<int>& rings) {
    constexpr int kOverlap = 20;
    WarpedTiles tiles;
    tiles.full_pano_w_ = kWidth;
    const cv::Rect pano(0, 0, kWidth, kWidth / 2);
    const int height = pano.height / static_cast<int>(rings.size());
    for (int ring = 0; ring < std::ssize(rings); ++ring) {
        const int width = kWidth / rings[ring];
        for (int i = 0; i < rings[ring]; ++i) {
            const cv::Rect seen(i * width - width / 2 - kOverlap, ring * height - kOverlap,
                                width + 2 * kOverlap, height + 2 * kOverlap);
            cv::Mat mask = cv::Mat::zeros(pano.size(), CV_8U);
            cv::rectangle(mask, seen, 255, cv::FILLED);
            // Drawing is clipped to the mask. In a ring of five, tile 0 starts at -140, so this
            // second rectangle shows its missing part from column 1066 on, and the bounds then
            // span the full width.
            cv::rectangle(mask, seen + cv::Point(kWidth, 0), 255, cv::FILLED);
            const cv::Rect bounds = cv::boundingRect(mask);
            const int level = 110 + 15 * ((i + ring) % 3);
            tiles.warped_imgs_.emplace_back(bounds.size(), CV_8UC3,
                                            cv::Scalar(level, level + 20, level - 20));
            tiles.warped_masks_.push_back(mask(bounds).clone());
            tiles.corners_.push_back(bounds.tl());
            tiles.warped_sizes_.push_back(bounds.size());
        }
    }
    return tiles;
}

cv::Mat blendOf(const WarpedTiles& tiles) {
    cv::Mat pano, mask;
    EXPECT_TRUE(BlendTools::TemplateBlender(tiles, {}, pano, mask).ok());
    return pano;
}

/// The largest difference between pixels that lie a little apart, also over the panorama's ends.
double largestStep(const cv::Mat& pano) {
    cv::Mat ring, steps;
    // The gradient is the largest minus the smallest value within 5 by 5 pixels. The wrapped
    // border lets it compare the first columns with the last.
    cv::copyMakeBorder(pano, ring, 0, 0, 4, 4, cv::BORDER_WRAP);
    cv::morphologyEx(ring, steps, cv::MORPH_GRADIENT, cv::Mat::ones(5, 5, CV_8U));
    return cv::norm(steps, cv::NORM_INF);
}

TEST(SphereColours, AreEvenedOutAllRound) {
    for (const std::vector<int>& rings : {std::vector{5, 8, 5}, {7, 10, 8}, {8, 10, 8}}) {
        WarpedTiles tiles = unevenlyExposedSphere(rings);
        const cv::Mat before = blendOf(tiles);
        ASSERT_TRUE(BlendTools::MLPCompensator(tiles, {}, kScale).ok());
        const cv::Mat after = blendOf(tiles);
        EXPECT_GE(largestStep(before), 15);
        EXPECT_LE(largestStep(after), 3) << tiles.count();
        // Keeps a result from passing that is even but much darker or brighter than before.
        EXPECT_LT(cv::norm(cv::mean(after) - cv::mean(before), cv::NORM_INF), 4);
    }
}

TEST(SphereColours, BearATileThatShowsNothingAndOneBeyondTheEdge) {
    WarpedTiles tiles = unevenlyExposedSphere({7, 10, 8});
    tiles.warped_masks_[9] = 0;
    // The last tile ends at column 1145 and row 603. The move takes it to 1215 and 612, past the
    // panorama's 1206 by 603.
    tiles.corners_.back() += cv::Point(70, 9);
    const cv::Mat blank = tiles.warped_imgs_[9].clone();
    ASSERT_TRUE(BlendTools::MLPCompensator(tiles, {}, kScale).ok());
    EXPECT_EQ(cv::norm(tiles.warped_imgs_[9], blank), 0);
    // The tile's level of 110 has to rise towards 125, the middle of the three levels.
    EXPECT_NEAR(cv::mean(tiles.warped_imgs_.back())[0], 125, 8);
}

}  // namespace
