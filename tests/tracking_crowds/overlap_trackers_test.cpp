/*
 * Drives the trackers that match detections to tracks by overlap, and the helpers around them.
 * Update sorts the tracks into active ones, matched in this frame, and lost ones, which wait for
 * lost_threshold frames before they end. Ids are given in order of appearance, so the tests
 * recognise a continued track by its old id and a refused match by a new one. The remaining tests
 * read back a drawn picture of the tracks and check the threshold that is learnt from measured
 * distances.
 */
#include <gmock/gmock.h>
#include <opencv2/imgcodecs.hpp>

#include "support/scratch_pc.h"
#include "support/scripted_trackers.h"
#include "tracking/common/debug_pictures.h"
#include "tracking/crowds/iou/iou_plus_tracker.h"
#include "tracking/crowds/iou/iou_tracker.h"
#include "tracking/crowds/iou/track_view.h"
#include "vision/common/constants.h"

using scripted::found;
using testing::ElementsAre;

namespace vexa {
namespace {

using Box = cv::Rect2d;

const cv::Size kImage(1000, 500);
/// As those who follow faces have it.
const IouTrackerConfig kForFaces{
    .lost_threshold = 3, .wrap_horizontally = false, .predictor_kind = PredictorKind::None};

std::vector<int> idsOf(const OverlapTracker::Tracks& tracks) {
    std::vector<int> ids;
    for (const auto& track : tracks)
        ids.push_back(track->id);
    return ids;
}

TEST(IOUTracker, KeepsIdsWhileFacesCross) {
    IOUTracker tracker(kImage, kForFaces);
    for (int frame = 0; frame < 100; ++frame) {
        const ObjectDetection near = found("face", {100. + 6 * frame, 200, 100, 120});
        const ObjectDetection far = found("face", {700. - 6 * frame, 210, 40, 50});
        // The faces meet at frame 50. Three hidden frames equal the lost_threshold of kForFaces,
        // so the far face may be lost for just that long and still return as id 1.
        const bool isHidden = frame >= 49 && frame < 52;
        // The order of the detections changes every frame, so a tracker that paired them by their
        // index would swap the ids.
        tracker.Update(isHidden         ? std::vector{near}
                       : frame % 2 == 0 ? std::vector{near, far}
                                        : std::vector{far, near},
                       frame);
        EXPECT_THAT(idsOf(isHidden ? tracker.LostTracks() : tracker.ActiveTracks()), testing::Contains(1))
            << "frame " << frame;
    }
    ASSERT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(0, 1));
    // The ids alone would look right if the two tracks had swapped faces. The width of 100 shows
    // that track 0 still has the near one.
    EXPECT_EQ(tracker.ActiveTracks()[0]->LastBox().width, 100);
}

/// How near a detection has to be depends on the track's label, and on its own.
TEST(IOUTracker, MatchesByKindAndDistance) {
    // "touching" is moved by 60 pixels and overlaps by 4000 of 16000, a quarter: enough for a head
    // but not for a face. "apart" only meets the first box at its edge, which is enough for a dog
    // but not for a head.
    const Box first(100, 100, 100, 100), apart(200, 100, 100, 100), touching(160, 100, 100, 100);
    struct Case {
        ObjectDetection track, next;
        bool same;
    };
    const auto other = [](ObjectDetection detection) {
        detection.class_id = 5;
        return detection;
    };
    for (const auto& [track, next, same] : {
             Case{found("face", first), found("face", touching), false},
             Case{found("dog", first), found("dog", apart), true},
             Case{found("head", first), found("head", touching), true},
             Case{found("head", first), found("head", apart), false},
             Case{found("face", first), other(found("face", first)), false},
             Case{found("hand", first), other(found("hand", first)), true},
         }) {
        IOUTracker tracker(kImage, kForFaces);
        tracker.Update({track}, 0);
        tracker.Update({next}, 1);
        // After a refused match the first track is lost, so the new one with id 1 is the only
        // active track.
        EXPECT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(same ? 0 : 1)) << track.label << next.box;
    }
}

TEST(IOUTracker, EndsLostTracksWhenItsOwnConfigurationSaysSo) {
    const std::vector<ObjectDetection> face{found("face", {100, 100, 50, 50}),
                                            found("face", {300, 100, 50, 50}, 0.4f)};
    IOUTracker tracker(kImage, kForFaces);
    // Made after the other tracker and never updated. If the two shared their configuration, its
    // threshold of 0 would end the track during the three empty frames below.
    const IOUTracker impatient(kImage, {.lost_threshold = 0});
    tracker.Update(face, 0);
    for (int frame = 1; frame <= 3; ++frame)
        tracker.Update({}, frame);
    EXPECT_THAT(idsOf(tracker.LostTracks()), ElementsAre(0));
    tracker.Update(face, 4);
    EXPECT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(0));

    // Four empty frames are one more than the threshold, so the same face then starts a new track.
    // The weak second face, with 0.4, never started one, or the id would not be 1.
    for (int frame = 5; frame <= 8; ++frame)
        tracker.Update({}, frame);
    EXPECT_THAT(idsOf(tracker.LostTracks()), ElementsAre());
    tracker.Update(face, 9);
    EXPECT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(1));
}

TEST(IOUTracker, HandsATrackOverToOneThatBeganBesideIt) {
    IouTrackerConfig config = kForFaces;
    config.handover_enabled = true;
    IOUTracker tracker(kImage, config);
    tracker.Update({found("face", {100, 100, 50, 50})}, 0);
    // The head overlaps the lost face by only 10 of 90 pixels in width, so it starts track 1. At
    // frame 4 the face has been absent for longer than the threshold allows, and track 1 inherits
    // its label and its history back to frame 0, but keeps its own id.
    for (int frame = 1; frame <= 4; ++frame)
        tracker.Update({found("head", {140, 100, 50, 50})}, frame);
    ASSERT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(1));
    EXPECT_EQ(tracker.ActiveTracks()[0]->label, "face");
    EXPECT_EQ(tracker.ActiveTracks()[0]->history.front().frame, 0);
}

TEST(IouPlusTracker, FollowsWhateverIsLeftOfTheSameClass) {
    mot_impl::IouPlusTracker tracker({.lost_threshold = 2});
    const ObjectDetection left = found("person", {100, 100, 50, 100}),
                          right = found("person", {300, 100, 50, 100});
    const ObjectDetection far = found("person", {600, 100, 50, 100});
    tracker.Update({left, right}, 0);
    // The right person is matched by overlap. That leaves track 0 and the far detection, which
    // don't overlap but share a class, so track 0 jumps from x = 100 to 600.
    tracker.Update({right, far}, 1);
    EXPECT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(0, 1));
    EXPECT_EQ(tracker.ActiveTracks()[0]->LastBox(), far.box);

    // Nothing new begins on top of a track, not even of a lost one.
    ObjectDetection cat = left;
    cat.class_id = 9;
    cat.box = far.box;
    tracker.Update({right, cat}, 2);
    EXPECT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(1));
    EXPECT_THAT(idsOf(tracker.LostTracks()), ElementsAre(0));
    // Track 0 has been absent since frame 2 and passes its threshold of 2 at frame 4. Until then
    // it blocks its place, and only afterwards can the cat start as id 2.
    tracker.Update({right, cat}, 3);
    tracker.Update({right, cat}, 4);
    tracker.Update({right, cat}, 5);
    EXPECT_THAT(idsOf(tracker.ActiveTracks()), ElementsAre(1, 2));
    // The right person was seen in each of the frames 0 to 5.
    EXPECT_EQ(tracker.ActiveTracks()[0]->history.size(), 6);
}

TEST(TrackView, ShowsWhereATrackWas) {
    const ScratchPc pc;
    debug::setFolder(pc.folder());
    mot_impl::IouPlusTracker tracker({});
    tracker.Update({found("person", {100, 100, 50, 100})}, 0);
    tracker.Update({found("person", {300, 100, 50, 100})}, 1);
    ShowTrackHistories(scripted::picture({}), tracker.ActiveTracks());
    ShowTrackHistories({}, tracker.ActiveTracks());
    const cv::Mat view = cv::imread(pc.folder() / "test_0001.png");
    ASSERT_FALSE(view.empty());
    EXPECT_EQ(view.at<cv::Vec3b>(10, 10), cv::Vec3b(85, 55, 55));
    // at() takes the row first. Row 100, column 120 is on the upper edge of the first box, and row
    // 150, column 220 is halfway down between the two boxes, on the line that joins their centres.
    EXPECT_EQ(cv::Scalar(view.at<cv::Vec3b>(100, 120)), kPalette[4]);
    EXPECT_EQ(cv::Scalar(view.at<cv::Vec3b>(150, 220)), kPalette[5]);
}

TEST(ThresholdEstimator, FindsTheBorderBetweenTwoKinds) {
    GaussianThresholdEstimator free({.min = 0, .max = 2, .initial = 0.65, .smoothing = 0.5, .window = 30});
    GaussianThresholdEstimator bound(
        {.min = 0.9, .max = 1.3, .initial = 0.65, .smoothing = 0.5, .window = 30});
    for (int i = 0; i < 10; ++i) {
        // Fewer than ten samples of each kind leave the initial value in force, even for "bound",
        // whose range starts above it. The limits apply only to a learnt value, as the 0.9 below
        // shows.
        EXPECT_EQ(bound.GetThreshold(), 0.65);
        for (GaussianThresholdEstimator* threshold : {&free, &bound}) {
            threshold->AddPositive(i, 0.1 + 0.01 * i);
            threshold->AddNegative(i, 0.7 + 0.03 * i);
        }
    }
    EXPECT_EQ(bound.GetThreshold(), 0.9);
    // Each call moves the threshold half of the remaining way, as smoothing is 0.5. One call would
    // stop near 0.49; after thirty, the distance to the goal is negligible.
    for (int i = 0; i < 30; ++i)
        EXPECT_LT(free.GetThreshold(), 0.65);
    // The curves of the distances around 0.145 and 0.835 are equally high here.
    EXPECT_NEAR(free.GetThreshold(), 0.321, 0.003);
}

TEST(ThresholdEstimator, LearnsFromAStillPicture) {
    GaussianThresholdEstimator threshold({.min = 0, .max = 2, .initial = 0.65, .smoothing = 1, .window = 30});
    for (int i = 0; i < 10; ++i) {
        // All samples of a kind are equal, so both spreads are zero and can't be divided by. The
        // border then has to be halfway between 0 and 0.8. With a smoothing of 1, a single call
        // gets there.
        threshold.AddPositive(i, 0);
        threshold.AddNegative(i, 0.8);
    }
    EXPECT_NEAR(threshold.GetThreshold(), 0.4, 1e-9);
}

}  // namespace
}  // namespace vexa
