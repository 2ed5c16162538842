/*
 * Checks two long-term trackers that pair a visual tracker with a detector and, for people, with a
 * comparison of looks. The visual tracker and the detections are scripted, so a test can make one
 * fail while the other still works. Targets labelled "unknown" have no detections to fall back on
 * and rely on the visual tracker's confidence. In the strings of statuses 0 means followed, 3
 * missing and 2 given up.
 */
#include "stage.h"
#include "support/networks.h"
#include "tracking/controllers/longterm/long_term_cf_tracker.h"
#include "tracking/controllers/longterm/long_term_deep_tracker.h"

namespace vexa {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const cv::Mat kEmpty = scripted::picture({});

struct DeepTracker : Stage<LongTermDeepTracker> {
    DeepTracker() : Stage("LongTermDeepTracker.json", "yolov3_mnasnet05_pcd_32bit.kor") {}
};

TEST_F(DeepTracker, RefusesWhatItCannotFollow) {
    const cv::Mat image = show({{kBox, kRed}}, "person");
    EXPECT_EQ(update(image), 1);
    EXPECT_EQ(controller.Init({}, 0, kBox, "person"), 1);
    EXPECT_EQ(controller.Init(image, 0, {300, 200, 5, 5}, "person"), 1);
    EXPECT_EQ(controller.Init(image, 0, {300, 200, NAN, 50}, "person"), 1);
    // A person has to be detected where the caller's box is, and the only detection is at kBox.
    // The car below fails because the detection is a person.
    EXPECT_EQ(controller.Init(image, 0, kFar, "person"), 1);
    EXPECT_EQ(init(image, "car"), 1);
    // An "unknown" target needs no detection. The size is just enough: 5 by 5 was refused above.
    EXPECT_EQ(controller.Init(image, 0, {300, 200, 5, 5.5}, "unknown"), 0);
    EXPECT_EQ(controller.SetParameter(SETTINGS_FOLDER "LongTermBallTracker.json", ""), 1);
    EXPECT_EQ(update(image), 0) << "a refused file changes nothing";

    engines.looks->status = 20;
    // The new settings are accepted although the engine is broken, since it is first needed in
    // init. They end the track all the same.
    ASSERT_EQ(controller.SetParameter(SETTINGS_FOLDER "LongTermDeepTracker.json", "elsewhere/"), 0);
    EXPECT_EQ(update(image), 1);
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(init(image, "unknown"), 1); }),
                HasSubstr("Failed to create re-id context"));
    EXPECT_EQ(update(image), 1);
}

TEST_F(DeepTracker, GivesUpAfterNinetyFramesUntilTheNextInit) {
    const cv::Mat image = show({{kBox, kRed}}, "car");
    ASSERT_EQ(init(image, "car"), 0);
    // The box stays empty until the first update, even though init has succeeded.
    EXPECT_EQ(controller.GetTrackedBox(), cv::Rect2d());
    EXPECT_EQ(updates(image, 3), "000");
    detector.finds.clear();
    // This confidence counts as unsure here, and with no detection to help, each frame is a miss:
    // 90 give 3, the rest 2.
    visual->confidence = 0.85f;
    const std::string log =
        outputOf([&] { EXPECT_EQ(updates(image, 100), repeated(90, '3') + repeated(10, '2')); });
    EXPECT_EQ(std::ranges::count(log, '\n'), 3) << "a line for each change:\n" << log;
    EXPECT_EQ(controller.GetTrackedBox(), kBox);

    visual->confidence = 1;
    // show() has to run again, because the detections were cleared and init needs one for a car.
    ASSERT_EQ(init(show({{kBox, kRed}}, "car"), "car"), 0);
    detector.finds.clear();
    EXPECT_EQ(updates(image, 3), "000");
}

TEST_F(DeepTracker, FindsALostTargetByDetection) {
    const cv::Mat image = show({{kBox, kRed}}, "car");
    ASSERT_EQ(init(image, "car"), 0);
    detector.finds.clear();
    visual->confidence = 0;
    EXPECT_EQ(updates(image, 5), "33333");
    detector.finds = {scripted::found("car", {590, 200, 60, 120})};
    EXPECT_EQ(update(image), 0);
    // The detection reaches to x = 650 but the picture ends at 640, so 50 of its 60 pixels in
    // width remain.
    EXPECT_EQ(controller.GetTrackedBox(), cv::Rect2d(590, 200, 50, 120));
    EXPECT_THAT(visual->starts, ElementsAre(kBox, controller.GetTrackedBox()));
    visual->confidence = 1;
    EXPECT_EQ(updates(image, 3), "000");
}

TEST_F(DeepTracker, LooksForAPersonWhomAnotherHasReplaced) {
    // Colour stands for identity. Below, the figure at kBox changes from red to blue while the
    // visual tracker stays sure of its box, so only the looks can reveal the swap.
    ASSERT_EQ(init(show({{kBox, kRed}, {kFar, kBlue}}, "person"), "person"), 0);
    EXPECT_EQ(updates(show({{kBox, kRed}, {kBeside, kBlue}}, "person"), 6), "000000");
    // The detector looks at the sixth good frame after the last time, and the search begins with the next.
    EXPECT_EQ(updates(show({{kBox, kBlue}, {kBeside, kBlue}}, "person"), 9), "000000333");
    EXPECT_EQ(update(show({{kBox, kBlue}, {kBeside, kRed}}, "person")), 0);
    EXPECT_EQ(controller.GetTrackedBox(), kBeside);
}

TEST_F(DeepTracker, PassesFaultsOfTheModelsOn) {
    const cv::Mat image = show({{kBox, kRed}}, "car");
    for (const char* label : {"car", "unknown"}) {
        ASSERT_EQ(init(image, label), 0);
        ASSERT_EQ(update(image), 0);
        visual->box = kFar;
        // Some faults of the visual tracker have codes of their own and the others become 1. The
        // box it reports along with a fault is not taken over, and the track survives.
        for (const auto& [fault, code] : {std::pair(250, 5), {251, 6}, {252, 7}, {253, 1}, {34, 1}}) {
            visual->updateStatus = fault;
            EXPECT_EQ(update(image), code);
            EXPECT_EQ(controller.GetTrackedBox(), kBox);
        }
        visual->updateStatus = 0;
    }
}

TEST_F(DeepTracker, StartsAgainFromTheLastVerySureFrame) {
    ASSERT_EQ(init(kEmpty, "unknown"), 0);
    visual->confidence = 0.5f;
    EXPECT_EQ(update(kEmpty), 1);  // There is no such frame yet.
    visual->confidence = 0.97f;
    EXPECT_EQ(update(kEmpty), 0);
    visual->confidence = 0.96f;
    // At 0.96 the frame is good enough to follow but not to be remembered. The later restart
    // therefore goes to kBox, seen at 0.97, and not to kBeside.
    visual->box = kBeside;
    EXPECT_EQ(update(kEmpty), 0);
    visual->confidence = 0.5f;
    // Nine unsure frames in a row are reported as 3, and from the tenth on the status is 2.
    EXPECT_EQ(updates(kEmpty, 11), repeated(9, '3') + "22");
    EXPECT_EQ(visual->starts.back(), kBox);
    visual->confidence = 0.9f;
    EXPECT_EQ(update(kEmpty), 0);
    visual->confidence = 0.5f;
    // The sure frame before has ended the row, so counting begins anew.
    EXPECT_EQ(update(kEmpty), 3);

    ASSERT_EQ(init(kEmpty, "unknown"), 0);
    // Init forgets the remembered frame, so there is again nothing to start from.
    EXPECT_EQ(update(kEmpty), 1);
}

TEST_F(DeepTracker, LearnsItsTargetAnewEveryTenVerySureFrames) {
    ASSERT_EQ(init(kEmpty, "unknown"), 0);
    EXPECT_EQ(updates(kEmpty, 9), repeated(9, '0'));
    EXPECT_EQ(visual->starts.size(), 1);
    EXPECT_EQ(updates(kEmpty, 10), repeated(10, '0'));
    // After 19 updates there has been one restart besides init. The next would be due at the
    // twentieth.
    EXPECT_EQ(visual->starts.size(), 2);
}

struct CFTracker : Stage<LongTermCFTracker> {
    CFTracker() : Stage("LongTermCFTracker.json", "yolov3_mnasnet05_pcd_32bit.kor") {
        // The visual tracker is sure throughout these tests, so a status of 3 comes from the
        // detections and looks.
        visual->confidence = 10;
    }
};

TEST_F(CFTracker, MovesOntoTheDetectionEverySixFrames) {
    const cv::Rect2d drifted = kBox + cv::Point2d(20, 0);
    const cv::Mat image = show({{kBox, kRed}}, "car");
    ASSERT_EQ(init(image, "car"), 0);
    EXPECT_EQ(controller.SetParameter(SETTINGS_FOLDER "LongTermDeepTracker.json", ""), 1);
    // The distant car comes first, so the choice has to go by overlap with the tracked box and not
    // by order.
    detector.finds = {scripted::found("car", kFar), scripted::found("car", drifted)};
    EXPECT_EQ(updates(image, 5), "00000");
    EXPECT_THAT(visual->starts, ElementsAre(kBox));
    EXPECT_EQ(update(image), 0);
    EXPECT_THAT(visual->starts, ElementsAre(kBox, drifted));
    EXPECT_EQ(update(image), 0);
    EXPECT_EQ(controller.GetTrackedBox(), drifted);

    detector.finds = {scripted::found("car", kFar)};
    EXPECT_EQ(updates(image, 6), "000000");
    // A check that finds no car nearby neither moves the target nor counts as a loss.
    EXPECT_EQ(visual->starts.size(), 2);
}

TEST_F(CFTracker, KeepsWhatItKnowsOfAPersonBesideAnother) {
    ASSERT_EQ(init(show({{kBox, kRed}}, "person"), "person"), 0);
    EXPECT_EQ(updates(show({{kBox, kRed}}, "person"), 6), "000000");
    EXPECT_THAT(visual->starts, ElementsAre(kBox, kBox));
    EXPECT_EQ(updates(show({{kBox, kRed}, {kBeside, kBlue}}, "person"), 6), "000000");
    EXPECT_EQ(visual->starts.size(), 2);
    // With somebody else close by, the visual tracker is moved and not restarted, so it does not
    // learn its target anew from a picture that may include the neighbour.
    EXPECT_THAT(visual->moves, ElementsAre(kBox));

    // One of the two is gone: the other may hide the target, who is then searched for by their looks.
    EXPECT_EQ(updates(show({{kBox, kBlue}}, "person"), 9), "000000333");
    EXPECT_EQ(update(show({{kBox, kBlue}, {kBeside, kRed}}, "person")), 0);
    EXPECT_EQ(controller.GetTrackedBox(), kBeside);
}

}  // namespace
}  // namespace vexa
