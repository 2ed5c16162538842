/*
 * Checks the long-term tracker for balls: which calls it refuses or lets end a track, when a row
 * of unsure frames makes it give up, and which detected ball it accepts as its own. The visual
 * tracker's confidence is set by hand, and detections come in only when it is too low. Strings
 * such as "0032" hold one status per update.
 */
#include "stage.h"
#include "tracking/controllers/longterm/long_term_ball_tracker.h"

namespace vexa {
namespace {

struct BallTracker : Stage<LongTermBallTracker> {
    BallTracker() : Stage("LongTermBallTracker.json", "det_ball_7ba67e75FP16.kor") {}

    // A failed ASSERT leaves only this function, not the test that called it.
    void start() { ASSERT_EQ(init(scripted::picture({{kBox, kRed}}), "ball"), 0); }
};

TEST_F(BallTracker, FollowsBallsOnly) {
    const cv::Mat image = scripted::picture({{kBox, kRed}});
    EXPECT_EQ(update(image), 1);
    start();
    EXPECT_EQ(controller.SetParameter(SETTINGS_FOLDER "LongTermDeepTracker.json", ""), 1);
    EXPECT_EQ(update(image), 0);
    // The label has to match in case too. The refused init ends the running track, while the
    // refused settings file above did not.
    EXPECT_EQ(init(image, "Ball"), 1);
    EXPECT_EQ(update(image), 1);
    start();
    ASSERT_EQ(controller.SetParameterFromObject(LongTermBallTrackerConfig()), 0);
    EXPECT_EQ(update(image), 1);
    engines.detector("").status = 20;
    EXPECT_EQ(init(image, "ball"), 1);
    EXPECT_EQ(update(image), 1);
}

TEST_F(BallTracker, IsLostAfterTenUnsureFrames) {
    start();
    const cv::Mat image = show({{kBox, kRed}}, "ball");
    visual->confidence = 0.85f;
    EXPECT_EQ(updates(image, 3), "000");
    // At 0.85 the tracker is sure enough to do without the detector.
    EXPECT_EQ(detector.calls, 0);
    visual->confidence = 0.8f;
    EXPECT_EQ(updates(image, 12), repeated(9, '0') + "222");  // Repairs don't end the row.
    // Each of the nine tolerated frames asks the detector, which repairs the track and gives 0.
    // From the tenth on it is no longer asked.
    EXPECT_EQ(detector.calls, 9);
    visual->confidence = 1;
    EXPECT_EQ(update(image), 0);
    visual->confidence = 0.8f;
    // One sure frame has ended the earlier row, so ten new ones are needed. With nothing to repair
    // the track, the first nine give 3.
    EXPECT_EQ(updates(show({}, "ball"), 10), repeated(9, '3') + "2");
}

TEST_F(BallTracker, TakesTheBallOfItsColour) {
    const cv::Rect2d moved = kBox + cv::Point2d(30, 0);
    const cv::Rect2d near = kBox + cv::Point2d(0, 150);
    const cv::Rect2d outside(1000, 200, 60, 120);
    const struct {
        const char* what;
        std::vector<scripted::Figure> balls;
        std::string results;
        cv::Rect2d box;
    } cases[] = {
        {"one that overlaps", {{kFar, kRed}, {moved, kRed}}, "0", moved},
        {"one of another colour", {{kBox, kBlue}}, "33", kBox},
        {"the nearest, from the second frame on", {{kFar, kRed}, {near, kRed}}, "30", near},
        {"none outside the frame", {{outside, kRed}}, "33", kBox},
    };
    for (const auto& [what, balls, results, box] : cases) {
        SCOPED_TRACE(what);
        start();
        visual->confidence = 0;
        // The length of the expected string sets the number of updates.
        EXPECT_EQ(updates(show(balls, "ball"), static_cast<int>(results.size())), results);
        EXPECT_EQ(controller.GetTrackedBox(), box);
        EXPECT_EQ(visual->box, box);
    }
}

}  // namespace
}  // namespace vexa
