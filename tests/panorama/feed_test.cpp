/*
 * Checks how a tile is fitted to the part of a panorama that is already there, from matched points
 * to warp, seam and stored masks. The spline tests need no picture: shiftedPairs makes pairs with
 * a known shift, and distanceFromShift measures how well the maps repeat it. The tests on
 * WrappingTile use a painted scene and take the steps in order: overlapWith, GetFlowPoints2,
 * CalcFlowWarpMap, pasteAlongSeam. CalcFlowWarpMap also leaves pairs in a grid for later calls, so
 * the order of its calls matters.
 */
#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

#include "panorama/feed/flow_grid.h"
#include "panorama/feed/stored_masks.h"
#include "panorama/geometry/tile_cameras.h"
#include "support/painted_box.h"

namespace qorm::elasticflow {
namespace {

const cv::Size kTile(100, 70);

/// Pairs on a grid over the tile, whose sources lie `shift` before their targets.
PointPairs shiftedPairs(cv::Point2f shift) {
    // Targets run row by row from (5, 5) to (95, 65), 7 rows of 10, so pairs[33] is the one at
    // (35, 35).
    PointPairs pairs;
    for (int y = 5; y < kTile.height; y += 10) {
        for (int x = 5; x < kTile.width; x += 10)
            pairs.push_back({.src = cv::Point2f(cv::Point(x, y)) - shift, .dst = cv::Point(x, y)});
    }
    return pairs;
}

/// How far the maps are from moving the whole picture by `shift`.
double distanceFromShift(const RemapMaps& maps, cv::Point2f shift) {
    // A map tells where a pixel is read from: moved by (3, -2), pixel (10, 10) is read at (7, 12),
    // hence the minus.
    const RemapMaps moving = mapsOfFlow(cv::Mat2f(maps.map_x.size(), -shift));
    return std::max(cv::norm(maps.map_x, moving.map_x, cv::NORM_INF),
                    cv::norm(maps.map_y, moving.map_y, cv::NORM_INF));
}

cv::Mat wall(cv::Size size) {
    return painted_box::view(intrinsicMatrixOfView(size, 80), cv::Matx33f::eye(), size);
}

TEST(ThinPlateSpline, DropsAnOutlierAndFollowsTheRest) {
    PointPairs pairs = shiftedPairs({3, -2});
    // With one iteration this pair must go and the other 69 stay; with none, all 70 stay.
    pairs[33].src.x += 25;
    const SplineWarp warp = CalcTpsWarpMap(pairs, kTile, {.lambda = 70, .max_iterations = 1});
    EXPECT_EQ(warp.kept.size(), pairs.size() - 1);
    EXPECT_LT(distanceFromShift(warp.maps, {3, -2}), 1e-3);
    ASSERT_EQ(warp.nodes.size(), 5u * 7);
    EXPECT_EQ(warp.nodes.back().dst, cv::Point2f(96, 64));
    EXPECT_LT(cv::norm(warp.nodes.back().src - cv::Point2f(93, 66)), 1e-3);

    EXPECT_EQ(CalcTpsWarpMap(pairs, kTile, {.lambda = 70, .max_iterations = 0}).kept.size(), pairs.size());
}

TEST(ThinPlateSpline, CanBeStoppedBeforeEachOfItsFits) {
    PointPairs pairs = shiftedPairs({3, -2});
    pairs[33].src.x += 25;
    for (const int fits : {0, 1, 2}) {
        int asked = 0;
        // Says yes from question fits + 1 on. Since the maps must be empty even for fits = 2, the
        // spline has to ask at least three times.
        const auto mustStop = [&] { return ++asked > fits; };
        EXPECT_TRUE(CalcTpsWarpMap(pairs, kTile, {.lambda = 70, .max_iterations = 1}, mustStop).maps.empty())
            << fits;
    }
}

TEST(ThinPlateSpline, BearsTargetsThatCoincideOrLieOnALine) {
    PointPairs pairs = shiftedPairs({3, -2});
    pairs.push_back(pairs.front());
    EXPECT_LT(distanceFromShift(CalcTpsWarpMap(pairs, kTile, {.lambda = 70}).maps, {3, -2}), 1e-3);

    // The ten pairs left all have y = 5. Points on one line leave the affine part of a spline
    // undetermined, so the tile must stay exactly where it is.
    pairs.resize(10);
    const SplineWarp line = CalcTpsWarpMap(pairs, kTile, {.lambda = 70});
    EXPECT_EQ(distanceFromShift(line.maps, {0, 0}), 0);
    EXPECT_TRUE(line.nodes.empty());
}

TEST(TileWarp, OfATileWithoutPairsFollowsItsNeighbourUnlessItWrapsAround) {
    const cv::Mat mask = cv::Mat::ones(kTile, CV_8UC1);
    const StitchSettings settings{.fov_mode_ = true};
    PointPairs grid;
    const auto warpAt = [&](int x, FlowPoints points) {
        return CalcFlowWarpMap(std::move(points), {{x, 10}, kTile}, mask, grid, settings).maps;
    };
    EXPECT_FALSE(warpAt(200, {shiftedPairs({3, -2}), true}).empty());
    EXPECT_TRUE(warpAt(240, {}).empty()) << "a tile that wraps around passes nothing on";
    EXPECT_FALSE(warpAt(200, {shiftedPairs({3, -2})}).empty());
    EXPECT_TRUE(warpAt(240, {.wraparound_ = true}).empty());
    EXPECT_TRUE(warpAt(400, {}).empty());
    // The empty answers just before must not have spoilt the grid: the tile at 240 still takes
    // over the shift of the one at 200, which it overlaps by 60 columns.
    EXPECT_LT(distanceFromShift(warpAt(240, {}), {3, -2}), 1e-2);
}

/// A tile that shows the panorama's scene four pixels to the right, over both of the panorama's ends.
class WrappingTile : public testing::Test {
protected:
    // The panorama gets columns 4 to 403 of the scene and the tile 0 to 399, so a detail at x in
    // the panorama is at x + 4 in the tile. Swapping the halves moves the covered columns 100 to
    // 299 to both ends and leaves the middle empty.
    WrappingTile() {
        cv::Mat mask = cv::Mat::zeros(rect_.size(), CV_8UC1);
        mask.colRange(100, 300).setTo(1);
        const cv::Mat scene = wall({404, 120});
        panorama_.paste({swapHalves(scene.colRange(4, 404)), swapHalves(mask)}, rect_);
        tile_ = {swapHalves(scene.colRange(0, 400)), swapHalves(mask)};
    }

    const StitchSettings settings_{.flow_prealign_ = false};
    // Must be declared before panorama_, which is built from its size.
    const cv::Rect rect_{0, 0, 400, 120};
    WorkingPanorama panorama_{rect_.size(), 3};
    MaskedImage tile_;
};

TEST_F(WrappingTile, IsMatchedAndBentAcrossThem) {
    const FlowPoints points = FlowMatcher(settings_).GetFlowPoints2(panorama_.overlapWith(tile_, rect_, 1));
    EXPECT_TRUE(points.wraparound_);
    ASSERT_GT(points.pairs.size(), 50u);
    const PointPair middle = points.pairs[points.pairs.size() / 2 - 6];
    EXPECT_LT(cv::norm(middle.src - middle.dst - cv::Point2f(4, 0)), 0.3);

    PointPairs grid;
    const TileWarp warp = CalcFlowWarpMap(points, rect_, tile_.mask, grid, settings_);
    const RemapMaps bent = warp.bend(mapsOfFlow(cv::Mat2f::zeros(rect_.size())));
    // Column 398 reads from 398 + 4 = 402, which wraps around at 400 to column 2.
    EXPECT_NEAR(bent.map_x.at<float>(60, 398), 2, 0.3);
    EXPECT_NEAR(bent.map_x.at<float>(60, 10), 14, 0.3);

    const cv::Mat before = panorama_.whole().image.clone();
    const TileCut cut = panorama_.pasteAlongSeam(tile_, rect_, warp, settings_);
    EXPECT_EQ(cv::countNonZero(cut.tileMask.colRange(110, 290)), 0);
    EXPECT_EQ(cv::countNonZero(cut.seamMask > cut.tileMask), 0);
    const cv::Range end(320, 400);
    EXPECT_LT(
        cv::norm(before.colRange(end), panorama_.whole().image.colRange(end), cv::NORM_L1) / (80 * 120 * 3),
        2);
}

TEST_F(WrappingTile, GivesNoPairsWhenStopped) {
    FlowMatcher matcher(settings_, [] { return true; });
    EXPECT_TRUE(matcher.GetFlowPoints2(panorama_.overlapWith(tile_, rect_, 1)).pairs.empty());
}

TEST_F(WrappingTile, GivesNoPairsInAThinOrBlackOverlap) {
    FlowMatcher matcher(settings_);
    // The mask is cloned because copies of a cv::Mat share their pixels, and the whole mask is
    // needed again below.
    MaskedImage thin{tile_.image, tile_.mask.clone()};
    thin.mask.rowRange(20, 120).setTo(0);
    EXPECT_TRUE(matcher.GetFlowPoints2(panorama_.overlapWith(thin, rect_, 1)).pairs.empty());
    panorama_.BlankEarlyOverlap(tile_, rect_);
    EXPECT_TRUE(matcher.GetFlowPoints2(panorama_.overlapWith(tile_, rect_, 1)).pairs.empty());
}

TEST(FlowGrid, InTheUpperRingKeepsToTextureThatIsNotBright) {
    cv::Mat1b gray(120, 360, 100);
    cv::RNG random(1);
    // Both are windows into gray, so filling them changes gray itself. This has to come before
    // strip.colour is made from it.
    cv::Mat dark = gray.colRange(0, 120), bright = gray.colRange(240, 360);
    random.fill(dark, cv::RNG::UNIFORM, 20, 160);
    random.fill(bright, cv::RNG::UNIFORM, 190, 255);
    OverlapStrip strip{.gray = gray, .code = cv::Mat1b(gray.size(), 2)};
    cv::cvtColor(gray, strip.colour, cv::COLOR_GRAY2BGR);
    const auto pointsIn = [&](int code, int step, int firstColumn) {
        return std::ranges::count_if(
            flowGrid(strip, step, {.layout = CaptureLayout(code)}),
            [&](cv::Point point) { return point.x >= firstColumn && point.x < firstColumn + 60; });
    };
    EXPECT_EQ(pointsIn(1026, 9, 150), 4 * 6) << "below the ring";
    EXPECT_EQ(pointsIn(1026, 10, 30), 4 * 6);
    EXPECT_EQ(pointsIn(1026, 10, 150), 0);
    EXPECT_EQ(pointsIn(1026, 10, 270), 0);
    EXPECT_EQ(pointsIn(18, 8, 270), 4 * 6);
    EXPECT_GT(pointsIn(1025, 24, 30), 4 * 4 * 6) << "little texture is read more densely";
}

TEST(StoredMasks, KeepATilesInnerPartAndWhatItsSeamGaveIt) {
    TileCut cut{cv::Mat::ones(kTile, CV_8UC1), cv::Mat::zeros(kTile, CV_8UC1)};
    cut.seamMask.colRange(50, 100).setTo(1);
    WarpedTiles tiles(2);
    StoreSeamMask(tiles, 1, cut, kTile * 2, {});
    const cv::Mat& mask = tiles.warped_masks_[1];
    // The seam gave the right half, where the mask reaches to 2 pixels from the edge. Column 40
    // lies outside that half and keeps just rows 32 to 107, an inset of 32 pixels.
    EXPECT_EQ(cv::boundingRect(mask), cv::Rect(32, 2, 166, 136));
    EXPECT_EQ(cv::boundingRect(mask.col(40)), cv::Rect(0, 32, 1, 76));
}

TEST(StoredMasks, WithoutASeamSearchLetTheNewestTileWin) {
    WarpedTiles tiles(3);
    tiles.stitch_rect_list_ = {{0, 0, 10, 10}, {6, 0, 10, 10}, {4, 8, 10, 10}};
    for (int step = 0; step < 3; ++step)
        StoreNewestMask(tiles, step, cv::Mat::ones(10, 10, CV_8UC1));
    // Tile 1 takes 4 by 10 pixels from tile 0. Tile 2 covers 6 by 2 of tile 0, of which 4 by 2
    // were gone already, so it takes 4 more; from tile 1 it takes 8 by 2.
    EXPECT_EQ(cv::countNonZero(tiles.warped_masks_[0]), 60 - 4);
    EXPECT_EQ(cv::countNonZero(tiles.warped_masks_[1]), 100 - 16);
    EXPECT_EQ(cv::countNonZero(tiles.warped_masks_[2]), 100);
}

}  // namespace
}  // namespace qorm::elasticflow
