/*
 * Trains the colour model on drawn pictures with flat colours, so that the expected likelihoods
 * are simple shares of pixels. The first test looks for the window with the most target colour;
 * the second looks at single colours before and after a slow update. A model must have been
 * trained with the first-time flag before it is asked for a response.
 */
#include "tracking/single/kernels/colour_model.h"

#include <gmock/gmock.h>
#include <opencv2/core.hpp>

namespace {

const cv::Scalar kRed(20, 20, 200);
const cv::Scalar kGreen(20, 200, 20);
const cv::Scalar kBlue(200, 20, 20);

// The foreground lies 5 pixels inside the target area. That ring belongs to neither foreground nor
// background, so its blue is never learned.
const vexa::ColourModel::Areas kAreas{.foreground = {30, 20, 20, 20},
                                      .target = {25, 15, 30, 30},
                                      .foregroundSize = 400,
                                      .backgroundSize = 4000};

/// A red target on green ground, with blue between the two areas.
cv::Mat picture(cv::Size size, cv::Point moved = {}) {
    cv::Mat patch(size, CV_8UC3, kGreen);
    patch(kAreas.target + moved).setTo(kBlue);
    patch(kAreas.foreground + moved).setTo(kRed);
    return patch;
}

TEST(ColourModel, FindsTheWindowThatIsFullOfTheTargetsColours) {
    vexa::ColourModel model(5, 0.04);
    model.Train(picture({80, 60}), kAreas, true);
    for (const cv::Point moved : {cv::Point(0, 0), cv::Point(-12, 9)}) {
        const cv::Mat1f response = model.GetResponse(picture({80, 60}, moved), {20, 20});
        // There is one value for each position of the window's top left corner: 80 - 20 + 1 by 60
        // - 20 + 1.
        ASSERT_EQ(response.size(), cv::Size(61, 41));
        const cv::Point found = kAreas.foreground.tl() + moved;
        EXPECT_NEAR(response(found), 1, 1e-5);
        // Five rows lower, 15 of the window's 20 rows are red and the rest fall on the blue ring,
        // which counts 0. Four columns further, 16 * 15 / 400 = 0.6 remains.
        EXPECT_NEAR(response(found + cv::Point(0, 5)), 0.75, 1e-5);
        EXPECT_NEAR(response(found + cv::Point(4, 5)), 0.6, 1e-5);
        EXPECT_NEAR(response(0, 60), 0, 1e-5);
    }
}

TEST(ColourModel, LearnsNewColoursSlowlyAndKnowsNothingOfOthers) {
    vexa::ColourModel model(5, 0.04);
    model.Train(picture({80, 60}), kAreas, true);
    const auto likelihood = [&](const cv::Scalar& colour) {
        // A window as large as the patch leaves a single value, the likelihood of that colour.
        return model.GetResponse(cv::Mat(8, 8, CV_8UC3, colour), {8, 8}).at<float>(0);
    };
    EXPECT_EQ(likelihood(kBlue), 0);
    // A bin spans eight values.
    EXPECT_FLOAT_EQ(likelihood(kRed + cv::Scalar(3, 3, 7)), 1);
    EXPECT_FLOAT_EQ(likelihood(kRed + cv::Scalar(4, 0, 0)), 0);

    model.Train(cv::Mat(60, 80, CV_8UC3, kRed), kAreas, false);
    const double asTarget = 0.96 + 0.04;
    // Red was absent from the ground before, so just the new share counts: 0.04 * 3900 / 4000 =
    // 0.039, and the likelihood falls to 1 / 1.039, about 0.962.
    const double asGround = 0.04 * (80 * 60 - 30 * 30) / 4000;
    EXPECT_NEAR(likelihood(kRed), asTarget / (asTarget + asGround), 1e-5);
}

}  // namespace
