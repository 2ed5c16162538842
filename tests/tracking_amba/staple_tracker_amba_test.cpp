/*
 * Follows drawn targets with three variants of the tracker and checks accuracy, memory use,
 * refused input and recovery. A tracker needs a successful Init before Update or ReInit, and
 * Update takes the previous box and writes the new one. Most tests feed that result into the next
 * call, so errors can add up as they would in a video.
 */
#include "tracking/single/amba/staple_tracker_amba.h"

#include <gmock/gmock.h>

#include "support/allocations.h"
#include "support/drawn_scenes.h"

using vot_amba::PersonTrackerLite;
using vot_amba::StapleTrackerAmba;
using vot_amba::StapleTrackerAmbaParams;

namespace {

const cv::Rect2d kBox(300, 200, 60, 80);

cv::Mat sceneWith(const cv::Rect2d& box) {
    // The box is the same for any frame number, so frame 0 is as good as another.
    return drawn_scenes::Scene{.truth = [=](int) { return box; }}.image(0);
}

/// One with each kind of features.
struct Trackers {
    StapleTrackerAmba sectors;
    PersonTrackerLite lite;
    StapleTrackerAmba pixels{StapleTrackerAmbaParams()};
    // These point into the object itself; a copy of the struct would still point to the trackers
    // of the original.
    std::array<StapleTrackerAmba*, 3> all{&sectors, &lite, &pixels};
};

TEST(StapleTrackerAmba, StaysOnItsTarget) {
    // The same three trackers go through all scenes, so what one scene leaves behind must not
    // disturb the next.
    Trackers trackers;
    for (const drawn_scenes::Scene& scene : drawn_scenes::all()) {
        for (StapleTrackerAmba* tracker : trackers.all) {
            const drawn_scenes::Outcome outcome = drawn_scenes::follow(*tracker, scene);
            EXPECT_EQ(outcome.status, 0) << scene.name;
            EXPECT_GE(outcome.overlap, 0.85) << scene.name;
        }
    }
}

TEST(StapleTrackerAmba, AllocatesNothingInAFrame) {
    const drawn_scenes::Scene scene = drawn_scenes::all()[1];
    const cv::Mat first = scene.image(0);
    const cv::Mat second = scene.image(10);
    Trackers trackers;
    for (StapleTrackerAmba* tracker : trackers.all) {
        cv::Rect2d box = scene.truth(0);
        float confidence = 0;
        ASSERT_EQ(tracker->Init(first, box), 0);
        // One update runs before counting starts, so the count covers a later frame and not the
        // start-up.
        ASSERT_EQ(tracker->Update(first, box, box, confidence), 0);
        const std::size_t before = allocationsSoFar();
        ASSERT_EQ(tracker->Update(second, box, box, confidence), 0);
        EXPECT_EQ(allocationsSoFar(), before);
    }
}

TEST(StapleTrackerAmba, RefusesWhatItCannotFollow) {
    const cv::Mat image = sceneWith(kBox);
    StapleTrackerAmba tracker;
    cv::Rect2d result(1, 2, 3, 4);
    float confidence = 5;
    EXPECT_EQ(tracker.Update(image, kBox, result, confidence), 1);
    EXPECT_EQ(tracker.ReInit(image, kBox), 1);
    // Too narrow, starting left of the image, ending at 641, and not a number. Comparisons with
    // NaN are false, so a check that merely looks for values out of range would let the last one
    // through.
    for (const cv::Rect2d& box : {cv::Rect2d(300, 200, 5, 80), cv::Rect2d(-1, 200, 60, 80),
                                  cv::Rect2d(600, 200, 41, 80), cv::Rect2d(0, 0, NAN, NAN)}) {
        EXPECT_EQ(tracker.Init(image, box), 1) << box;
        EXPECT_EQ(tracker.CheckInput(image, box), 34) << box;
    }
    EXPECT_EQ(tracker.Init(cv::Mat(), kBox), 1);
    ASSERT_EQ(tracker.Init(image, kBox), 0);
    // This moves the left edge to -1, so the tracker refuses the box although it has been
    // initialised.
    EXPECT_EQ(tracker.Update(image, kBox - cv::Point2d(301, 0), result, confidence), 1);
    EXPECT_EQ(tracker.Update(cv::Mat(), kBox, result, confidence), 1);
    // The odd starting values show that failed calls write neither the box nor the confidence.
    EXPECT_EQ(result, cv::Rect2d(1, 2, 3, 4));
    EXPECT_EQ(confidence, 5);
}

TEST(StapleTrackerAmba, KeepsTheSizeOfThinThings) {
    for (const cv::Size size : {cv::Size(6, 200), cv::Size(6, 470), cv::Size(500, 6)}) {
        const cv::Rect2d truth(cv::Point(70, 5), size);
        const cv::Mat image = sceneWith(truth);
        StapleTrackerAmba tracker;
        ASSERT_EQ(tracker.Init(image, truth), 0);
        cv::Rect2d box = truth;
        float confidence = 0;
        // The image stands still and the result is fed back 50 times, so even a small bias in size
        // or place would build up.
        for (int frame = 0; frame < 50; ++frame)
            ASSERT_EQ(tracker.Update(image, box, box, confidence), 0) << box;
        // At 6 pixels wide, a sideways slip of one pixel still gives 5 / 7, about 0.71, while two
        // pixels give 4 / 8 and fail.
        EXPECT_GT(vexa::util::BoxIoU(box, truth), 0.6) << truth << " became " << box;
    }
}

TEST(StapleTrackerAmba, KnowsItsTargetAgainAfterAMoveOrACoveredLens) {
    StapleTrackerAmba tracker;
    ASSERT_EQ(tracker.Init(sceneWith(kBox), kBox), 0);
    cv::Rect2d box = kBox;
    float confidence = 0;
    // Black frames must still count as successful updates, with a confidence of 0, and must not
    // wipe out what was learned or carry the box away.
    for (int frame = 0; frame < 10; ++frame)
        ASSERT_EQ(tracker.Update(cv::Mat::zeros(drawn_scenes::kSize, CV_8UC3), box, box, confidence), 0);
    EXPECT_EQ(confidence, 0);
    ASSERT_EQ(tracker.Update(sceneWith(kBox), box, box, confidence), 0);
    EXPECT_GT(vexa::util::BoxIoU(box, kBox), 0.8) << box;

    const cv::Rect2d other = kBox + cv::Point2d(200, -150);
    ASSERT_EQ(tracker.ReInit(sceneWith(other), other), 0);
    // The search starts 9 and 12 pixels off the new place, so the tracker has to find the target
    // and cannot just return its input.
    ASSERT_EQ(tracker.Update(sceneWith(other), other + cv::Point2d(9, 12), box, confidence), 0);
    EXPECT_GT(vexa::util::BoxIoU(box, other), 0.9) << box;
}

}  // namespace
