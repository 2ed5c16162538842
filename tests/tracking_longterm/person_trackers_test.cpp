/*
 * Checks two trackers for people that start from a box given by the caller with each update. The
 * first moves that box onto a matching detection, with the looks deciding between several. The
 * second runs the real Staple tracker and lets a detector correct it in every fourth update, so
 * its expected boxes and statuses follow that rhythm. Other targets of the second tracker take a
 * path without these corrections.
 */
#include "stage.h"
#include "tracking/controllers/person/person_tracker.h"
#include "tracking/controllers/person/staple_person_tracker.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/single/staple/staple_tracker.h"

namespace vexa {
namespace {

struct PersonTracker : Stage<PersonTrackerv2> {
    PersonTracker() : Stage("PersonTrackerv2.json", "yolov3_mnasnet05_pcd_32bit.kor") {}
};

TEST_F(PersonTracker, MovesTheCallersBoxOntoThePerson) {
    const cv::Mat image = show({{kBox, kRed}}, "person");
    EXPECT_EQ(update(image), 1);
    EXPECT_EQ(init(image, "pet"), 1);
    ASSERT_EQ(init(image, "person"), 0);
    EXPECT_EQ(controller.SetParameter(SETTINGS_FOLDER "StaplePersonTracker.json", ""), 1);
    const auto moved = [](double x) { return kBox + cv::Point2d(x, 0); };
    EXPECT_EQ(controller.Update(image, 1, moved(40)), 0);
    EXPECT_EQ(controller.GetTrackedBox(), kBox);
    EXPECT_EQ(controller.Update(image, 2, moved(50)), 3);  // They overlap by less than a tenth.
    // Without a match the caller's box is kept as it is.
    EXPECT_EQ(controller.GetTrackedBox(), moved(50));
    detector.finds[0].score = 0.2f;
    // A score of 0.2 is too low to count, while 0.3 below is enough. With the miss in update 2
    // this makes three times 3, and the fourth miss in a row gives 2.
    EXPECT_EQ(updates(image, 4), "3322");
    detector.finds[0].score = 0.3f;
    EXPECT_EQ(controller.Update(image, 7, kBox), 0);

    // Two overlap the box: now the looks decide.
    const cv::Rect2d left = moved(-25);
    const cv::Rect2d right = moved(35);
    // The left figure is nearer to the box, 25 pixels off against 35, but has the wrong colour. If
    // neither has the right one, as below, the person is missing.
    EXPECT_EQ(controller.Update(show({{left, kBlue}, {right, kRed}}, "person"), 8, kBox), 0);
    EXPECT_EQ(controller.GetTrackedBox(), right);
    EXPECT_EQ(controller.Update(show({{left, kBlue}, {right, kBlue}}, "person"), 9, kBox), 3);

    ASSERT_EQ(controller.SetParameterFromObject(DetectPersonTrackerConfig()), 0);
    EXPECT_EQ(update(image), 1);
}

TEST_F(PersonTracker, SearchesAroundTheLastConfirmedPlace) {
    cv::Mat searched;
    detector.script = [&](const cv::Mat& image) {
        cv::Mat shown;
        cv::cvtColor(image, shown, cv::COLOR_BGR2GRAY);
        searched = shown.clone();
        return detector.finds;
    };
    // The detector gets a picture that is black outside the searched region, so the bounding box
    // of the non-zero pixels is that region.
    const auto region = [&] { return cv::boundingRect(searched); };
    const cv::Mat image = show({{kBox, kRed}}, "person");
    ASSERT_EQ(init(image, "person"), 0);
    EXPECT_EQ(update(image), 0);
    EXPECT_EQ(region(), cv::Rect(240, 80, 180, 360));
    detector.finds[0].box = kBeside;
    EXPECT_EQ(controller.Update(image, 0, kBeside), 0);
    // The caller's box has moved on, but the search still goes around the place confirmed before.
    // Only the next update searches 64 pixels further right.
    EXPECT_EQ(region(), cv::Rect(240, 80, 180, 360));
    detector.finds.clear();
    EXPECT_EQ(updates(image, 2), "33");
    EXPECT_EQ(region(), cv::Rect(304, 80, 180, 360));
    // The smaller picture cuts the region to 400 - 304 = 96 by 300 - 80 = 220. Its grey of 9 is
    // needed, as black could not be told from the masked part.
    EXPECT_EQ(update(cv::Mat(300, 400, CV_8UC3, cv::Scalar::all(9))), 3);
    EXPECT_EQ(region(), cv::Rect(304, 80, 96, 220));
    // An empty picture counts as one more miss, the fourth in a row.
    EXPECT_EQ(update({}), 2);
}

/// The real Staple tracker on drawn people.
class StaplePerson : public testing::Test {
protected:
    StaplePerson() {
        EXPECT_EQ(controller.SetParameter(SETTINGS_FOLDER "StaplePersonTracker.json", "models/"), 0);
    }

    scripted::Engines engines;
    // The name has to be the folder given to SetParameter followed by the model name in the file,
    // or the detections set here would not reach the controller.
    scripted::Detector& detector = engines.detector("models/yolov3_mnasnet05_pcd_32bit.kor");
    StaplePersonTracker controller{std::make_shared<vot::StapleTrackerv2>(), engines};
};

TEST_F(StaplePerson, IsPlacedByTheDetectorInEveryFourthUpdate) {
    const cv::Mat image = scripted::picture({{kBox, kRed}});
    EXPECT_EQ(controller.Update(image, 1, kBox), 1);
    const cv::Rect2d detected(296, 196, 68, 128);
    detector.finds = {scripted::found("person", detected)};
    ASSERT_EQ(controller.Init(image, 0, kBox, "person"), 0);
    cv::Rect2d box = kBox;
    for (int update = 1; update <= 8; ++update) {
        // The detection changes at update 5, but the detector is next heard at update 8, so
        // updates 5 to 7 keep the older place.
        if (update == 5) detector.finds[0].box = kBox;
        ASSERT_EQ(controller.Update(image, update, box), 0);
        box = controller.GetTrackedBox();
        EXPECT_EQ(box, update < 4 || update == 8 ? kBox : detected) << update;
    }
}

TEST_F(StaplePerson, IsLostOnceUnseenForLongEnough) {
    const cv::Mat image = scripted::picture({{kBox, kRed}});
    detector.finds = {scripted::found("person", kBox)};
    ASSERT_EQ(controller.Init(image, 0, kBox, "person"), 0);
    for (int update = 1; update <= 110; ++update) {
        // The checks at 8, 12 and so on up to 92 are the 22 that may fail, as 90 / 4 is rounded
        // down. The one at 96 = 4 * 24 is one too many.
        const bool isSeen = update <= 4;
        if (!isSeen) detector.finds.clear();
        // After the check in the fourth update, 90 / 4 more may fail.
        ASSERT_EQ(controller.Update(isSeen ? image : scripted::picture({}), update, kBox),
                  update < 4 * (1 + 22 + 1) ? 0 : 2)
            << update;
    }
}

TEST_F(StaplePerson, MayAllButLeaveThePicture) {
    const cv::Rect2d atEdge(0, 200, 60, 120);
    const cv::Mat image = scripted::picture({{atEdge, kRed}});
    detector.finds = {scripted::found("person", atEdge)};
    ASSERT_EQ(controller.Init(image, 0, atEdge, "person"), 0);
    cv::Rect2d box = atEdge;
    for (int update = 1; update <= 12; ++update) {
        // First too little is left to learn colours from, and then too little to follow at all.
        detector.finds = {scripted::found("person", {update <= 8 ? -48. : -56., 200, 60, 120})};
        ASSERT_EQ(controller.Update(image, update, box), 0) << update;
        box = controller.GetTrackedBox();
    }
}

TEST_F(StaplePerson, LeavesOtherTargetsToTheLongTermTracker) {
    detector.finds = {scripted::found("car", kBox)};
    const cv::Mat image = scripted::picture({{kBox, kRed}});
    ASSERT_EQ(controller.Init(image, 0, kBox, "car"), 0);
    EXPECT_EQ(controller.Update(image, 1, kBox), 0);
    // The real tracker need not hit the box exactly, so a large overlap is enough.
    EXPECT_GT(util::BoxIoU(controller.GetTrackedBox(), kBox), 0.9);
    // A person can be started without being detected, as the detector finds only a car here.
    EXPECT_EQ(controller.Init(image, 0, kBox, "person"), 0);
    EXPECT_EQ(controller.GetTrackedBox(), cv::Rect2d());
    EXPECT_EQ(controller.Init(image, 0, {300, 200, 5, 5}, "car"), 1);
    // The refused Init has ended the earlier track.
    EXPECT_EQ(controller.Update(image, 1, kBox), 1);  // Not the car from before.

    StaplePersonTracker other(std::make_shared<scripted::VisualTracker>(), engines);
    EXPECT_EQ(other.Init(image, 0, kBox, "person"), 1);
    EXPECT_EQ(other.Init(image, 0, kBox, "car"), 1);  // There are no settings yet.
    EXPECT_EQ(other.Update(image, 0, kBox), 1);
}

}  // namespace
}  // namespace vexa
