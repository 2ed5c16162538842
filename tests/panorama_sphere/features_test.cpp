/*
 * Tests feature matching between pictures cut from one rendered wall, where the offset of the two
 * windows gives the true shift. The first tests go through the whole estimate and through the
 * feed's flow matcher; the later ones take its stages one by one, from extraction over
 * cross-checked matching to the filter that compares translations.
 */
#include "panorama/rotation/features.h"

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "panorama/feed/flow_matcher.h"
#include "support/painted_box.h"

namespace qorm::elasticflow {
namespace {

const cv::Mat& wall() {
    static const cv::Mat picture =
        painted_box::view({400, 0, 320, 0, 400, 240, 0, 0, 1}, cv::Matx33f::eye(), {640, 480});
    return picture;
}

TEST(Features, AShiftIsFoundAndUndoneByEachMatcherAndFilter) {
    const cv::Rect window(100, 100, 300, 240);
    const cv::Mat a = wall()(window);
    // The two bits of kind choose the matcher and the filter, so 0 to 3 cover the four
    // combinations.
    for (const int kind : {0, 1, 2, 3}) {
        SCOPED_TRACE(kind);
        // Moving the window left by 24 and down by 12 moves its content right by 24 and up by 12,
        // hence the expected shift (24, -12).
        cv::Mat b = wall()(window - cv::Point(24, -12));
        const auto shift =
            EstimateShiftAndAlign(a, b, {.useRatioMatcher = kind / 2 == 1, .useHomography = kind % 2 == 1});
        ASSERT_TRUE(shift);
        EXPECT_LT(cv::norm(*shift - cv::Point2f(24, -12)), 1.5);
        // Once aligned, b covers a's columns up to 276 and its rows from 12 on. The rectangle
        // stays some pixels inside that.
        const cv::Rect common(0, 20, 270, 220);
        EXPECT_LT(cv::norm(a(common), b(common), cv::NORM_L1) / (3 * common.area()), 6);
    }
}

TEST(Features, NoShiftComesOfABlankPictureOrOneTooFarOff) {
    const cv::Mat a = wall()(cv::Rect(100, 100, 300, 240));
    // The second picture is off by 40 pixels, more than a tenth of either side, 30 and 24.
    for (cv::Mat b :
         {cv::Mat(a.size(), a.type(), cv::Scalar::all(90)), wall()(cv::Rect(140, 100, 300, 240))}) {
        const uchar* pixels = b.data;
        EXPECT_FALSE(EstimateShiftAndAlign(a, b, {.divisor = 10}));
        // A refusal must not give b another buffer.
        EXPECT_EQ(b.data, pixels);
    }
}

TEST(Features, LetTheFeedMatchATileThatIsTooFarOffForTheFlow) {
    const cv::Rect window(100, 100, 400, 240);
    const StitchSettings settings{.layout = CaptureLayout(9)};
    const FlowPoints points =
        FlowMatcher(settings).GetFlowPoints2({.frame = wall()(window - cv::Point(70, 0)),
                                              .reference = wall()(window),
                                              .code = cv::Mat(window.size(), CV_8UC1, 2),
                                              .panoWidth = 1000});
    // A point of the wall lies 70 pixels further right in the frame than in the reference. Right
    // pairs are counted; their share doesn't matter.
    const auto right = std::ranges::count_if(points.pairs, [](const PointPair& pair) {
        return cv::norm(pair.src - pair.dst - cv::Point2f(70, 0)) < 1;
    });
    EXPECT_GT(right, 200);
}

TEST(Features, AMaskHoldsAtAnyScaleAndPointsComeInReferencePixels) {
    cv::Mat mask = cv::Mat::zeros(wall().size(), CV_8UC1);
    mask(cv::Rect(320, 0, 320, 240)) = 255;
    const Features found =
        ExtractOrbFeatures(wall(), {.scale = 0.5f, .imageScale = 0.25f, .offset = {5000, 0}, .mask = mask});
    ASSERT_GT(found.points.size(), 50U);
    EXPECT_EQ(found.descriptors.rows, std::ssize(found.points));
    // Points come back as x / 0.25 + 5000, so the mask's columns 320 to 640 become 6280 to 7560
    // and its rows end at 960. The rectangle adds 10 pixels on the left and below.
    for (const cv::Point2f point : found.points)
        ASSERT_TRUE(cv::Rect2f(6270, 0, 1290, 970).contains(point)) << point;
}

TEST(Features, FewerThan51AreMatchedAndFewerThan10AreNot) {
    const Features all = ExtractOrbFeatures(wall(), {});
    const auto first = [&](int count) {
        return Features{{all.points.begin(), all.points.begin() + count}, all.descriptors.rowRange(0, count)};
    };
    EXPECT_EQ(MatchCrossCheck(first(10), all).a, first(10).points);
    EXPECT_EQ(MatchCrossCheck(first(9), all).count(), 0);
}

TEST(Features, AMatchAsFarFromTheMedianAsTheThresholdIsDropped) {
    Correspondences matches;
    matches.add({0, 0}, {10, 5});
    matches.add({1, 0}, {11, 9});
    // Two matches are too few to tell which is wrong, so none is kept, however wide the threshold.
    EXPECT_EQ(FilterTranslationConsistent(matches, 100).count(), 0);
    matches.add({2, 0}, {15.5f, 5});
    matches.add({3, 0}, {13, 5});
    // The median translation is (10, 5). The second match is off by exactly 4 and goes; the third,
    // off by 3.5, stays.
    EXPECT_THAT(FilterTranslationConsistent(matches, 4).a,
                testing::ElementsAre(cv::Point2f(0, 0), cv::Point2f(2, 0), cv::Point2f(3, 0)));
}

}  // namespace
}  // namespace qorm::elasticflow
