/*
 * Feeds scripted detections frame by frame to two trackers that follow many targets, and checks
 * the ids they hand out. A detection either continues a track or starts one, and a new track shows
 * up only after the frames that history_depth asks for. The tests read the state after Update: the
 * ids, the count of absences, the latest box and the filtered one. Several set history_depth to 0
 * so that tracks show at once.
 */
#include <cmath>

#include <gmock/gmock.h>

#include "support/scripted_trackers.h"
#include "tracking/crowds/heads/orq2_multi_iou_tracker.h"
#include "tracking/crowds/heads/orq_head_mot_wrapper.h"
#include "vision/common/constants.h"

using scripted::found;
using testing::ElementsAre;

namespace vexa {
namespace {

using Box = cv::Rect2d;
using Detections = std::vector<ObjectDetection>;

template <class Track>
std::vector<int> idsOf(const std::vector<Track>& tracks) {
    std::vector<int> ids;
    for (const Track& track : tracks)
        ids.push_back(track.id);
    return ids;
}

// The heads move towards each other by 8 pixels a frame. The far one is left out while the near
// one covers over half of it, which is in frames 45 to 51. It must come back with id 1 and not
// swap ids with the near one.
TEST(HeadTracker, KeepsIdsWhileHeadsCrossAndHideEachOther) {
    OrqHeadMotWrapper tracker({});
    for (int frame = 0; frame < 100; ++frame) {
        const ObjectDetection near = found("head", {100. + 4 * frame, 100, 60, 70});
        const ObjectDetection far = found("head", {500. - 4 * frame, 110, 30, 35});
        const bool isHidden = (near.box & far.box).area() > 0.5 * far.box.area();
        tracker.Update(isHidden ? Detections{near} : Detections{near, far}, frame);
        const auto& tracks = tracker.GetAliveTracks();
        // It takes five frames before the latest one to be sure of a head.
        ASSERT_EQ(idsOf(tracks), frame < 5 ? std::vector<int>() : std::vector({0, 1})) << frame;
        if (frame < 5) continue;
        EXPECT_EQ(tracks[0].box, near.box);
        // Only the width is compared, because the far head has no detection of its own while it is
        // hidden, and its position can't be the detected one then.
        EXPECT_EQ(tracks[1].box.width, far.box.width);
    }
}

TEST(HeadTracker, EndsATrackAfterItsLongestAbsence) {
    OrqHeadMotWrapper tracker({.history_depth = 0, .max_lost = 8});
    // The second head has a score of just 0.4 and must not start a track, so id 0 stays alone.
    tracker.Update({found("head", {100, 100, 40, 50}), found("head", {300, 100, 40, 50}, 0.4f)}, 0);
    for (int frame = 1; frame <= 8; ++frame) {
        tracker.Update({}, frame);
        ASSERT_THAT(idsOf(tracker.GetAliveTracks()), ElementsAre(0));
        // The count grows by one with each empty frame. At 8, equal to max_lost, the track is
        // still alive; the ninth absence ends it.
        EXPECT_EQ(tracker.GetAliveTracks()[0].lost_count, frame);
    }
    tracker.Update({}, 9);
    EXPECT_THAT(tracker.GetAliveTracks(), testing::IsEmpty());
}

TEST(HeadTracker, TakesOnlyDetectionsThatCanBeTheSameHead) {
    ObjectDetection other = found("head", {100, 100, 40, 50});
    other.class_id = 1;
    // Another class, a box five times as wide (the overlap is 2000 of 10000, or 0.2), a distant
    // box and one without width. None may continue track 0, so each starts track 1 while track 0
    // counts an absence.
    for (const ObjectDetection& next :
         {other, found("head", {100, 100, 200, 50}), found("head", {400, 100, 40, 50}),
          found("head", {100, 100, 0, 50})}) {
        OrqHeadMotWrapper tracker({.history_depth = 0});
        tracker.Update({found("head", {100, 100, 40, 50})}, 0);
        tracker.Update({next}, 1);
        ASSERT_THAT(idsOf(tracker.GetAliveTracks()), ElementsAre(0, 1)) << next.box;
        EXPECT_EQ(tracker.GetAliveTracks()[0].lost_count, 1);
        // This matters for the head without width, where a ratio of sides could divide by zero. A
        // NaN or infinity in one of the four values carries over to the sum, so one check does for
        // all.
        const Box& smooth = tracker.GetAliveTracks()[1].filtered_box;
        EXPECT_TRUE(std::isfinite(smooth.x + smooth.y + smooth.width + smooth.height));
    }
}

TEST(HeadTracker, StaysWhereItIsForAVirtualHead) {
    OrqHeadMotWrapper tracker({.history_depth = 0});
    const Box first(100, 100, 40, 50), second(110, 100, 40, 50);
    tracker.Update({found("head", first)}, 0);
    ObjectDetection guess = found("head", second);
    // A virtual detection keeps the track alive, with no absence counted, but doesn't move its
    // box. The real one in the next frame moves it at once to x = 110.
    guess.attribute = label::kVirtual;
    tracker.Update({guess}, 1);
    EXPECT_EQ(tracker.GetAliveTracks()[0].box, first);
    EXPECT_EQ(tracker.GetAliveTracks()[0].lost_count, 0);
    tracker.Update({found("head", second)}, 2);
    EXPECT_EQ(tracker.GetAliveTracks()[0].box, second);
    // Its filter has trusted the first box more and more, and now goes only a part of the way.
    EXPECT_NEAR(tracker.GetAliveTracks()[0].filtered_box.x, 106, 0.01);
}

TEST(MultiIouTracker, TellsWhoIsNewAndWhoIsInACrowd) {
    using namespace head_tracker;
    Orq2MultiIouTracker tracker({.history_depth = 2});
    const ObjectDetection alone = found("person", {100, 100, 40, 90});
    const ObjectDetection left = found("person", {300, 100, 40, 90}),
                          right = found("person", {330, 100, 40, 90});
    // The right one overlaps the left by 10 pixels for three frames, then steps to 345, clear of
    // the left's edge at 340. It still shares 25 pixels with its own last box and so keeps id 2.
    const ObjectDetection passing = found("person", {345, 100, 40, 90});
    for (int frame = 0; frame < 6; ++frame)
        tracker.Update({alone, left, frame < 3 ? right : passing}, frame);
    ASSERT_THAT(idsOf(tracker.GetTrackedSequences()), ElementsAre(0, 1, 2));
    EXPECT_TRUE(tracker.FindTrack(0)->IsLost(6));
    EXPECT_FALSE(tracker.FindTrack(0)->IsLost(5));
    EXPECT_FALSE(tracker.FindTrack(0)->IsOccluded(5));
    // The crowd ended with frame 2. The latest three frames, 3 to 5, are free of it, but the
    // latest four include frame 2.
    EXPECT_FALSE(tracker.FindTrack(1)->IsOccluded(3));
    EXPECT_TRUE(tracker.FindTrack(1)->IsOccluded(4));

    tracker.Update({alone}, 6);
    EXPECT_THAT(idsOf(tracker.GetTrackedSequences()), ElementsAre(0));
    EXPECT_EQ(tracker.FindTrack(1), nullptr);
    // Reset drops the tracks but not the id counter, so the same person comes back as 3. It takes
    // three frames to show, as history_depth is 2.
    tracker.Reset();
    for (int frame = 7; frame < 10; ++frame)
        tracker.Update({alone}, frame);
    EXPECT_THAT(idsOf(tracker.GetTrackedSequences()), ElementsAre(3));
}

}  // namespace
}  // namespace vexa
