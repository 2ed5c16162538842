/*
 * Tests how failures of a correlation filter tracker are noticed, named and recovered from.
 * RunNearPersonFailureDetect notes who is near the target and when its looks may be learned,
 * RunFailureDetect turns a poor score into a status, and RunFailureRecovery looks for the target
 * again. What the first one notes affects the other two, so the order of calls matters. Scripted
 * detections and plain coloured boxes take the place of real people.
 */
#include "tracking/recovery/cf_failure_recovery.h"

#include <gmock/gmock.h>

#include "support/scripted_trackers.h"
#include "vision/common/constants.h"

namespace vexa {
namespace {

using scripted::found;
using enum FailureStatus;

const cv::Scalar kRed(40, 40, 200), kBlue(200, 60, 40);
const cv::Rect2d kBox(200, 100, 60, 120), kNear(264, 100, 60, 120);

class CFRecovery : public testing::Test {
protected:
    // Gives a fresh recovery that has learned the red target, with the target as its only
    // detection, so cases don't affect each other.
    CFFailureRecovery started(const char* targetClass = label::kPerson) {
        CFFailureRecovery recovery(detector, looks, targetClass);
        EXPECT_EQ(recovery.Init(image, {.box = kBox, .detections = {found(targetClass, kBox)}}), 0);
        return recovery;
    }

    std::shared_ptr<scripted::Detector> detector = std::make_shared<scripted::Detector>();
    std::shared_ptr<scripted::Looks> looks = std::make_shared<scripted::Looks>();
    const cv::Mat image = scripted::picture({{kBox, kRed}});
    const cv::Mat empty = scripted::picture({});
    TargetSighting sighting;
    cv::Rect2d box;
    bool isNear = false;
};

TEST_F(CFRecovery, ComparesScoresWithThoseBefore) {
    // After three scores of 1, a score of 0.3 is a failure though it is above the 0.2 passed with
    // it: the fall from earlier scores decides. A score of 0.35 still passes.
    for (const auto& [score, expected] :
         {std::pair(0.35f, NoFailure), {0.3f, Lost}, {0.2f, Lost}, {0.1f, Lost}}) {
        CFFailureRecovery recovery = started(label::kBall);
        for (int frame = 0; frame < 3; ++frame)
            EXPECT_EQ(recovery.RunFailureDetect(image, kBox, kBox, 1, 1), NoFailure);
        EXPECT_EQ(recovery.RunFailureDetect(image, kBox, kBox, score, 0.2f), expected) << score;
    }
}

TEST_F(CFRecovery, TellsWhatHidesTheTarget) {
    // The score is equally bad in these cases. If the target's looks are still in the box, it
    // counts as lost; if they are gone, something hides it.
    EXPECT_EQ(started().RunFailureDetect(image, kBox, kBox, 0, 1), Lost);
    EXPECT_EQ(started().RunFailureDetect(empty, kBox, kBox, 0, 1), Occlusion);
    EXPECT_EQ(started(label::kBall).RunFailureDetect(empty, kBox, kBox, 0, 1), Occlusion);

    CFFailureRecovery recovery = started();
    detector->finds = {found(label::kPerson, kBox), found(label::kPerson, kNear)};
    EXPECT_EQ(recovery.RunNearPersonFailureDetect(image, kBox, box, isNear), 0);
    EXPECT_TRUE(isNear);
    // Nobody is detected any more, but the neighbour noted by the call before makes this an
    // occlusion by a person.
    detector->finds.clear();
    EXPECT_EQ(recovery.RunFailureDetect(empty, kBox, kBox, 0, 1), PersonOcclusion);
}

TEST_F(CFRecovery, FollowsThePeopleAround) {
    CFFailureRecovery recovery = started();
    const auto update = [&](const std::vector<cv::Rect2d>& people, const cv::Scalar& colour) {
        detector->finds.clear();
        for (const cv::Rect2d& person : people)
            detector->finds.push_back(found(label::kPerson, person));
        return recovery.RunNearPersonFailureDetect(scripted::picture({{kBox, colour}}), kBox, box, isNear);
    };
    // Puts the recovery into a failed state by hand and offers the target box in a colour. It ends
    // in NoFailure only if that colour belongs to the looks learned so far.
    const auto isRecognised = [&](const cv::Scalar& colour) {
        detector->finds = {found(label::kPerson, kBox)};
        recovery.RunFailureDetect(empty, kBox, kBox, 1, 0);
        recovery.SetFailureStatus(PersonOcclusion);
        return recovery.RunFailureRecovery(scripted::picture({{kBox, colour}}), sighting) == NoFailure;
    };
    EXPECT_EQ(update({}, kRed), 35);
    EXPECT_EQ(update({kBox, kNear}, kBlue), 0);
    EXPECT_EQ(box, kBox);
    EXPECT_TRUE(isNear);
    EXPECT_FALSE(isRecognised(kBlue));  // Nobody's looks are learned while another person is near.
    // The neighbour has just gone, and one frame alone isn't trusted yet: isNear stays true until
    // the second, which is also when blue is learned.
    EXPECT_EQ(update({kBox}, kBlue), 36);
    EXPECT_TRUE(isNear);
    EXPECT_EQ(update({kBox}, kBlue), 0);
    EXPECT_FALSE(isNear);
    EXPECT_TRUE(isRecognised(kBlue));
}

TEST_F(CFRecovery, LeavesOtherClassesAlone) {
    // Set beforehand, so that the check below shows the call left it untouched.
    isNear = true;
    EXPECT_EQ(started(label::kBall).RunNearPersonFailureDetect(empty, kBox, box, isNear), 0);
    EXPECT_TRUE(isNear);
    EXPECT_EQ(detector->calls, 0);
}

TEST_F(CFRecovery, RefusesWhatItCannotStartWith) {
    CFFailureRecovery recovery(detector, looks, label::kPerson);
    const cv::Rect2d outside(900, 100, 60, 120);
    EXPECT_EQ(
        recovery.Init(image, {.box = outside, .detections = {found(label::kPerson, outside)}, .index = 1}),
        39);
    EXPECT_EQ(recovery.Init({}, {.box = kBox}), 2);
    // After a refused start the recovery can still be called, and reports the target as lost.
    EXPECT_EQ(recovery.RunFailureDetect(image, kBox, kBox, 0, 1), Lost);
    // A failure of the looks engine is handed on with its own code.
    looks->status = 20;
    EXPECT_EQ(CFFailureRecovery(detector, looks, label::kPerson).Init(image, {.box = kBox}), 20);
}

}  // namespace
}  // namespace vexa
