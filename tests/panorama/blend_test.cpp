#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>
#include <opencv2/stitching/detail/seam_finders.hpp>

#include "panorama/blend/blend_tools.h"
#include "panorama/blend/gain_maps.h"
#include "panorama/blend/graph_cut.h"
#include "panorama/blend/mlp_blender.h"
#include "panorama/blend/result_shape.h"

namespace qorm::elasticflow {
namespace {

using namespace BlenderUtils;
using namespace BlendTools;
using testing::ElementsAre;

struct PlainTile {
    cv::Rect rect;
    int level;
    int weight = 255;
};

WarpedTiles plainTiles(const std::vector<PlainTile>& plain, int type = CV_8UC3) {
    WarpedTiles tiles(static_cast<int>(plain.size()));
    for (int i = 0; i < tiles.count(); ++i) {
        tiles.warped_imgs_[i] = cv::Mat(plain[i].rect.size(), type, cv::Scalar::all(plain[i].level));
        tiles.warped_masks_[i] = cv::Mat(plain[i].rect.size(), CV_8UC1, plain[i].weight);
        tiles.corners_[i] = plain[i].rect.tl();
        tiles.warped_sizes_[i] = plain[i].rect.size();
    }
    return tiles;
}

TEST(TemplateBlender, WeighsTilesByTheirMasksWhereverTheirCornersLie) {
    const std::vector<PlainTile> plain{
        {{-7, 20, 4, 2}, 100}, {{-5, 20, 4, 2}, 200, 85}, {{1, 21, 1, 1}, 50, 0}};
    for (const int type : {CV_8UC3, CV_16UC3, CV_8UC4}) {
        cv::Mat pano, mask, green;
        ASSERT_TRUE(TemplateBlender(plainTiles(plain, type), {}, pano, mask).ok());
        ASSERT_EQ(pano.type(), type);
        cv::extractChannel(pano, green, 1);
        EXPECT_THAT(std::vector<int>(green.row(1)), ElementsAre(100, 100, 125, 125, 200, 200, 255, 255, 255));
        EXPECT_THAT(std::vector<int>(mask.row(1)), ElementsAre(255, 255, 255, 255, 255, 255, 0, 0, 0));
    }
    EXPECT_THAT(PanoPointToFramePoints(plainTiles(plain), {-3, 21}),
                ElementsAre(cv::Point(-1, -1), cv::Point(2, 1), cv::Point(-1, -1)));
}

TEST(TemplateBlender, CutsTheTilesOfAFullSphereToItsFrame) {
    WarpedTiles tiles = plainTiles(std::vector<PlainTile>(18, {{5, 15, 40, 10}, 9}));
    tiles.full_pano_w_ = 40;
    cv::Mat pano, mask;
    ASSERT_TRUE(TemplateBlender(tiles, {}, pano, mask).ok());
    EXPECT_EQ(pano.size(), cv::Size(40, 20));
    EXPECT_EQ(cv::boundingRect(mask), cv::Rect(5, 15, 35, 5));
}

TEST(BlendTools, RefuseScalesAndFormatsThatTheyDoNotKnow) {
    WarpedTiles tiles = plainTiles({{{0, 0, 200, 200}, 100}});
    for (const double scale : {0.009, 0.01, 1.0, 1.0001}) {
        const int expected = scale == 0.01 || scale == 1 ? Status::kOk : Status::kInvalidParam;
        EXPECT_EQ(GraphCutSeamFinder(tiles, {}, scale).code, expected);
        EXPECT_EQ(MLPCompensator(tiles, {}, scale).code, expected);
    }
    cv::Mat pano, mask;
    EXPECT_EQ(MLPCompensator(tiles, {.pixel_format_ = ePixelFormat::YUV420}, 0.1).message,
              "unsupport format:YUV420");
    EXPECT_EQ(TemplateBlender(tiles, {.pixel_format_ = ePixelFormat::GRAY}, pano, mask).message,
              "unsupport format:GRAY");
    EXPECT_EQ(DrawSeamOverlay(tiles, pano, 0.5f).message, "result is empty");
}

TEST(BlendTools, CutWhereTilesAgreeAndEvenOutTheirLevelsAwayFromTheOrigin) {
    WarpedTiles tiles = plainTiles({{{1000, 500, 400, 160}, 100}, {{1200, 500, 400, 160}, 140}});
    tiles.warped_imgs_[0].colRange(200, 260).setTo(0);
    tiles.warped_imgs_[1].colRange(140, 200).setTo(255);
    ASSERT_TRUE(GraphCutSeamFinder(tiles, {}, 0.25).ok());
    cv::Mat pano, mask, overlay = cv::Mat::zeros(160, 600, CV_8UC3);
    ASSERT_TRUE(DrawSeamOverlay(tiles, overlay, 1).ok());
    cv::extractChannel(overlay, mask, 2);
    const cv::Rect seam = cv::boundingRect(mask);
    EXPECT_EQ(seam & cv::Rect(260, 0, 80, 160), seam);
    EXPECT_EQ(seam.height, 160);

    tiles = plainTiles({{{1000, 500, 320, 160}, 100}, {{1280, 500, 320, 160}, 140}});
    ASSERT_TRUE(MLPCompensator(tiles, {}, 0.1).ok() && TemplateBlender(tiles, {}, pano, mask).ok());
    EXPECT_NEAR(pano.at<cv::Vec3b>(80, 20)[0], 120, 3);
    EXPECT_NEAR(pano.at<cv::Vec3b>(80, 580)[0], 120, 3);
}

TEST(BlendTools, BringTilesToOneExposureByWhatTheirSeamsShow) {
    const auto levelsAfter = [](std::vector<int> levels) {
        WarpedTiles tiles = plainTiles({{{0, 0, 80, 60}, levels[0]}, {{60, 0, 80, 60}, levels[1]}});
        tiles.warped_imgs_[0].rowRange(0, 20).setTo(0);     // Somebody stood there.
        tiles.warped_imgs_[1].rowRange(50, 60).setTo(255);  // A lamp, however bright.
        EvenExposures(tiles);
        EXPECT_EQ(cv::mean(tiles.warped_imgs_[1].row(55))[0], 255);
        return std::vector<int>{tiles.warped_imgs_[0].at<cv::Vec3b>(30, 0)[0],
                                tiles.warped_imgs_[1].at<cv::Vec3b>(30, 79)[0]};
    };
    EXPECT_THAT(levelsAfter({100, 144}), ElementsAre(120, 120));
    EXPECT_THAT(levelsAfter({120, 120}), ElementsAre(120, 120));
    EXPECT_THAT(levelsAfter({20, 150}), ElementsAre(20, 150)) << "one lens is covered";
}

TEST(BlendTools, LeaveTheTilesAsTheyAreWhenStopped) {
    WarpedTiles tiles = plainTiles({{{0, 0, 320, 160}, 100}, {{200, 0, 320, 160}, 140}});
    const auto stopped = [] { return true; };
    std::ignore = GraphCutSeamFinder(tiles, {}, 0.25, stopped);
    std::ignore = MLPCompensator(tiles, {}, 0.1, stopped);
    EXPECT_EQ(cv::mean(tiles.warped_masks_[0])[0], 255);
    EXPECT_EQ(cv::mean(tiles.warped_imgs_[0])[0], 100);
}

/// Three pictures of noise, each of which overlaps both others.
struct NoisyPictures {
    NoisyPictures() {
        cv::RNG random(1);
        for (std::size_t i = 0; i < corners.size(); ++i) {
            cv::Mat3f noise(50, 60);
            random.fill(noise, cv::RNG::UNIFORM, 0, 30);
            noise.copyTo(images.emplace_back());
            masks.emplace_back(noise.size(), CV_8UC1, cv::Scalar(255));
        }
    }

    std::vector<cv::Point> corners{{-5, 0}, {30, 4}, {15, 28}};
    std::vector<cv::UMat> images, masks;
};

TEST(GraphCut, PairByPairFindsTheSeamsOfOneSearchOverAll) {
    NoisyPictures ours, atOnce;
    cutAlongSeams(ours.images, ours.corners, ours.masks);
    cv::detail::GraphCutSeamFinder(cv::detail::GraphCutSeamFinder::COST_COLOR)
        .find(atOnce.images, atOnce.corners, atOnce.masks);
    for (std::size_t i = 0; i < ours.masks.size(); ++i)
        EXPECT_EQ(cv::norm(ours.masks[i], atOnce.masks[i]), 0) << i;
}

TEST(GraphCut, StopsAfterThePairThatItIsCutting) {
    NoisyPictures pictures;
    const auto isCut = [&](int i) { return cv::mean(pictures.masks[i])[0] < 255; };
    cutAlongSeams(pictures.images, pictures.corners, pictures.masks, [&] { return isCut(0); });
    EXPECT_TRUE(isCut(1));
    EXPECT_FALSE(isCut(2));
}

TEST(BlendTools, PrepareMasksOfMapResolutionWithoutASearch) {
    WarpedTiles tiles = plainTiles({{{0, 0, 40, 8}, 100}});
    tiles.warped_masks_[0] = (cv::Mat1b(1, 4) << 1, 1, 0, 0);
    ASSERT_TRUE(PrepareBlendMasks(tiles).ok());
    EXPECT_THAT(std::vector<int>(tiles.warped_masks_[0].row(4).colRange(16, 24)),
                ElementsAre(255, 219, 182, 146, 109, 73, 36, 0));
}

/// A picture with its own differences.
std::vector<cv::Mat> componentsOf(const cv::Mat& picture) {
    std::vector<cv::Mat> components{picture};
    for (const cv::Mat& kernel : {cv::Mat(cv::Matx13f(0, -1, 1)), cv::Mat(cv::Matx31f(0, -1, 1)),
                                  cv::Mat(cv::Matx13f(-1, 1, 0)), cv::Mat(cv::Matx31f(-1, 1, 0))}) {
        cv::filter2D(picture, components.emplace_back(), -1, kernel);
    }
    return components;
}

TEST(MlpBlender, FindsThePictureOfItsDifferencesAndLiftsItAboveZero) {
    cv::Mat picture(30, 160, CV_32FC3), out;
    cv::RNG(1).fill(picture, cv::RNG::UNIFORM, 10, 200);
    ASSERT_TRUE(MLPBlender(componentsOf(picture), out).ok());
    EXPECT_LT(cv::norm(out, picture, cv::NORM_INF), 0.1);

    picture.at<cv::Vec3f>(3, 3)[1] = -3.5f;
    ASSERT_TRUE(MLPBlender(componentsOf(picture), out).ok());
    EXPECT_LT(cv::norm(out, picture + cv::Scalar::all(3.5), cv::NORM_INF), 0.1);

    ASSERT_TRUE(MLPBlender(componentsOf(cv::Mat1f(121, 161, 7.f)), out).ok());
    EXPECT_EQ(out.size(), cv::Size(161, 121));
}

TEST(MlpBlender, RefusesComponentsThatDoNotFit) {
    const cv::Mat plane = cv::Mat::zeros(4, 4, CV_32FC3);
    cv::Mat out;
    EXPECT_EQ(MLPBlender(std::vector(4, plane), out).message, "mlp_in.size() != 5");
    EXPECT_EQ(MLPBlender(std::vector(5, cv::Mat(4, 4, CV_32FC4)), out).message,
              "0 == input_cns || 4 == input_cns");
    EXPECT_EQ(MLPBlender({plane, plane, plane, plane, plane.row(0)}, out).code, Status::kInvalidParam);
    EXPECT_TRUE(out.empty());
}

TEST(GainMaps, AreBoundedAndApplyToASamplePlusItsOffset) {
    struct Case {
        int type;
        int level;
        float wanted;
        int result;
    };
    for (const Case& c : {Case{CV_8UC3, 21, 255, 104}, Case{CV_8UC4, 201, 0, 64},
                          Case{CV_8UC3, 250, 400, 255}, Case{CV_16UC3, 1000, 898.4f, 898}}) {
        WarpedTiles tiles = plainTiles({{{0, 0, 40, 40}, c.level}}, c.type);
        const ReducedTile reduced{
            cv::Mat(8, 8, CV_32FC3, cv::Scalar::all(c.level)), cv::Mat::ones(8, 8, CV_8UC1), {}};
        CalcuGainedImages({reduced}, cv::Mat(8, 8, CV_32FC3, cv::Scalar::all(c.wanted)), tiles);
        const cv::Scalar mean = cv::mean(tiles.warped_imgs_[0]);
        EXPECT_NEAR(mean[1], c.result, 1e-6) << c.level;
        EXPECT_NEAR(mean[3], c.type == CV_8UC4 ? c.level : 0, 1e-6);
    }
}

TEST(GainMaps, AreSmoothedInPlaceUnderTheirMask) {
    const auto smoothed = [](auto filter, const cv::Mat& mask) {
        cv::Mat image, first;
        cv::merge(std::vector(3, cv::Mat(cv::Matx14f(12, 0, 0, 24))), image);
        filter(image, mask, 3);
        cv::extractChannel(image, first, 0);
        return std::vector<float>(first);
    };
    EXPECT_THAT(smoothed(MaskedMeanFilter, cv::Mat(cv::Matx<uchar, 1, 4>(1, 1, 1, 0))),
                ElementsAre(6, 2, 1, 1));
    EXPECT_THAT(smoothed(MaskedMeanFilter, cv::Mat::zeros(1, 4, CV_8UC1)), ElementsAre(12, 0, 0, 24));
    EXPECT_EQ(smoothed(WrapMaskedMeanFilter, cv::Mat::ones(1, 4, CV_8UC1))[0], 10);
}

TEST(ResultShape, TheInnerRectangleHasNoGap) {
    const std::pair<cv::Rect, cv::Rect> cases[] = {{{1, 0, 99, 60}, {3, 0, 96, 60}},
                                                   {{20, 10, 70, 40}, {24, 10, 64, 40}},
                                                   {{0, 0, 100, 60}, {0, 0, 96, 60}},
                                                   {{}, {}}};
    for (const auto& [valid, inner] : cases) {
        cv::Mat mask = cv::Mat::zeros(60, 100, CV_8UC1);
        if (!valid.empty()) mask(valid).setTo(255);
        EXPECT_EQ(GetInnerRectRefine(mask, 5, false), inner) << valid;
    }
}

TEST(ResultShape, TheBottomBandGrowsAndIsClearedOnceItIsKnown) {
    cv::Mat pano = cv::Mat::ones(1000, 4, CV_8UC1), mask = pano.clone();
    mask.col(2).rowRange(950, 1000).setTo(0);
    float ratio = 0;
    ASSERT_TRUE(ClearBottomBand(pano, mask, ratio, {}).ok());
    EXPECT_FLOAT_EQ(ratio, 0.075f);
    EXPECT_EQ(cv::boundingRect(pano).height, 1000);
    ASSERT_TRUE(ClearBottomBand(pano, mask, ratio, {}).ok());
    EXPECT_EQ(cv::boundingRect(pano).height, 925);

    mask.col(2).rowRange(501, 1000).setTo(0);
    ratio = 0;
    EXPECT_EQ(ClearBottomBand(pano, mask, ratio, {}).message, "The valid area in result is too small");
    EXPECT_TRUE(ClearBottomBand(pano, mask, ratio, {.require_valid_bottom_ = false}).ok());
}

TEST(RawGain, TakesEachColoursBlackLevelFromItsPlaceInTheCell) {
    cv::Mat pano(1, 1, CV_16UC3, cv::Scalar(100, 100, 900));
    applyRawGain(pano, {.raw_type = isp::RawType::BGGR,
                        .black_level = {200, 500, 0, 0},
                        .white_level = 1000,
                        .wb_gain = {1.5f, 1, 1}});
    EXPECT_EQ(pano.at<cv::Vec3w>(0), cv::Vec3w(150, 200, 1000));
}

}  // namespace
}  // namespace qorm::elasticflow
