/*
 * Checks a pet tracker on drawn figures: where it searches in each update, how long it waits for a
 * pet that has vanished, how it finds the pet again and which calls it refuses. The shared fixture
 * supplies the scripted engines and the visual tracker. Status 0 means followed, 3 missing, 2
 * given up and 1 refused.
 */
#include <gmock/gmock.h>

#include "tracking/controllers/pet/orq_pet_tracker.h"
#include "tracking_galleries/stage.h"

namespace vexa {
namespace {

using testing::ElementsAre;

const cv::Rect2d kPet(200, 200, 60, 40);
const cv::Rect2d kOther(450, 200, 60, 40);

struct PetTracker : Stage {
    PetTracker() {
        // These replace the defaults of the base before the first show(), which reads them to
        // decide which detector finds the figures and under which label.
        label = "dog";
        detectorModel = "pets";
        config.pet_detector_model = "pets";
        config.light_pet_detector_model = "light";
        config.platform = ConfigPlatform::Desktop;
        EXPECT_EQ(tracker.SetParameterFromObject(config), 0);
    }

    LongTermPetTrackerConfig config{ConfigPlatform::Desktop};
    OrqPetTracker tracker{visual, engines};
};

TEST_F(PetTracker, SearchesTheWholeFrameAndItsSurroundingsInTurn) {
    std::vector<cv::Rect> searched;
    engines.detector("pets").script = [&](const cv::Mat& part) {
        cv::Size whole;
        cv::Point corner;
        part.locateROI(whole, corner);
        searched.emplace_back(corner, part.size());
        std::vector<ObjectDetection> found;
        for (const cv::Rect2d& box : {kPet, kOther}) {
            // A figure is found only if it lies wholly inside the searched part, that is, if the
            // intersection keeps its full area.
            if (cv::Rect(box).area() == (cv::Rect(box) & searched.back()).area())
                found.push_back(scripted::found("dog", box - cv::Point2d(corner)));
        }
        return found;
    };
    const cv::Mat image = show({{kPet, kRed}, {kOther, kBlue}});
    ASSERT_EQ(tracker.Init(image, 0, kPet, "pet"), 0);
    for (int frame = 1; frame <= 15; ++frame) {
        EXPECT_EQ(tracker.Update(image, frame, kPet), 0);
        EXPECT_EQ(tracker.GetTrackedBox(), kPet);
    }
    const cv::Rect whole(0, 0, 640, 480);
    // Both regions are squares around the pet's centre (230, 220), with sides of two and three
    // times its longer side of 60.
    const cv::Rect twice(170, 160, 120, 120);
    const cv::Rect thrice(140, 130, 180, 180);
    // The first entry is the search by Init, the other 15 are one per update. Every fifth update
    // looks further afield, in turn in the whole frame (5 and 15) and in the larger square (10).
    EXPECT_THAT(searched, ElementsAre(whole, twice, twice, twice, twice, whole, twice, twice, twice, twice,
                                      thrice, twice, twice, twice, twice, whole));
}

TEST_F(PetTracker, IsPatientAndThenKnowsThePetByItsLooks) {
    ASSERT_EQ(tracker.Init(show({{kPet, kRed}, {kOther, kBlue}}), 0, kPet, "pet"), 0);
    const cv::Mat without = show({{kOther, kBlue}});
    // Three misses in a row are tolerated, and the fourth is reported.
    for (int update = 1; update <= 3; ++update)
        EXPECT_EQ(tracker.Update(without, 1000, kPet), 0);
    EXPECT_EQ(tracker.Update(without, 1040, kPet), 3);
    EXPECT_EQ(tracker.Update(without, 6000, kPet), 3);
    // Time counts from the first miss at 1000 ms, not from the first report at 1040. At 6000
    // exactly 5000 ms have passed, which is still allowed, and 6001 is over the limit.
    EXPECT_EQ(tracker.Update(without, 6001, kPet), 2);
    EXPECT_EQ(tracker.GetTrackedBox(), kPet);

    const cv::Rect2d elsewhere(40, 400, 60, 40);
    const cv::Mat back = show({{kOther, kBlue}, {elsewhere, kRed}});
    // The pet is far from its last place, so only its colour tells it from the other one. A single
    // update is enough, even after status 2.
    EXPECT_EQ(tracker.Update(back, 6040, kPet), 0);
    EXPECT_EQ(tracker.GetTrackedBox(), elsewhere);
}

TEST_F(PetTracker, StartsWithWhatTheFrameShowsOfThePet) {
    const cv::Mat image = show({});
    OrqPetTracker fresh(visual, engines);
    EXPECT_EQ(fresh.Init(image, 0, kPet, "pet"), 1);
    EXPECT_EQ(fresh.SetParameter("settings.json", ""), 5);
    EXPECT_EQ(tracker.Update(image, 0, kPet), 1);
    EXPECT_EQ(tracker.Init(image, 0, kPet, "cat"), 1);
    EXPECT_EQ(tracker.Init(cv::Mat(100, 5, CV_8UC3), 0, kPet, "pet"), 1);
    // Just 5 pixels of the width lie in the frame, which is too little. The next box keeps 10 by
    // 10 pixels and is accepted, cut to that part.
    EXPECT_EQ(tracker.Init(image, 0, {635, 200, 60, 40}, "pet"), 1);
    ASSERT_EQ(tracker.Init(image, 0, {630, 470, 60, 40}, "pet"), 0);
    EXPECT_EQ(tracker.GetTrackedBox(), cv::Rect2d(630, 470, 10, 10));
    EXPECT_EQ(tracker.Update(image, 1, {0, 0, 0, 9}), 1);
}

}  // namespace
}  // namespace vexa
