/*
 * Checks the geometry that places tiles in a panorama, from single projections up to whole engine
 * runs on a painted box. The path through most of it is that camerasOf sets the field of view and
 * then the camera model, rangeOf derives the tiles' rectangles from those cameras, and
 * computeTileMaps turns both into maps and masks. Results are held against numbers worked out by
 * hand or against a second route to the same answer.
 */
#include <algorithm>
#include <numeric>

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "panorama/engine/elastic_blender_cpu.h"
#include "support/painted_box.h"

namespace qorm::elasticflow {
namespace {

const cv::Size kFrame(640, 360);

// Uses EXPECT, as ASSERT does not compile in a function that returns a value; a failed setup is
// reported and the test goes on.
TileCameras camerasOf(const StitchSettings& settings, cv::Size frame = kFrame, float fov = 67.3f) {
    TileCameras cameras(frame);
    EXPECT_TRUE(cameras.SetORQFov(fov, settings).ok());
    EXPECT_TRUE(cameras.SetupCameraModel(settings.layout).ok());
    return cameras;
}

PanoRange rangeOf(const TileCameras& cameras, const StitchSettings& settings) {
    PanoRange range;
    EXPECT_TRUE(CalcPanoRange(cameras, settings, range).ok());
    return range;
}

TEST(Projection, EachOneLeadsBackToThePixelThatItCameFrom) {
    const cv::Matx33f K = intrinsicMatrixOfView(kFrame, 67.3f);
    const std::vector<cv::Point2f> pixels{{320, 180}, {0, 0}, {639, 100}, {200, 359}};
    // Where the centre pixel lands in each projection when the camera is not turned. In the first,
    // 471.24 is 300 * pi / 2: a quarter turn from the pole at 300 pixels a radian.
    const cv::Point2f ahead[] = {{0, 471.24f}, {0, 0}, {0, 0}, {0, 0}, {150, 150}};
    for (int type = 0; type < 5; ++type) {
        SCOPED_TRACE(type);
        const Projection projection{static_cast<TransformType>(type), 0.8f};
        EXPECT_LT(cv::norm(ProjectPoints(projection, pixels, cv::Matx33f::eye(), K)[0] - ahead[type]), 0.01);

        const cv::Matx33f R = RotationFromAngles(15, -25, 5);
        const std::vector<cv::Point2f> points = ProjectPoints(projection, pixels, R, K);
        for (std::size_t i = 0; i < points.size(); ++i) {
            // One column and one row are passed, so the maps hold a single pixel, the one that
            // should lead back to pixels[i].
            const RemapMaps back = WarpFrame(projection, {&points[i].x, 1}, {&points[i].y, 1}, R, K);
            EXPECT_LT(cv::norm(cv::Point2f(back.map_x.at<float>(0), back.map_y.at<float>(0)) - pixels[i]),
                      0.01);
        }
    }
}

TEST(Projection, ShowsNothingBehindTheCameraOrBeyondItsOwnEdge) {
    const auto xAt = [](const Projection& projection, float u) {
        const float v = 400;
        return WarpFrame(projection, {&u, 1}, {&v, 1}, cv::Matx33f::eye(), cv::Matx33f::eye())
            .map_x.at<float>(0);
    };
    // At 300 pixels a radian, column 900 is 3 radians, or 172 degrees, to the side.
    EXPECT_EQ(xAt({}, 900), kBehindCamera);
    // A Panini picture of distance 2 is widest where the cosine of the yaw is -1/2: 3 * 0.866 /
    // 1.5 = 1.732, times 300 is 519.6, just short of 521.
    EXPECT_EQ(xAt({TransformType::Panini, 2}, 521), kBehindCamera);
}

TEST(Layout, EachOneFeedsEveryTileOnceAndKeepsItWithinThePanorama) {
    const std::pair<int, int> counts[] = {{5, 5},     {7, 7},     {1007, 7},  {1207, 7},
                                          {9, 9},     {1009, 9},  {1109, 9},  {18, 18},
                                          {1018, 18}, {1025, 25}, {1125, 25}, {1026, 26}};
    for (const auto& [code, count] : counts) {
        SCOPED_TRACE(code);
        const StitchSettings settings{.layout = CaptureLayout(code), .map_scale_ = 2.25f};
        std::vector<int> tiles(count);
        std::iota(tiles.begin(), tiles.end(), 0);
        EXPECT_TRUE(std::ranges::is_permutation(settings.layout.feedOrder(), tiles));

        const PanoRange range = rangeOf(camerasOf(settings, {640, 480}), settings);
        ASSERT_EQ(std::ssize(range.stitch_rects_), count);
        // The whole sphere is 2 * pi * 300 by pi * 300 pixels, cut to even numbers. Layouts of 18
        // tiles or more must fill it, and smaller ones must not.
        EXPECT_EQ(range.size() == cv::Size(1884, 942), count >= 18);
        for (const int tile : tiles) {
            const cv::Rect rect = range.stitch_rects_[tile];
            const cv::Size size = range.tile_sizes_[tile];
            // The lowest bit of the combined value is clear only if all six numbers are even.
            EXPECT_EQ((rect.x | rect.y | rect.width | rect.height | size.width | size.height) & 1, 0);
            EXPECT_NEAR(size.width, rect.width * 2.25, 1.5);
            EXPECT_GT(rect.area(), 100 * 100);
        }
    }
}

TEST(Layout, OfNineKeepsItsOuterTilesFromTheMiddleWhereTheyOverlapTooFar) {
    const StitchSettings settings{.layout = CaptureLayout(CaptureLayout::kGrid)};
    const TileCameras cameras = camerasOf(settings, {480, 640}, 80);
    EXPECT_NEAR(cameras.v_overlap_margin_, 0.55 - 25.0 / 80, 1e-6);
    const PanoRange range = rangeOf(cameras, settings);
    // Tile 4 is the middle one of the three by three and must be alone in covering the panorama's
    // centre.
    for (int tile = 0; tile < 9; ++tile)
        EXPECT_EQ(range.stitch_rects_[tile].contains({range.pano_w_ / 2, range.pano_h_ / 2}), tile == 4)
            << tile;
}

TEST(Layout, RowsAndGridsAreStitchedInEachProjectionThatCanShowThem) {
    struct Case {
        int code;
        TransformType type;
        bool wide = false;
    };
    for (const Case& c : {Case{5, TransformType::Spherical, true}, Case{1007, TransformType::Cylindrical},
                          Case{9, TransformType::Plane}, Case{1009, TransformType::Panini},
                          Case{1109, TransformType::Unified}}) {
        SCOPED_TRACE(c.code);
        ElasticBlenderCPU engine(c.code, 320, 240, 1);
        engine.settings().projection.transform_type_ = c.type;
        ASSERT_TRUE(engine.SetORQFov(c.wide ? 100 : 60, c.wide).ok() && engine.Init().ok());
        const TileCameras& cameras = engine.cameras();
        // Feed asks for more input until the last tile, so its answers are ignored here; Blend
        // would fail if a tile were missing.
        for (const int id : engine.blendIds())
            std::ignore =
                engine.Feed(painted_box::view(cameras.cam_ks_[id], cameras.cam_rs_[id], {320, 240}));
        cv::Mat out;
        ASSERT_TRUE(engine.Blend(out, false).ok());
        EXPECT_GT(out.total(), 300u * 200);
        cv::Mat uncovered;
        // Pure white counts as uncovered, which works as long as the painted box itself shows no
        // pure white.
        cv::inRange(out, cv::Scalar::all(255), cv::Scalar::all(255), uncovered);
        EXPECT_EQ(cv::countNonZero(uncovered) > 0, c.code == CaptureLayout::kGridUncropped);
        EXPECT_TRUE(engine.angleMaps().empty());
    }
}

TEST(Layout, OfAFullSphereCanTakeItsScaleFromTheTiles) {
    ElasticBlenderCPU engine(CaptureLayout::kSphereOf26, 1920, 1080, 3);
    engine.settings().auto_scale_ = true;
    ASSERT_TRUE(engine.SetORQFov(67.3f, false).ok());
    // The scale of 3 given above is replaced by the one that makes a panorama of 1884 columns
    // 10240 wide.
    EXPECT_FLOAT_EQ(engine.settings().map_scale_, 10240.f / 1884);
}

TEST(TileMaps, OfAnIdealLensAreThoseOfOneThatHardlyDistorts) {
    const StitchSettings settings{.pitch_offset_ = 10};
    TileCameras cameras = camerasOf(settings);
    const PanoRange range = rangeOf(cameras, settings);
    const TileMaps ideal = computeTileMaps(range, cameras, settings)[2];
    // Too small to move a pixel noticeably, yet not zero, so the lens no longer counts as ideal
    // and both ways of making the maps can be compared.
    cameras.pin_dist_[0] = 1e-9;
    const TileMaps remapped = computeTileMaps(range, cameras, settings)[2];

    EXPECT_LT(cv::norm(ideal.maps.map_x, remapped.maps.map_x, cv::NORM_INF), 0.05);
    EXPECT_LT(cv::norm(ideal.maps.map_y, remapped.maps.map_y, cv::NORM_INF), 0.05);
    EXPECT_LT(cv::countNonZero(ideal.mask != remapped.mask), 20);
}

TEST(TileCameras, AFisheyeLensIsReadByTheAngleOfEachRay) {
    TileCameras cameras({200, 100});
    cameras.fisheye_ = true;
    cameras.fish_f_ = 80;
    cameras.fish_cx_ = 100;
    cameras.fish_cy_ = 50;
    cameras.fish_dist_ = {0.1, 0, 0};
    ASSERT_TRUE(cameras.SetORQFov(90, {}).ok() && cameras.SetupCameraModel(CaptureLayout()).ok());
    const cv::Mat map = cameras.undistortionMap();

    EXPECT_LT(cv::norm(map.at<cv::Point2f>(50, 100) - cv::Point2f(100, 50)), 1e-3);
    const double eighthTurn = CV_PI / 4;  // The ideal camera's focal length is 60.
    // Column 160 is 60 pixels from the centre, so at a focal length of 60 its ray is 45 degrees
    // off the axis. The fisheye then puts it at 100 + 80 * 0.785 * 1.0785, about 167.8. The first
    // coefficient multiplies the angle itself, not its square.
    EXPECT_NEAR(map.at<cv::Point2f>(50, 160).x, 100 + 80 * eighthTurn * (1 + 0.1 * eighthTurn), 1e-3);
}

}  // namespace
}  // namespace qorm::elasticflow
