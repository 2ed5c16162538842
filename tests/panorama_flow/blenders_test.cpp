/*
 * Runs the project's multi-band blender and OpenCV's on small synthetic tiles and measures the
 * panorama they return. addTile keeps the four lists of WarpedTiles the same length, and
 * twoTilesOf uses it to cut one scene in two, so that the scene itself is the expected result.
 * Blending may convert the tiles in place, so each successful blend gets newly built ones.
 */
#include <opencv2/imgproc.hpp>

#include "panorama/blend/blend_tools.h"
#include "panorama/blend/laplace_pyramid.h"
#include "panorama_flow/texture.h"

namespace {

using namespace qorm::elasticflow;
using namespace qorm::elasticflow::BlendTools;
using qorm::Status;

cv::Mat colourTexture(cv::Size size) {
    cv::Mat picture;
    cv::merge(std::vector{Texture(size, 1).still(), Texture(size, 2).still(), Texture(size, 3).still()},
              picture);
    return picture;
}

void addTile(WarpedTiles& tiles, const cv::Mat& image, cv::Point corner, int weight = 255) {
    tiles.warped_imgs_.push_back(image);
    tiles.warped_masks_.emplace_back(image.size(), CV_8U, cv::Scalar(weight));
    tiles.corners_.push_back(corner);
    tiles.warped_sizes_.push_back(image.size());
}

/// Two tiles that overlap in the columns 120 to 200 and are cut at 160. They don't begin at (0, 0).
WarpedTiles twoTilesOf(const cv::Mat& scene, int rightBrighterBy = 0) {
    WarpedTiles tiles;
    addTile(tiles, scene.colRange(0, 200).clone(), {-30, 7});
    addTile(tiles, scene.colRange(120, scene.cols) + cv::Scalar::all(rightBrighterBy), {90, 7});
    // The masks meet at scene column 160 without overlapping: the first tile loses its own columns
    // 160 to 200, the second its columns 0 to 40, which are the scene's 120 to 160.
    tiles.warped_masks_[0].colRange(160, 200) = 0;
    tiles.warped_masks_[1].colRange(0, 40) = 0;
    return tiles;
}

using Blender = Status (*)(WarpedTiles&, cv::Mat&, cv::Mat&);
const Blender kOurs = [](WarpedTiles& tiles, cv::Mat& pano, cv::Mat& mask) {
    return MultiBlender(tiles, pano, mask, 5);
};
const Blender kOpenCv = [](WarpedTiles& tiles, cv::Mat& pano, cv::Mat& mask) {
    return BlenderCV(tiles, pano, mask, BlenderMethod::MultiBand);
};

TEST(LaplacePyramid, AddsUpToItsImage) {
    const cv::Mat image = colourTexture({101, 75});
    std::vector<cv::Mat> pyramid;
    BlenderUtils::BuildLaplacePyramid(image, 2, pyramid);
    ASSERT_EQ(pyramid.size(), 3);
    EXPECT_EQ(pyramid[1].size(), cv::Size(51, 38));
    EXPECT_EQ(pyramid[2].size(), cv::Size(26, 19));
    // The last level is the shrunken picture, the others are float differences with a sign. On the
    // way up the level is enlarged and rounded to 8 bits at each step, and still no pixel may
    // differ.
    cv::Mat level;
    pyramid[2].convertTo(level, CV_8U);
    for (const int band : {1, 0}) {
        ASSERT_EQ(pyramid[band].type(), CV_32FC3);
        cv::resize(level, level, pyramid[band].size());
        cv::add(level, pyramid[band], level, cv::noArray(), CV_8U);
    }
    EXPECT_EQ(cv::norm(level, image), 0);
}

TEST(MultiBandBlenders, PutAPictureTogetherAgain) {
    const cv::Mat scene = colourTexture({333, 100});
    // OpenCV's blender computes in whole numbers.
    for (const auto& [blend, meanError] : {std::pair{kOurs, 0.6}, {kOpenCv, 3.}}) {
        WarpedTiles tiles = twoTilesOf(scene);
        cv::Mat pano, mask;
        ASSERT_TRUE(blend(tiles, pano, mask).ok());
        ASSERT_EQ(pano.size(), scene.size());
        // The sum of absolute differences, divided by pixels and by three channels, is the mean
        // error in grey levels.
        EXPECT_LT(cv::norm(pano, scene, cv::NORM_L1) / scene.total() / 3, meanError);
        EXPECT_EQ(cv::countNonZero(mask == 255), scene.total());
    }
}

TEST(MultiBandBlenders, SpreadADifferenceInBrightness) {
    for (const Blender blend : {kOurs, kOpenCv}) {
        WarpedTiles tiles = twoTilesOf(cv::Mat(100, 333, CV_8UC3, cv::Scalar::all(100)), 40);
        cv::Mat pano, mask;
        ASSERT_TRUE(blend(tiles, pano, mask).ok());
        EXPECT_NEAR(pano.at<cv::Vec3b>(50, 0)[1], 100, 2);
        EXPECT_NEAR(pano.at<cv::Vec3b>(50, 332)[1], 140, 2);
        // A bare cut would jump by 40 between two columns. Steps of at most 2 mean that the change
        // takes 20 columns or more.
        EXPECT_LE(cv::norm(pano.colRange(0, 332), pano.colRange(1, 333), cv::NORM_INF), 2);
    }
}

TEST(MultiBandBlenders, FillTheFrameOfAFullSphereAndNoMore) {
    for (const Blender blend : {kOurs, kOpenCv}) {
        WarpedTiles tiles;
        tiles.full_pano_w_ = 256;
        // The tiles start at -3, 13 and so on up to 269, past the right edge at 256, and their
        // rows 64 to 134 pass the bottom at 128, so they have to be clipped on three sides.
        for (int i = 0; i < 18; ++i)
            addTile(tiles, cv::Mat(70, 40, CV_8UC3, cv::Scalar::all(90)), {i * 16 - 3, 64});
        cv::Mat pano, mask;
        ASSERT_TRUE(blend(tiles, pano, mask).ok());
        ASSERT_EQ(pano.size(), cv::Size(256, 128));
        EXPECT_EQ(cv::boundingRect(mask), cv::Rect(0, 64, 256, 64));
        EXPECT_NEAR(pano.at<cv::Vec3b>(127, 255)[0], 90, 3);
    }
}

TEST(MultiBlender, IsAWeightedMeanWhereNoBandIsWantedOrFits) {
    for (const auto& [height, bands] : {std::pair{20, 0}, {1, 10}}) {
        WarpedTiles tiles;
        addTile(tiles, cv::Mat(height, 20, CV_16UC3, cv::Scalar::all(1000)), {});
        // Where both tiles lie, the masks act as weights: (255 * 1000 + 85 * 2000) / 340 = 1250.
        // Column 9 belongs to the first tile alone and stays at 1000.
        addTile(tiles, cv::Mat(height, 20, CV_16UC3, cv::Scalar::all(2000)), {10, 0}, 85);
        cv::Mat pano, mask;
        ASSERT_TRUE(MultiBlender(tiles, pano, mask, bands).ok());
        EXPECT_EQ(pano.at<cv::Vec3w>(0, 9)[2], 1000);
        EXPECT_EQ(pano.at<cv::Vec3w>(0, 10)[2], 1250);
    }
}

TEST(BlenderCV, FeathersFourChannelsAsThree) {
    WarpedTiles tiles = twoTilesOf(cv::Mat(100, 333, CV_8UC4, cv::Scalar(10, 20, 30, 255)));
    cv::Mat pano, mask;
    ASSERT_TRUE(BlenderCV(tiles, pano, mask, BlenderMethod::Feather).ok());
    ASSERT_EQ(pano.type(), CV_8UC3);
    EXPECT_LE(cv::norm(pano.at<cv::Vec3b>(50, 80), cv::Vec3b(10, 20, 30), cv::NORM_INF), 1);
    EXPECT_EQ(tiles.warped_imgs_[1].type(), CV_16SC3);
}

TEST(MultiBandBlenders, RefuseWrongArgumentsBeforeTheyTouchAnything) {
    WarpedTiles tiles = twoTilesOf(colourTexture({333, 100}));
    cv::Mat pano, mask;
    EXPECT_EQ(MultiBlender(tiles, pano, mask, -1).message, "num_bands should >= 0");
    EXPECT_EQ(BlenderCV(tiles, pano, mask, BlenderMethod{2}).code, Status::kUnsupported);
    // The empty tile comes last because it stays in the list. The type check at the end shows that
    // the refused calls left the first tile unconverted.
    addTile(tiles, cv::Mat(), {});
    EXPECT_EQ(MultiBlender(tiles, pano, mask, 5).code, Status::kInvalidParam);
    EXPECT_TRUE(pano.empty());
    EXPECT_EQ(tiles.warped_imgs_[0].type(), CV_8UC3);
}

}  // namespace
