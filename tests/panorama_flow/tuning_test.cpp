/*
 * Checks constant tuning tables and colour matrices by the rules they must keep rather than
 * against a second copy. Curves must rise from zero to their top, grids must have their largest
 * weights in given places, and profiles need evenly spaced nodes. Small helpers wrap the tables as
 * OpenCV matrices, so that its range, count and norm functions can do the work.
 */
#include <algorithm>

#include <opencv2/core.hpp>

#include "panorama/isp/coefficient_profile.h"
#include "panorama/isp/color_constants.h"
#include "panorama/isp/default_tuning_table.h"

namespace {

using namespace qorm::isp;
using testing::AnyOf;
using testing::Each;

const DefaultTuningTable& table = kDefaultTuningTable;

// Flat stretches pass, since is_sorted refuses nothing but a fall.
template <class Curve>
bool risesTo(const Curve& curve, int top) {
    return curve.front() == 0 && curve.back() == top && std::is_sorted(curve.begin(), curve.end());
}

template <std::size_t kSide>
cv::Mat matOf(const DefaultTuningTable::Rows<std::uint8_t, kSide, kSide>& grid) {
    // The Mat shares the table's memory, and the cast is there because the constructor takes a
    // plain pointer. Callers must not write through it, as the table is constant.
    return cv::Mat(kSide, kSide, CV_8U, const_cast<std::uint8_t*>(grid[0].data()));
}

cv::Matx33f matrixOf(const ColorMatrix& m) {
    return {m[0][0], m[0][1], m[0][2], m[1][0], m[1][1], m[1][2], m[2][0], m[2][1], m[2][2]};
}

TEST(TuningTable, HasCurvesThatRiseThroughTheirKnots) {
    for (const auto* bank :
         {&table.curve_bank_a, &table.curve_bank_b, &table.curve_bank_c, &table.curve_bank_d}) {
        for (const TuningCurve& each : *bank)
            EXPECT_TRUE(risesTo(each.curve, 65535)) << each.key;
        // The curve with key 1 is the straight line: 257 * 255 = 65535 stretches 8 bits to 16.
        ASSERT_EQ((*bank)[3].key, 1);
        for (int i = 0; i < 256; ++i)
            EXPECT_EQ((*bank)[3].curve[i], 257 * i);
    }
    EXPECT_EQ(table.curve_bank_c[4].curve[128], 33621);
    EXPECT_TRUE(risesTo(table.tone_curves_8bit.curves[0], 255));
    EXPECT_TRUE(risesTo(table.tone_curves_8bit.curves[1], 255));
    EXPECT_TRUE(risesTo(table.tone_curve_14bit.curve, 16383));
    EXPECT_EQ(std::ranges::count(table.level_grid.level_table, 5), 223 - 163 + 1);
}

TEST(TuningTable, HasGridsThatWeighTheCentre) {
    const cv::Mat grid = matOf(table.level_grid.grid), gridB = matOf(table.grid_b.grid);
    // The upper bound of checkRange is exclusive, so from 1 to 2 means that these rows hold
    // nothing but ones.
    EXPECT_TRUE(cv::checkRange(grid.rowRange(0, 5), true, nullptr, 1, 2));
    EXPECT_EQ(cv::countNonZero(grid >= 33), 20);
    // The rectangle has 5 * 4 = 20 cells. As the line above found 20 cells of 33 or more, there
    // are none elsewhere and none is larger.
    EXPECT_EQ(cv::countNonZero(grid(cv::Rect(30, 35, 5, 4)) == 33), 20);
    for (int row = 32; row < 64; ++row)
        EXPECT_THAT((std::array{grid.at<uchar>(row, 0), grid.at<uchar>(row, 63)}), Each(AnyOf(4, 5))) << row;
    EXPECT_TRUE(cv::checkRange(gridB, true, nullptr, 4, 34));
    EXPECT_EQ(cv::countNonZero(gridB == 33), cv::countNonZero(gridB.rowRange(33, 39) == 33));

    const cv::Mat blob = matOf(table.map16.map);
    EXPECT_EQ(cv::countNonZero(blob), cv::countNonZero(blob(cv::Rect(1, 1, 14, 14))));
    EXPECT_EQ(blob.at<uchar>(8, 8), 16);
}

TEST(TuningTable, HasProfilesWithTwoCoefficientsForEachEvenStep) {
    for (const CoefficientProfile* profile :
         {&kProfile0, &kProfile1, &kProfile2, &kProfile3, &kProfile4, &kProfile5}) {
        const std::size_t count = profile == &kProfile1 ? 13 : 11;
        for (const std::vector<double>* list : {&profile->nodes, &profile->coef_a, &profile->coef_b}) {
            ASSERT_EQ(list->size(), count);
            EXPECT_EQ(list->front(), 0);
        }
        // Nodes are even steps from 0 to the last one; with 11 nodes, node 5 is half of the last.
        for (std::size_t i = 0; i < count; ++i)
            EXPECT_NEAR(profile->nodes[i], profile->nodes.back() * i / (count - 1), 1e-12);
    }
}

TEST(ColorConstants, UndoEachOtherAndKeepWhite) {
    const auto check = [](const ColorMatrix& toXyz, const ColorMatrix& back, const ColorVector& white,
                          double error) {
        EXPECT_LT(cv::norm(matrixOf(toXyz) * matrixOf(back) - cv::Matx33f::eye(), cv::NORM_INF), error);
        // Equal parts of red, green and blue must give the white point, so the row sums of the
        // matrix are its coordinates.
        EXPECT_LT(cv::norm(matrixOf(toXyz) * cv::Vec3f::all(1) - cv::Vec3f(white.data()), cv::NORM_INF),
                  1e-6);
    };
    check(kSrgbToXyz, kXyzToSrgb, kWhiteD65, 1e-4);
    check(kProPhotoToXyz, kXyzToProPhoto, kWhiteD50, 1e-5);
}

}  // namespace
