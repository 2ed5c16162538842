/*
 * Checks which rows of patches are picked for weighting and what the weights do to a patch's
 * distance. The fixture builds a two-level pyramid with its patch tensors; the tests then mark
 * rows on the finest level and read the flags back, per level or combined. Patches are 8 pixels
 * wide and 4 apart, so 64 pixels hold 15 rows of them.
 */
#include <opencv2/core.hpp>

#include "panorama/flow/bilinear.h"
#include "panorama/flow/flow_pyramid.h"
#include "panorama/flow/patch_kernels.h"
#include "panorama/flow/row_selection.h"
#include "panorama_flow/texture.h"

namespace {

using namespace qorm::flow;
using testing::ElementsAre;
using testing::IsEmpty;

std::vector<int> flagged(const RowFlags& flags) {
    std::vector<int> rows;
    for (int row = 0; row < std::ssize(flags); ++row) {
        if (flags[row]) rows.push_back(row);
    }
    return rows;
}

/// Two levels of a picture with 15 rows of patches.
struct WeightedRows : testing::Test {
    // Reads the picture as it is now, so a test has to change it before this call.
    void build(const cv::Mat& second, const std::vector<cv::Mat>& masks = {}) {
        buildLevels({.first = picture, .second = second, .masks = masks}, settings, pyramid);
        for (FlowLevel& level : pyramid)
            computePatchTensors(level, settings.weight_mode);
    }

    FlowSettings settings{
        .finest_scale = 0, .coarsest_scale = 1, .use_weights = true, .keep_row_motion = true};
    cv::Mat picture = Texture({64, 64}).still();
    FlowPyramid pyramid;
    RowSelection rows;
};

TEST_F(WeightedRows, AreThoseWithoutTextureOnEveryLevel) {
    picture.rowRange(22, 42) = 100;
    build(picture);
    rows.buildLevelRowMasks(pyramid);
    EXPECT_THAT(flagged(pyramid[0].weightedRows), IsEmpty());

    rows.markLowWeightRows(pyramid[0], 500);
    rows.buildLevelRowMasks(pyramid);
    // Row r covers pixels 4r to 4r + 7. Rows 6 to 8 lie wholly in the flat band from 22 to 41,
    // while row 5 starts at 20 and row 9 ends at 43.
    EXPECT_THAT(flagged(pyramid[0].weightedRows), ElementsAre(6, 7, 8));
    EXPECT_THAT(flagged(pyramid[1].weightedRows), ElementsAre(2, 3, 4));
}

TEST_F(WeightedRows, AreSmoothedWithThoseOfStripesAndOfLittleMotion) {
    for (int x = 0; x < picture.cols; ++x)
        picture(cv::Rect(x, 0, 1, 10)) = picture(cv::Rect(x, 0, 1, 10)) / 8 + (x / 2 % 2) * 200;
    cv::Mat mask(picture.size(), CV_8U, cv::Scalar(255));
    mask.rowRange(56, 64) = 0;
    mask.colRange(0, 12) = 0;
    build(picture, {mask, mask});
    FlowLevel& finest = pyramid[0];
    finest.sparse.setToZero(finest.grid.patches());
    finest.sparse.x.colRange(2, 15) = -4;
    // Halving leaves row 9 a motion of 2, below the threshold of 3, while its neighbours keep 4.
    finest.sparse.x.row(9) /= 2;

    rows.markAnisotropicRows(finest, 20);
    rows.markLowMotionRows(finest, 3, settings);
    EXPECT_THAT(flagged(rows.combineMedianRows(finest)), ElementsAre(0, 1, 9, 14));
    // Columns 0 and 1 are masked out and have no motion. Counted in a mean, they would lower it to
    // 13 * 4 / 15, about 3.5.
    EXPECT_EQ(rows.rowMotion().at(5), 4) << "patches that are masked out don't count";
}

TEST_F(WeightedRows, CountEachDifferenceByItsPixelsShareOfTheWeight) {
    cv::Mat spotted = picture.clone();
    spotted.at<uchar>(11, 13) ^= 64;
    build(spotted);
    const FlowLevel& level = pyramid[0];
    const cv::Point corner(8, 8);
    const BilinearReader second(level.borderedSecond, corner + cv::Point(level.border, level.border));
    PatchPair pair{.level = level, .corner = corner, .tensor = level.tensor({2, 2}), .second = second};
    const float plain = patchDistanceMeanNorm(pair);
    // One pixel differs by 64. Its square is 4096, and removing the mean takes off 64 * 64 / 64
    // pixels = 64.
    EXPECT_FLOAT_EQ(plain, 64 * 64 - 64);

    pair.weighted = true;
    const double share = level.weights(11, 13) / cv::sum(level.weights(cv::Rect(corner, cv::Size(8, 8))))[0];
    EXPECT_NEAR(patchDistanceMeanNorm(pair) / (plain * share * share), 1, 1e-4);
    // This distance keeps the mean and ignores the weights, so the full square remains.
    EXPECT_FLOAT_EQ(patchDistance(pair), 64 * 64);
}

}  // namespace
