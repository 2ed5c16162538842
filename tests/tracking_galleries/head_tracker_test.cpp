/*
 * Runs a head tracker on drawn figures, with a scripted visual tracker and scripted engines, and
 * checks the status and box of each step. Status 0 means that the person is followed, 3 that they
 * are missing, 2 that they have been away for longer, and 1 that a call was refused. Between
 * updates the tests change the public fields of the scripted parts, so that these drift or fail on
 * demand. A second fixture feeds HeadFollower directly with heads in frame coordinates and records
 * which part of the frame it searches.
 */
#include <gmock/gmock.h>

#include "support/networks.h"
#include "tracking/controllers/head/orq_head_tracker.h"
#include "tracking/controllers/pet/long_term_pet_tracker_config.h"
#include "tracking_galleries/stage.h"

namespace vexa {
namespace {

using testing::HasSubstr;

const cv::Rect2d kPerson(100, 100, 60, 180);
const cv::Rect2d kOther(400, 100, 60, 180);

struct HeadTracker : Stage {
    HeadTracker() {
        config.detector_model = detectorModel;
        config.head_detector_model = "heads";
        EXPECT_EQ(tracker.SetParameterFromObject(config), 0);
    }

    OrqHeadTrackerConfig config;
    OrqHeadTracker tracker{visual, engines};
};

TEST_F(HeadTracker, SaysForHowLongThePersonIsAway) {
    constexpr int kFrameMs = 40;
    ASSERT_EQ(tracker.Init(show({{kPerson, kRed}, {kOther, kBlue}}), 0, kPerson, "person"), 0);
    for (int frame = 1; frame <= 160; ++frame) {
        const bool isAway = frame >= 61 && frame <= 144;
        const cv::Mat image = isAway ? show({{kOther, kBlue}}) : show({{kPerson, kRed}, {kOther, kBlue}});
        // The status follows the recognition in every sixth update. The person leaves at frame 61
        // but is missed at 66 = 6 * 11, and returns at 145 but is recognised at 150 = 6 * 25. The
        // change from 3 to 2 depends on time instead: frame 141 is at 5640 ms, 3000 ms after the
        // first 3 at 2640 ms.
        const int expected = frame <= 65 || frame >= 150 ? 0 : frame <= 140 ? 3 : 2;
        ASSERT_EQ(tracker.Update(image, frame * kFrameMs, kPerson), expected) << frame;
        ASSERT_EQ(tracker.GetTrackedBox(), kPerson);
    }
}

TEST_F(HeadTracker, PutsTheVisualTrackerRight) {
    const cv::Mat image = show({{kPerson, kRed}, {kOther, kBlue}});
    ASSERT_EQ(tracker.Init(image, 0, kPerson, "person"), 0);
    // The visual tracker now reports the wrong person. Its box is believed for five updates, until
    // recognition in the sixth restarts it on the right one.
    visual->box = kOther;
    for (int frame = 1; frame <= 5; ++frame) {
        EXPECT_EQ(tracker.Update(image, frame, kPerson), 0);
        EXPECT_EQ(tracker.GetTrackedBox(), kOther);
    }
    EXPECT_EQ(tracker.Update(image, 6, kPerson), 0);
    EXPECT_EQ(tracker.GetTrackedBox(), kPerson);
    // With parentheses this is a vector of two equal boxes: the start by Init and the restart in
    // update 6.
    EXPECT_EQ(visual->starts, std::vector(2, kPerson));

    // After a failure it rests until somebody is recognised.
    visual->updateStatus = 34;
    EXPECT_EQ(tracker.Update(image, 7, kPerson), 0);
    visual->updateStatus = 0;
    // The visual tracker works again but points at the other person. Updates 8 to 11 come before
    // the next recognition in update 12, so its box must not be taken up.
    visual->box = kOther;
    for (int frame = 8; frame <= 11; ++frame)
        EXPECT_EQ(tracker.Update(image, frame, kPerson), 0);
    EXPECT_EQ(tracker.GetTrackedBox(), kPerson);
}

TEST_F(HeadTracker, LearnsNothingFromFailedEngines) {
    const cv::Mat image = show({{kPerson, kRed}, {kOther, kBlue}});
    ASSERT_EQ(tracker.Init(image, 0, kPerson, "person"), 0);
    engines.looks->status = 25;
    // A failing engine counts as nobody recognised, so the status turns to 3 at update 6. It works
    // again from 13 on, but the next recognition is due at 18.
    for (int frame = 1; frame <= 12; ++frame)
        EXPECT_EQ(tracker.Update(image, frame, kPerson), frame < 6 ? 0 : 3);
    engines.looks->status = 0;
    for (int frame = 13; frame <= 18; ++frame)
        EXPECT_EQ(tracker.Update(image, frame, kPerson), frame < 18 ? 3 : 0);
    EXPECT_EQ(tracker.GetTrackedBox(), kPerson);

    engines.looks->status = 25;
    // A failed Init also ends the track that was running, so the update after it is refused.
    EXPECT_EQ(tracker.Init(image, 0, kPerson, "person"), 1);
    EXPECT_EQ(tracker.Update(image, 1, kPerson), 1);
}

TEST_F(HeadTracker, RefusesWhatItCannotWorkWith) {
    const cv::Mat image = show({{kPerson, kRed}});
    OrqHeadTracker fresh(visual, engines);
    EXPECT_EQ(fresh.Init(image, 0, kPerson, "person"), 1);
    EXPECT_EQ(tracker.Update(image, 1, kPerson), 1);

    EXPECT_EQ(tracker.Init(image, 0, kPerson, "head"), 1);
    EXPECT_EQ(tracker.Init({}, 0, kPerson, "person"), 1);
    // A width of exactly 5 is too small, while the 5.5 further down is enough.
    EXPECT_EQ(tracker.Init(image, 0, {100, 100, 5, 50}, "person"), 1);
    visual->initStatus = 34;
    EXPECT_EQ(tracker.Init(image, 0, kPerson, "person"), 1);
    visual->initStatus = 0;
    ASSERT_EQ(tracker.Init(image, 0, {100, 100, 5.5, 50}, "person"), 0);
    // Unusable input to an update is refused without moving the tracked box.
    EXPECT_EQ(tracker.Update(image, 1, {0, 0, 0, 10}), 1);
    EXPECT_EQ(tracker.Update({}, 1, kPerson), 1);
    EXPECT_EQ(tracker.GetTrackedBox(), cv::Rect2d(100, 100, 5.5, 50));
}

TEST_F(HeadTracker, EndsATrackOnlyForOtherModels) {
    const cv::Mat image = show({{kPerson, kRed}});
    ASSERT_EQ(tracker.Init(image, 0, kPerson, "person"), 0);
    // This setting may change during a track. Another roi_reid ends the track, and the next update
    // returns 1.
    config.max_lost_recover_ms = 9;
    EXPECT_EQ(tracker.SetParameterFromObject(config), 0);
    EXPECT_EQ(tracker.Update(image, 1, kPerson), 0);
    config.roi_reid = "another";
    EXPECT_EQ(tracker.SetParameterFromObject(config), 0);
    EXPECT_EQ(tracker.Update(image, 2, kPerson), 1);
}

TEST_F(HeadTracker, IsConfiguredWithEnginesThatWork) {
    OrqHeadTrackerConfig poor = config;
    poor.detect_interval = 0;
    EXPECT_EQ(tracker.SetParameterFromObject(poor), 1);
    poor = config;
    poor.roi_reid_task_type = "huge";
    EXPECT_EQ(tracker.SetParameterFromObject(poor), 1);
    EXPECT_EQ(tracker.SetParameterFromObject(LongTermPetTrackerConfig()), 5);

    poor = config;
    poor.head_detector_model = "damaged";
    // The status of the engine is handed through as the result. The settings that worked before
    // are gone as well, so the Init below is refused.
    engines.detector("damaged").status = 500;
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(tracker.SetParameterFromObject(poor), 500); }),
                HasSubstr("Failed to create head detector."));
    EXPECT_EQ(tracker.Init(show({{kPerson, kRed}}), 0, kPerson, "person"), 1);

    // The folder is put before the model names of the file, which is why the detectors below are
    // looked up with "models/" in their names.
    EXPECT_EQ(tracker.SetParameter(SETTINGS_FOLDER "OrqHeadTracker.json", "models/"), 0);
    EXPECT_EQ(tracker.Init(show({{kPerson, kRed}}), 0, kPerson, "person"), 0);
    EXPECT_GT(engines.detector("models/det_pcd_363dc61fFP16.kor").calls, 0);
    EXPECT_GT(engines.detector("models/det_head_1b33755bFP16.kor").calls, 0);
}

struct HeadOfPerson : testing::Test {
    HeadOfPerson() {
        detector.script = [this](const cv::Mat& part) {
            cv::Size whole;
            cv::Point corner;
            // The part is a view into the whole frame, so OpenCV can tell where it was cut out.
            // Heads are given in the frame and have to be shifted by that corner, as a detector
            // answers in coordinates of its input.
            part.locateROI(whole, corner);
            window = cv::Rect(corner, part.size());
            std::vector<ObjectDetection> found;
            for (const cv::Rect2d& head : heads)
                found.push_back(scripted::found("head", head - cv::Point2d(corner)));
            return found;
        };
    }

    const cv::Mat image = scripted::picture({});
    const cv::Rect2d person{100, 100, 50, 150};
    const cv::Rect2d first{112, 98, 24, 26};
    std::vector<cv::Rect2d> heads;  ///< In the frame.
    cv::Rect window;                ///< The part that was searched last.
    scripted::Detector detector;
    HeadFollower head;
};

TEST_F(HeadOfPerson, IsSearchedAroundTheirTop) {
    head.Start(image, detector, person);
    // The window is a square of three times the person's width, centred on them, with a fifth of
    // its side above their top: 3 * 50 = 150, x = 125 - 75 = 50, y = 100 - 30 = 70.
    EXPECT_EQ(window, cv::Rect(50, 70, 150, 150));
    head.Update(image, detector, person, true);
    // The flag halves the side to 75. The span from 87.5 to 162.5 shrinks to whole pixels, 88 to
    // 162.
    EXPECT_EQ(window, cv::Rect(88, 85, 74, 75));
    head.Update(image, detector, {-50, 400, 60, 80}, false);
    // The side is 180, so the square spans x from -110 to 70 and y from 364 to 544. The frame of
    // 640 by 480 cuts it to 70 by 116.
    EXPECT_EQ(window, cv::Rect(0, 364, 70, 116));
}

TEST_F(HeadOfPerson, MovesAlongWhileItIsMissing) {
    head.Start(image, detector, person);
    EXPECT_TRUE(head.isMissing());
    // Without a detection a square of 15 pixels stands in for the head, centred on the person at x
    // = 125. It keeps its place relative to the person when they move.
    EXPECT_EQ(head.box(), cv::Rect2d(117.5, 105, 15, 15));
    head.Update(image, detector, person + cv::Point2d(10, 5), false);
    EXPECT_EQ(head.box(), cv::Rect2d(127.5, 110, 15, 15));

    head.Update(image, detector, person, false);
    // Only the first is taken: the second begins at x = 150, where the person ends, and the third
    // is just 4 pixels wide.
    heads = {first, {150, 98, 24, 26}, {112, 98, 4, 26}};
    head.Update(image, detector, person, false);
    EXPECT_FALSE(head.isMissing());
    EXPECT_EQ(head.box(), first);
    EXPECT_EQ(head.plausibleBox(), first);
    heads.clear();
    head.Update(image, detector, person + cv::Point2d(10, 0), false);
    EXPECT_EQ(head.box(), first + cv::Point2d(10, 0));
}

TEST_F(HeadOfPerson, MayBeElsewhereTheLongerItIsMissing) {
    constexpr int kNever = 20;
    // Each case gives the number of updates until a head at a new place is accepted. Intersection
    // over union with the last head is 12 / 36 = 0.33 in the first case and 10.2 / 37.8 = 0.27 in
    // the second, which already costs one more update.
    const std::pair<cv::Rect2d, int> cases[] = {
        {first + cv::Point2d(12, 0), 1},    // It overlaps the last one well,
        {first + cv::Point2d(13.8, 0), 2},  // hardly,
        {{125, 130, 24, 26}, 7},            // not at all,
        {{130, 105, 12, 14}, 12},           // and is much smaller,
        {{60, 100, 24, 26}, kNever},        // or not this person's.
    };
    for (const auto& [next, expected] : cases) {
        heads = {first};
        head.Start(image, detector, person);
        heads = {next};
        int update = 0;
        // The count rises before the head is looked at, so a head accepted at once gives 1. One
        // that is never accepted stops the loop at 20.
        do
            head.Update(image, detector, person, false);
        while (++update < kNever && head.isMissing());
        EXPECT_EQ(update, expected) << next;
    }
}

}  // namespace
}  // namespace vexa
