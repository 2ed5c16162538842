#include <opencv2/imgproc.hpp>

#include "tracking/single/kernels/depthwise_correlation.h"
#include "tracking/single/siamese_utilities.h"
#include "tracking_engines/tiny_engines.h"

namespace vot {
namespace {

TEST(Siamese, TheWindowRisesFromTheEdgesToTheMiddle) {
    const cv::Mat window = CreateHannWindow({5, 3});
    ASSERT_EQ(window.size(), cv::Size(5, 3));
    EXPECT_THAT(std::vector<float>(window.reshape(1, 1)),
                closeTo({0, 0, 0, 0, 0, 0, 0.5f, 1, 0.5f, 0, 0, 0, 0, 0, 0}));
}

TEST(Siamese, AnchorsGoByShapeThenRowThenColumn) {
    const std::vector<CentredBox> anchors = GenerateAnchors(25);
    ASSERT_EQ(anchors.size(), 3125u);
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
    EXPECT_THAT(ComputePenalty({20, 40}, boxes, 0.1f),
                closeTo({1, std::exp(-0.1f), std::exp(-0.1f), std::exp(-0.3f)}));
}

TEST(Siamese, TheChosenBoxIsLikelyNearTheMiddleAndFinite) {
    const float infinite = std::numeric_limits<float>::infinity();
    const float nan = std::numeric_limits<float>::quiet_NaN();
    const cv::Mat1f window = (cv::Mat1f(1, 3) << 0, 1, 0);
    const Preferences preferences{.penaltyK = 0.1f, .windowInfluence = 0.25f};
    const CentredBox good{1, 2, 10, 10};
    std::vector<CentredBox> boxes(6, good);
    const auto chosen = [&](const std::vector<float>& logits) {
        const auto found = ChooseBox(boxes, logits, window, {10, 10}, preferences);
        return found ? std::vector{found->box.x, found->likeness, found->score} : std::vector<float>();
    };
    boxes[4].x = 7;
    EXPECT_THAT(chosen({0, 0, 0, 0, 0, 0}), closeTo({1, 0.5f, 0.625f}));
    EXPECT_THAT(chosen({0, 0, 0, 0, 2, 0}), closeTo({7, 0.8808f, 0.9106f}));
    EXPECT_THAT(chosen({-90, -90, 90, -90, -90, nan}), closeTo({1, 1, 0.75f}));

    boxes = {{1, 2, 0, 10}, {1, 2, 10, -1}, {1, 2, infinite, 10}, {nan, 2, 10, 10}, {1, 2, nan, 10}, good};
    EXPECT_THAT(chosen({9, 9, 9, 9, 9, -9}), closeTo({1, 0, 0}));
    boxes.pop_back();
    EXPECT_THAT(chosen({9, 9, 9, 9, 9}), testing::IsEmpty());
}

TEST(Siamese, EachChannelIsCorrelatedWithItsOwnKernel) {
    cv::Mat1f feature(kFeatureChannels * kSearchCells, kSearchCells);
    cv::Mat1f kernel(kFeatureChannels * kKernelCells, kKernelCells);
    cv::Mat1f result(kFeatureChannels * kScoreCells, kScoreCells);
    cv::randu(feature, -1, 1);
    cv::randu(kernel, -1, 1);
    const auto values = [](cv::Mat1f& planes) { return std::span(planes.ptr<float>(), planes.total()); };
    DepthwiseCorrelation(values(feature), values(kernel), values(result));
    const auto channel = [](const cv::Mat1f& planes, int index) {
        return planes.rowRange(index * planes.cols, (index + 1) * planes.cols);
    };
    for (int i = 0; i < kFeatureChannels; ++i) {
        cv::Mat1f expected;
        cv::filter2D(channel(feature, i).clone(), expected, CV_32F, channel(kernel, i));
        const cv::Rect whole(kKernelCells / 2, kKernelCells / 2, kScoreCells, kScoreCells);
        EXPECT_LT(cv::norm(expected(whole), channel(result, i), cv::NORM_INF), 1e-4) << i;
    }
}

TEST(Siamese, TheSubwindowIsBlackOutsideTheImage) {
    const cv::Mat image = (cv::Mat1b(2, 3) << 1, 2, 3, 4, 5, 6);
    const auto crop = [&](cv::Point2f centre, int side, int outputSide) {
        return std::vector<uchar>(GetSubwindow(image, centre, side, outputSide).reshape(1, 1));
    };
    EXPECT_THAT(crop({0.5f, 0}, 2, 2), testing::ElementsAre(2, 3, 5, 6));
    EXPECT_THAT(crop({-1, 1}, 2, 2), testing::ElementsAre(0, 4, 0, 0));
    EXPECT_THAT(crop({1, 0}, 4, 4), testing::ElementsAre(0, 0, 0, 0, 1, 2, 3, 0, 4, 5, 6, 0, 0, 0, 0, 0));
    EXPECT_THAT(crop({0, 0}, 2, 1), testing::ElementsAre(3));
    EXPECT_THAT(crop({9000, 9000}, 4, 1), testing::ElementsAre(0));
}

}  // namespace
}  // namespace vot
