/*
 * Checks the parts a framing tracker is built from with plain numbers and no networks: the head
 * box worked out from a person's joints, the removal of double finds, the trust and smoothing in
 * HeadInfo, and the regions to search. The joints come as 17 points with 17 scores, and the tests
 * move single ones to see what the result depends on.
 */
#include "framed_group.h"
#include "tracking/crowds/framing/person_heads.h"
#include "tracking/crowds/framing/person_pose.h"
#include "tracking/crowds/framing/regions.h"

namespace vexa {
namespace {

using testing::ElementsAre;

TEST(PersonPose, TellsWhereTheHeadIs) {
    ObjectDetection person = scripted::found("person", {0, 0, 200, 400});
    person.keypoints.assign(17, {100, 50});
    person.keypoint_scores.assign(17, 0.6f);
    const auto headWith = [&](float ears, float shoulders) {
        person.keypoints[3].x = 100 + ears;
        person.keypoints[5].x = 100 + shoulders;
        const cv::Rect2d head = EstimateHeadBox(PersonPose(person)).value_or(cv::Rect2d());
        EXPECT_NEAR(centreOf(head).x, 100 + ears / 2, 1e-4);
        EXPECT_NEAR(centreOf(head).y, 50 - 0.15 * head.height, 1e-4);
        return std::vector{std::lround(100 * head.width), std::lround(100 * head.height)};
    };
    // The height is 1.2 times the width in each case. Ears 40 apart give 48.4 by 58.08. With ears
    // 5 apart the shoulders matter: 100 apart they give a width of 60, and 20 apart one of 50, a
    // quarter of the box.
    EXPECT_THAT(headWith(40, 100), ElementsAre(4840, 5808));
    EXPECT_THAT(headWith(5, 100), ElementsAre(6000, 7200)) << "from the side";
    EXPECT_THAT(headWith(5, 20), ElementsAre(5000, 6000));

    EXPECT_TRUE(IsPersonPoseReliable(PersonPose(person)));
    person.keypoint_scores[0] = -0.2f;
    EXPECT_FALSE(IsPersonPoseReliable(PersonPose(person)));
    person.box.width = 0;
    EXPECT_FALSE(EstimateHeadBox(PersonPose(person)));
    person.box.width = 200;
    // 16 scores for 17 joints don't fit together, so neither function accepts the pose.
    person.keypoint_scores.pop_back();
    EXPECT_FALSE(EstimateHeadBox(PersonPose(person)));
    EXPECT_FALSE(IsPersonPoseReliable(PersonPose(person)));
}

TEST(PersonPose, DropsWhoWasFoundTwice) {
    std::vector<ObjectDetection> people;
    for (const double x : {0, 15, 31, 200})
        people.push_back(standing({x, 0, 60, 160}));
    people.push_back(scripted::found("person", {0, 0, 60, 160}));  // Nobody knows where his head is.
    people[1].score = 0.95f;
    dropTwins(people);
    std::vector<double> places;
    for (const ObjectDetection& person : people)
        places.push_back(person.box.x);
    // The one at 0 is 15 away from the one scored 0.95 and goes, while 31 is 16 away and stays.
    // The last has the same box as the dropped one, but stays for want of joints.
    EXPECT_THAT(places, ElementsAre(15, 31, 200, 0));
}

TEST(HeadInfo, LosesAndRegainsTrustSlowly) {
    HeadInfo head({0, 0, 20, 24}, 1);
    std::vector<bool> trust;
    for (const bool isSeen : {false, true, true, true, true}) {
        head.SeePose(isSeen);
        trust.push_back(head.IsReliable());
    }
    EXPECT_THAT(trust, ElementsAre(false, false, false, false, true));
}

TEST(HeadInfo, KeepsWithinThePersonAndStartsAnewAfterALoss) {
    const cv::Rect2d person(0, 0, 100, 300);
    HeadInfo head({40, 10, 20, 24}, 1);
    head.Match({0, 0, 200, 5}, person, 1);
    // The centre (100, 2.5) is kept while the size becomes 100 by 12, so the corner is at 100 - 50
    // = 50 and 2.5 - 6 = -3.5. Estimate then moves just the centre, to (112, 21).
    EXPECT_EQ(head.Box(), cv::Rect2d(50, -3.5, 100, 12));
    head.Estimate({92, -4, 40, 50}, person);
    EXPECT_EQ(head.Box(), cv::Rect2d(62, 15, 100, 12)) << "a detected head keeps its size";
    EXPECT_GT(cv::norm(head.SmoothedBox().tl() - head.Box().tl()), 1);
    head.Lose();
    head.Match({70, 10, 20, 24}, person, 2);
    EXPECT_LT(cv::norm(head.SmoothedBox().tl() - head.Box().tl()), 1e-6);
}

TEST(Regions, StayInTheFrame) {
    const cv::Size frame(1000, 1000);
    // 100 + 1.25 * 100 is 225, from 437.5 to 662.5. The edges are rounded to 438 and 662, which
    // leaves 224.
    EXPECT_EQ(ComputeContextRegion({500, 500, 100, 100}, frame, 1.25), cv::Rect(438, 438, 224, 224));
    EXPECT_EQ(ComputeContextRegion({}, frame, 1.25), cv::Rect());
    EXPECT_EQ(ComputeContextRegion({2000, 0, 100, 100}, frame, 1.25), cv::Rect());
    // Centred on 630 the region would begin at 580 and leave the frame. It is moved instead of
    // cut, to 640 - 100 - 1 = 539, and keeps its size.
    EXPECT_EQ(MakeSearchRegion({630, 240}, 100, {640, 480}), cv::Rect(539, 190, 100, 100));
    EXPECT_EQ(MakeSearchRegion({10, 470}, 100, {640, 480}), cv::Rect(0, 379, 100, 100));
    EXPECT_EQ(MakeSearchRegion({320, 240}, 5000, {640, 480}), cv::Rect(0, 0, 640, 480));
    EXPECT_EQ(centredQuarter({1280, 720}), cv::Rect2d(480, 270, 320, 180));
}

}  // namespace
}  // namespace vexa
