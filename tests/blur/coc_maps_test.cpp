/*
 * Checks how a matte and a depth map become the map that says how much each place is blurred.
 * GetCocCuda is a plain function that drops small blobs from a matte. KeyDepthMaps remembers
 * earlier frames, so there the number and order of the calls decide the result.
 */
#include "effects/blur/cpu/coc_maps.h"

#include <vector>

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace vexa::bokeh;

namespace {

TEST(CocMaps, KeepOnlyTheLargeBlobs) {
    // Blob widths in percent of the matte. The bound depends on the mode: 12 beside 30 stays in
    // PersonLarge and goes in Depth. In PersonSmall it lies between 6 and 8 beside 70, and a lone
    // blob of 2 goes too.
    const struct {
        std::vector<int> percents;
        BlurMode mode;
        int keptPercent;
    } cases[] = {{{40, 2}, BlurMode::PersonSmall, 40}, {{30, 12}, BlurMode::PersonLarge, 42},
                 {{30, 12}, BlurMode::Depth, 30},      {{70, 6}, BlurMode::PersonSmall, 70},
                 {{70, 8}, BlurMode::PersonSmall, 78}, {{2}, BlurMode::PersonSmall, 0},
                 {{}, BlurMode::PersonSmall, 0},       {{100}, BlurMode::Depth, 100}};
    for (const auto& [percents, mode, keptPercent] : cases) {
        cv::Mat matte = cv::Mat::zeros(10, 100, CV_32F);
        // One empty column parts the blobs: {70, 8} fills columns 0 to 69 and 71 to 78.
        for (int left = 0; const int width : percents) {
            matte.colRange(left, left + width) = 0.5;
            left += width + 1;
        }
        EXPECT_DOUBLE_EQ(cv::sum(GetCocCuda(matte, mode))[0], 0.5 * 10 * keptPercent)
            << testing::PrintToString(percents);
    }
}

class DepthMaps : public testing::Test {
protected:
    /// A person at depth 1, and a room whose left and right have these depths.
    cv::Mat_<float> next(float left, float right, int personAt = 40) {
        cv::Mat depth(40, 100, CV_32F, right);
        depth.colRange(0, 20) = left;
        depth.colRange(personAt, personAt + 20) = 1;
        cv::Mat matte = cv::Mat::zeros(depth.size(), CV_32F);
        matte.colRange(personAt, personAt + 20) = 1;
        return maps.GetCocKeyDepth(matte, depth);
    }

    KeyDepthMaps maps;
};

TEST_F(DepthMaps, GradeTheRoomByItsDistanceFromThePerson) {
    // A place as deep as the person gets 0.01, one 1.95 behind gets 0.51, and only the person gets
    // 0.
    const auto map = next(1, 2.95f);
    EXPECT_NEAR(map(20, 5), 0.01, 0.001);
    EXPECT_EQ(map(20, 50), 0);
    EXPECT_NEAR(map(20, 90), 0.51, 0.001);
    // Between key frames the depth is the old one, filled in where the person has left.
    const auto moved = next(9, 9, 70);
    EXPECT_NEAR(moved(20, 50), 0.51, 0.05);
    EXPECT_EQ(moved(20, 80), 0);
    next(9, 9, 70);
    // The fourth call is a key frame again, so the depth of 9 counts at last. So early nothing is
    // smoothed yet, hence exactly 1.
    EXPECT_EQ(next(9, 9)(20, 5), 1);
}

TEST_F(DepthMaps, AreSmoothedOverSevenFramesButNeverOnThePerson) {
    // Nine calls make the tenth a key frame, after those at 1, 4 and 7. Its 1 is averaged with six
    // older values of 0.01, about 0.151.
    for (int frame = 0; frame < 9; ++frame)
        next(1, 9);
    EXPECT_NEAR(next(9, 9)(20, 5), (1 + 6 * 0.01) / 7.01, 0.001);
    const auto moved = next(9, 9, 70);
    EXPECT_EQ(moved(20, 80), 0);
    EXPECT_NEAR(moved(20, 50), 1 / 1.01, 0.001);  // The frames in which the person stood here don't count.
}

}  // namespace
