/*
 * Drives an OrqMultiPersonTracker through the FramedGroup fixture, with coloured boxes as people
 * and scripted detectors that find them. A test changes config, calls load(), and then lets show()
 * advance the clock by 33 ms a frame and return the last result. Without lead mode the box spans
 * the heads of everybody; with it, choose() has to come after some frames, as Init gives 2 while
 * nobody is known. Update gives 0 while there is somebody to frame, 3 after a recent loss and 2
 * once the loss has lasted.
 */
#include "framed_group.h"
#include "support/networks.h"
#include "tracking/controllers/inert/inert_configs.h"
#include "tracking/geometry/box_measures.h"

namespace vexa {
namespace {

using scripted::Figure;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

const cv::Rect2d kMiddle(240, 180, 160, 120);

TEST_F(FramedGroup, FramesEverybody) {
    config.use_box_smoother = true;
    load();
    EXPECT_EQ(tracker.Init(image, time, {}, "person"), 0);
    // Ten frames take 330 ms, which is just max_lost_frames. The eleventh goes beyond it and turns
    // 3 into 2.
    EXPECT_EQ(show({}, 10), 3);
    EXPECT_EQ(show({}), 2);
    EXPECT_EQ(tracker.GetTrackedBox(), kMiddle);

    for (int x = 0; x < 200; x += 5) {
        const std::vector<Figure> both = {person(x, kRed), person(600 - x, kGreen, 200)};
        const int result = show(both);
        if (x < 100) continue;  // It takes a few frames until they are known, and the box has reached them.
        EXPECT_EQ(result, 0) << x;
        EXPECT_THAT(tracker.GetTrackedBoxes(), SizeIs(2)) << x;
        const cv::Rect2d all = headOf(both[0].box) | headOf(both[1].box);
        EXPECT_GT(util::BoxIoU(tracker.GetTrackedBox(), all), 0.8) << x;
    }
    EXPECT_EQ(show({}, 30), 2);
    EXPECT_EQ(tracker.GetTrackedBox(), kMiddle);
}

TEST_F(FramedGroup, FollowsTheLeadThroughACrossing) {
    load();
    tracker.SetLeadMode(true);
    EXPECT_EQ(choose(person(0, kRed)), 2) << "nobody is known yet";
    show({person(0, kRed), person(500, kGreen)}, 20);
    ASSERT_EQ(choose(person(0, kRed)), 0);
    const int id = lead().id;
    for (int x = 0; x <= 500; x += 5) {
        const int result = show({person(x, kRed), person(500 - x, kGreen)});
        // The distance between the two is 500 - 2x. This leaves out x from 215 to 285, which is 15
        // frames, and afterwards the lead must still have his id.
        if (std::abs(500 - 2 * x) < 80) continue;  // One hides the other.
        EXPECT_EQ(result, 0) << x;
        EXPECT_EQ(lead().id, id) << x;
        EXPECT_GT(util::BoxIoU(lead().head_box, headOf(person(x, kRed).box)), 0.5) << x;
    }
}

TEST_F(FramedGroup, WaitsForTheLead) {
    load();
    tracker.SetLeadMode(true);
    const Figure other = person(500, kGreen);
    show({person(100, kRed), other}, 20);
    ASSERT_EQ(choose(person(100, kRed)), 0);
    const int id = lead().id;
    EXPECT_EQ(show({person(100, kRed), other}, 10), 0);

    EXPECT_EQ(show({other}, 10), 3);
    EXPECT_EQ(tracker.GetTrackedBox(), kMiddle);
    // By the end of this he has been gone for 20 frames or 660 ms, twice the limit.
    EXPECT_EQ(show({other, person(120, kYellow)}, 10), 2) << "a stranger in his place";
    EXPECT_THAT(tracker.GetTrackedBoxes(), SizeIs(2)) << "who begins no track there";
    EXPECT_EQ(show({other, person(200, kRed)}, 4), 0);
    EXPECT_EQ(lead().id, id);
}

/// He comes out from behind a wall, and isn't known again before he is chosen.
TEST_F(FramedGroup, KeepsALeadWhoTurnsOutToBeKnown) {
    config.merge_interval = 1;
    load();
    tracker.SetLeadMode(true);
    const std::vector<Figure> both = {person(0, kRed), person(400, kGreen)};
    show(both, 20);
    ASSERT_EQ(choose(both[1]), 0);
    const int id = lead().id;
    show({both[0]}, 100);
    // What is in inFront gets into the picture but not into the finds of the detectors, so he is
    // still detected whole and only his looks are hidden.
    inFront = {person(400, kBlue, 150)};
    show(both, 4);
    ASSERT_EQ(choose(both[1]), 0);
    // Unrecognised, he gets a new id. As more of him shows, the lead has to get his old id back,
    // and no show() on the way may end with a lost lead.
    EXPECT_NE(lead().id, id);
    for (int hidden = 100; hidden >= 0; hidden -= 10) {
        inFront = {person(400, kBlue, 260 - hidden)};
        EXPECT_EQ(show(both, 4), 0) << hidden;
    }
    EXPECT_EQ(lead().id, id);
    EXPECT_GT(util::BoxIoU(lead().head_box, headOf(both[1].box)), 0.7);
}

/// Everybody who was ever chosen is framed, and the lead stays away from the edges of the view.
TEST_F(FramedGroup, KeepsTheLeadsHeadFromTheEdges) {
    size = {1000, 500};
    load();
    tracker.SetLeadMode(true);
    const std::vector<Figure> both = {person(70, kRed), person(870, kGreen)};
    show(both, 20);
    ASSERT_EQ(choose(both[1]), 0);
    EXPECT_EQ(show(both, 2), 0);
    // Only the green one was chosen so far, so the red one isn't framed. The fixture turns the
    // smoother off, which allows exact comparisons.
    EXPECT_EQ(tracker.GetTrackedBox(), headOf(both[1].box));
    ASSERT_EQ(choose(both[0]), 0);
    EXPECT_EQ(show(both, 2), 0);
    // The heads lie around 500, so the lead's would be at 100 in a view of 1000.
    EXPECT_EQ(cv::Rect(tracker.GetTrackedBox()), cv::Rect(-112, 100, 1024, 28));
}

TEST_F(FramedGroup, LooksForPeopleByTheClockIfToldTo) {
    for (const bool byTheClock : {false, true}) {
        config.intervals_in_milliseconds = byTheClock;
        load();
        tracker.SetLeadMode(true);
        const int before = people.calls;
        for (int frame = 0; frame < 10; ++frame) {
            // With the 33 ms in show() each turn takes 66 ms. Counted in frames, an interval of 2
            // gives 5 searches in 10 turns; by the clock one is due in each turn.
            time += 33;  // One frame in two is missing.
            show({person(0, kRed)});
        }
        EXPECT_EQ(people.calls - before, byTheClock ? 10 : 5);
    }
}

TEST_F(FramedGroup, LooksAtNoMorePeopleThanItMayAndAtTheLeadFirst) {
    config.max_mot_detections = 2;
    load();
    tracker.SetLeadMode(true);
    const Figure red = person(0, kRed);
    show({red, person(200, kGreen), person(400, kBlue)}, 10);
    EXPECT_THAT(tracker.GetTrackedBoxes(), SizeIs(2));
    ASSERT_EQ(choose(red), 0);
    // He is now the last of three detections with room for two, so a plain cut after the second
    // would lose him.
    EXPECT_EQ(show({person(200, kGreen), person(400, kBlue), red}, 10), 0);
}

TEST_F(FramedGroup, LooksForPeopleAndHeadsAroundTheLead) {
    config.person_region_from_selected = config.head_region_from_selected = true;
    load();
    tracker.SetLeadMode(true);
    const Figure red = person(300, kRed);
    show({red}, 20);
    ASSERT_EQ(choose(red), 0);

    std::vector<cv::Size> searched;
    const auto inPart = [&](const ObjectDetection& whole) {
        // whole is captured by value because the argument is a temporary, gone by the time the
        // detector runs. The part has to be a view into the frame and not a copy: only then does
        // locateROI tell its offset, which box and joints are made relative to.
        return [&, whole](const cv::Mat& part) {
            cv::Size size;
            cv::Point offset;
            part.locateROI(size, offset);
            searched.push_back(part.size());
            ObjectDetection found = whole;
            found.box -= cv::Point2d(offset);
            for (cv::Point2f& point : found.keypoints)
                point -= cv::Point2f(offset);
            return std::vector{found};
        };
    };
    people.script = inPart(standing(red.box));
    heads.script = inPart(scripted::found("head", headOf(red.box)));
    EXPECT_EQ(show({red}, 2), 0);
    EXPECT_THAT(searched, ElementsAre(cv::Size(234, 234), cv::Size(240, 240)));
    EXPECT_EQ(tracker.GetTrackedBox(), headOf(red.box));

    std::vector<ObjectDetection> found;
    ASSERT_TRUE(tracker.GetPersonDetection(image, found, false));
    ASSERT_THAT(found, SizeIs(1));
    // The script took the offset away, so equality means that the tracker has added it again, to
    // the joints as well.
    EXPECT_EQ(found[0].box, red.box);
    EXPECT_EQ(found[0].keypoints, standing(red.box).keypoints);
}

TEST_F(FramedGroup, LooksCloselyForAMissedHead) {
    load();
    tracker.SetLeadMode(true);
    const Figure red = person(300, kRed);
    show({red}, 20);
    ASSERT_EQ(choose(red), 0);
    scripted::Detector& closer = engines.detector("light heads");
    tracker.WatchHeadBoxDetections(image);
    EXPECT_EQ(closer.calls, 0) << "no head was missed";

    heads.script = [](const cv::Mat&) { return std::vector<ObjectDetection>(); };
    show({red}, 2);
    closer.finds = {scripted::found("head", {48, 30, 30, 30})};
    tracker.WatchHeadBoxDetections(image);
    tracker.WatchHeadBoxDetections(image);
    EXPECT_EQ(closer.calls, 1) << "it was found";
    show({red});
    // The find at (48, 30) is relative to the part searched, which therefore begins at (270, 52)
    // in the image. It reaches the box with the next Update.
    EXPECT_EQ(tracker.GetTrackedBox(), cv::Rect2d(318, 82, 30, 30));
}

TEST_F(FramedGroup, SaysWhyItCannotWork) {
    const cv::Rect2d box = person(0, kRed).box;
    EXPECT_EQ(tracker.Init(image, 0, box, "person"), 34);
    EXPECT_EQ(tracker.Update(image, 0, box), 34);
    EXPECT_EQ(tracker.SetParameter("settings.json", ""), 5);
    EXPECT_EQ(tracker.SetParameterFromObject(LongTermFearTrackerConfig()), 5);
    std::vector<ObjectDetection> found;
    EXPECT_FALSE(tracker.GetHeadDetection(image, found, true));

    config.roi_reid_task_type = "huge";
    EXPECT_EQ(tracker.SetParameterFromObject(config), 1);
    config.roi_reid_task_type = "full";
    engines.detector("light heads").status = 20;
    engines.looks->status = 21;
    // Both networks fail here, and the 21 of the looks is what comes back; the 20 shows once that
    // one works.
    EXPECT_EQ(tracker.SetParameterFromObject(config), 21);
    engines.looks->status = 0;
    EXPECT_EQ(tracker.SetParameterFromObject(config), 20);
    engines.detector("light heads").status = 0;
    load();

    EXPECT_EQ(tracker.Init(image, 0, box, "head"), 1);
    EXPECT_EQ(tracker.Update({}, 0, box), 1);
    // Without lead mode Init does without an image; with it the same call is refused. A box 5 wide
    // is refused there too, while 5.5 passes and gives 2, as nobody is known.
    EXPECT_EQ(tracker.Init({}, 0, box, "person"), 0);
    tracker.SetLeadMode(true);
    EXPECT_EQ(tracker.Init(image, 0, box, "head"), 1);
    EXPECT_EQ(tracker.Init({}, 0, box, "person"), 1);
    EXPECT_EQ(tracker.Init(image, 0, {0, 0, 5, 100}, "person"), 1);
    EXPECT_EQ(tracker.Init(image, 0, {0, 0, 5.5, 100}, "person"), 2);
    // A failing detector counts as nobody found, so Update gives 3 and not 25. GetPersonDetection
    // does report the failure.
    people.status = heads.status = 25;
    EXPECT_EQ(show({}, 10), 3);
    EXPECT_FALSE(tracker.GetPersonDetection(image, found, true));
}

}  // namespace
}  // namespace vexa
