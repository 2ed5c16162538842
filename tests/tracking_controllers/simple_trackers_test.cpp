/*
 * Checks two plain trackers whose answers can be foretold exactly. InfiniteTracker passes its work
 * to a visual tracker, scripted here, and remembers which box to follow. LongTermTestTracker has
 * no algorithm at all and moves a box of its own by counting updates.
 */
#include <gtest/gtest.h>

#include "support/scripted_trackers.h"
#include "tracking/controllers/simple/infinite_tracker.h"
#include "tracking/controllers/simple/longterm_test_tracker.h"

namespace vexa {
namespace {

const cv::Rect2d kBox(10, 20, 30, 40);

TEST(InfiniteTracker, TakesAGivenBoxAndOutlastsFailures) {
    const auto visual = std::make_shared<scripted::VisualTracker>();
    InfiniteTracker tracker(visual);
    const cv::Mat image = scripted::picture({});
    visual->initStatus = 34;
    EXPECT_EQ(tracker.Init(image, 0, kBox, "unknown"), 1);
    EXPECT_EQ(tracker.GetTrackedBox(), cv::Rect2d());

    visual->initStatus = 0;
    ASSERT_EQ(tracker.Init(image, 0, kBox, "unknown"), 0);
    // The scripted tracker now answers x = 15 while the reference is still kBox with x = 10, so
    // the checks can tell the box passed in from the box that came out.
    visual->box.x = 15;
    EXPECT_EQ(tracker.Update(image, 1, {}), 0);
    EXPECT_EQ(visual->lastReference, kBox);
    EXPECT_EQ(tracker.GetTrackedBox(), visual->box);

    const cv::Rect2d elsewhere(100, 100, 30, 40);
    // The update fails, yet the box given with it is kept: the next update brings no box and still
    // works from "elsewhere".
    visual->updateStatus = 34;
    EXPECT_EQ(tracker.Update(image, 2, elsewhere), 1);
    visual->updateStatus = 0;
    EXPECT_EQ(tracker.Update(image, 3, {}), 0);
    EXPECT_EQ(visual->lastReference, elsewhere);
}

TEST(LongTermTestTracker, SwingsAroundTheCentre) {
    LongTermTestTracker tracker(nullptr);
    // 1081 rows and 1920 columns. The box is a tenth of the width, 192, and starts centred: 960 -
    // 96 = 864 and 540 - 96 = 444. The odd height shows that its half, 540.5, is cut to 540.
    const cv::Mat image(1081, 1920, CV_8UC3);
    EXPECT_EQ(tracker.Init(image, 0, kBox, "person"), 1);
    EXPECT_EQ(tracker.Init({}, 0, kBox, "unknown"), 1);
    EXPECT_EQ(tracker.Init(image, 0, {0, 0, 5, 50}, "unknown"), 1);
    // No Init has succeeded so far, so there is nothing to update.
    EXPECT_EQ(tracker.Update(image, 1, kBox), 1);

    ASSERT_EQ(tracker.Init(image, 0, kBox, "unknown"), 0);
    // A full swing takes 240 updates and is looked at every quarter: centre, 576 to the right,
    // centre, 576 to the left, centre. 576 is 0.3 of the width. The updates bring neither picture
    // nor time, so only their number moves the box.
    for (const double x : {864, 1440, 864, 288, 864}) {
        EXPECT_LT(cv::norm(tracker.GetTrackedBox().tl() - cv::Point2d(x, 444)), 1e-6) << x;
        EXPECT_EQ(tracker.GetTrackedBox().size(), cv::Size2d(192, 192));
        for (int update = 0; update < 60; ++update)
            ASSERT_EQ(tracker.Update({}, 0, {}), 0);
    }
}

}  // namespace
}  // namespace vexa
