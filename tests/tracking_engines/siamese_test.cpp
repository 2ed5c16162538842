/*
 * Tests the arithmetic around a siamese tracker without running a network: the weighting window,
 * the anchor boxes, the penalty for changes and the cropping of the search area. The functions are
 * independent of each other, and the expected numbers are small enough to check by hand.
 */
#include "tiny_engines.h"
#include "tracking/single/siamese_utilities.h"

namespace vot {
namespace {

TEST(Siamese, TheWindowRisesFromTheEdgesToTheMiddle) {
    const cv::Mat window = CreateHannWindow({5, 3});
    ASSERT_EQ(window.size(), cv::Size(5, 3));
    // The product of 0, 0.5, 1, 0.5, 0 across and 0, 1, 0 down.
    EXPECT_THAT(std::vector<float>(window.reshape(1, 1)),
                closeTo({0, 0, 0, 0, 0, 0, 0.5f, 1, 0.5f, 0, 0, 0, 0, 0, 0}));
}

TEST(Siamese, AnchorsGoByShapeThenRowThenColumn) {
    const std::vector<CentredBox> anchors = GenerateAnchors(25);
    ASSERT_EQ(anchors.size(), 3125u);
    // There are five shapes with 25 * 25 = 625 places each, 8 pixels apart from -96 to 96. The
    // index is shape * 625 + row * 25 + column, so 1275 = 2 * 625 + 25 is the third shape in row
    // 1, column 0.
    const std::pair<int, CentredBox> expected[] = {{0, {-96, -96, 104, 32}},
                                                   {626, {-88, -96, 88, 40}},
                                                   {1275, {-96, -88, 64, 64}},
                                                   {1875, {-96, -96, 40, 80}},
                                                   {3124, {96, 96, 32, 96}}};
    for (const auto& [index, anchor] : expected)
        EXPECT_EQ(anchors[index], anchor) << index;
}

TEST(Siamese, ChangesOfSizeAndShapeArePunishedAlikeBothWays) {
    const CentredBox boxes[] = {{9, 9, 20, 40}, {0, 0, 40, 80}, {0, 0, 10, 20}, {0, 0, 40, 20}};
    // The factor 254 / 127 = 2 turns the first box into 40 x 80, which is no change. Double or
    // half the size is a change of 2 and gives exp(-0.1 * (2 - 1)). The last box keeps its size
    // but turns the shape from 1:2 to 2:1, a change of 4.
    EXPECT_THAT(ComputePenalty({40, 80}, boxes, 254, {.exemplarSize = 127, .k = 0.1f}),
                closeTo({1, std::exp(-0.1f), std::exp(-0.1f), std::exp(-0.3f)}));
}

TEST(Siamese, TheSubwindowIsBlackOutsideTheImage) {
    const cv::Mat image = (cv::Mat1b(2, 3) << 1, 2, 3, 4, 5, 6);
    const auto crop = [&](cv::Point2f centre, int side, int outputSide) {
        return std::vector<uchar>(GetSubwindow(image, centre, side, outputSide).reshape(1, 1));
    };
    // A side of 2 starts at the centre itself and a side of 4 one pixel before it. A centre of 0.5
    // counts as 1.
    EXPECT_THAT(crop({0.5f, 0}, 2, 2), testing::ElementsAre(2, 3, 5, 6));
    EXPECT_THAT(crop({-1, 1}, 2, 2), testing::ElementsAre(0, 4, 0, 0));
    EXPECT_THAT(crop({1, 0}, 4, 4), testing::ElementsAre(0, 0, 0, 0, 1, 2, 3, 0, 4, 5, 6, 0, 0, 0, 0, 0));
    // Shrinking averages: (1 + 2 + 4 + 5) / 4 = 3.
    EXPECT_THAT(crop({0, 0}, 2, 1), testing::ElementsAre(3));
    EXPECT_THAT(crop({9000, 9000}, 4, 1), testing::ElementsAre(0));
}

}  // namespace
}  // namespace vot
