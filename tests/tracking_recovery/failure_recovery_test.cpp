#include "tracking/recovery/failure_recovery.h"

#include <gmock/gmock.h>

#include "support/scripted_trackers.h"
#include "vision/common/constants.h"

namespace vexa {
namespace {

using scripted::found;
using enum FailureStatus;

const cv::Scalar kRed(40, 40, 200), kBlue(200, 60, 40), kGreen(50, 180, 50);
const cv::Rect2d kBox(300, 200, 30, 40);  // Its diagonal is 50.

class Recovery : public testing::Test {
protected:
    /// Starts with a red figure in the box, and loses it.
    FailureRecovery lost(FailureStatus status, const std::string& targetClass = label::kPerson) {
        FailureRecovery recovery(detector, looks, targetClass);
        EXPECT_EQ(recovery.Init(scripted::picture({{kBox, kRed}}), {.box = kBox}), 0);
        recovery.RunFailureDetect(empty, kBox, kBox, 1, 0);
        recovery.SetFailureStatus(status);
        return recovery;
    }

    std::shared_ptr<scripted::Detector> detector = std::make_shared<scripted::Detector>();
    std::shared_ptr<scripted::Looks> looks = std::make_shared<scripted::Looks>();
    const cv::Mat empty = scripted::picture({});
    TargetSighting sighting;
};

TEST_F(Recovery, GivesUpByStepsWhenNobodyComes) {
    const struct {
        FailureStatus from;
        std::map<int, FailureStatus> changes;  // By the attempt that brings them.
    } cases[] = {
        {Lost, {{16, OcclusionLost}, {91, ObjectLoss}}},
        {Occlusion, {{3, OcclusionLost}, {91, ObjectLoss}}},
        {PersonOcclusion, {{91, ObjectLoss}}},
        {OcclusionLost, {{91, ObjectLoss}}},
    };
    for (const auto& [from, changes] : cases) {
        FailureRecovery recovery = lost(from);
        FailureStatus expected = from;
        for (int attempt = 1; attempt <= 100; ++attempt) {
            if (changes.contains(attempt)) expected = changes.at(attempt);
            ASSERT_EQ(recovery.RunFailureRecovery(empty, sighting), expected)
                << "from " << static_cast<int>(from) << " after " << attempt;
        }
        EXPECT_EQ(recovery.RunFailureDetect(empty, kBox, kBox, 1, 0), ObjectLoss);
        EXPECT_EQ(sighting.box, cv::Rect2d());
        ASSERT_EQ(recovery.Init(empty, {.box = kBox}), 0);
        EXPECT_EQ(recovery.RunFailureDetect(empty, kBox, kBox, 1, 0), NoFailure);
    }
}

cv::Rect2d moved(double x, double y, cv::Size2d size = kBox.size()) {
    return {kBox.tl() + cv::Point2d(x, y), size};
}

TEST_F(Recovery, FindsByDetectionWhatIsNearTheLastPlace) {
    const auto ball = [](const cv::Rect2d& box, float score = 0.5f) {
        return found(label::kBall, box, score);
    };
    const std::vector five(5, ball(moved(300, 0)));
    const auto withFive = [&](const ObjectDetection& one) {
        std::vector<ObjectDetection> all = five;
        all.push_back(one);
        return all;
    };
    const struct {
        const char* what;
        FailureStatus from;
        std::vector<ObjectDetection> finds;
        int index;  // -1 if it isn't found.
        std::size_t listed = 1;
    } cases[] = {
        {"the only one, anywhere", Lost, {ball(moved(-300, 0), 0.6f)}, 0},
        {"an unsure one", Lost, {ball(moved(-300, 0))}, -1},
        {"an unsure one that overlaps", Lost, {ball(moved(5, 0))}, 0},
        {"the better overlap, the first of equal ones",
         Lost,
         {ball(moved(20, 0)), ball(moved(3, 0)), ball(moved(-3, 0))},
         1,
         3},
        {"an overlap of a tenth", Lost, {ball(moved(0, 0, {30, 4})), ball(moved(0, 0, {3, 40}))}, -1},
        {"other things", Lost, {found(label::kPerson, kBox)}, -1},
        {"the only one, anywhere", OcclusionLost, {ball(moved(-300, 0), 0.6f)}, 0},
        {"the only one, of another size", OcclusionLost, {ball(moved(0, 0, {100, 40}), 0.6f)}, -1},
        {"one at 1.5 diagonals", OcclusionLost, {ball(moved(75, 0))}, 0},
        {"one farther away", OcclusionLost, {ball(moved(76, 0))}, -1},
        {"the nearest of those in question",
         OcclusionLost,
         {ball(moved(0, 0, {10, 12})), ball(moved(20, 0)), ball(moved(10, 0))},
         1,
         2},
        {"one at half a diagonal among six", OcclusionLost, withFive(ball(moved(25, 0))), 0},
        {"one farther away among six", OcclusionLost, withFive(ball(moved(26, 0))), -1},
    };
    for (const auto& [what, from, finds, index, listed] : cases) {
        SCOPED_TRACE(what);
        FailureRecovery recovery = lost(from, label::kBall);
        detector->finds = finds;
        sighting = {};
        EXPECT_EQ(recovery.RunFailureRecovery(empty, sighting), index < 0 ? from : NoFailure);
        if (index < 0) {
            EXPECT_TRUE(sighting.detections.empty());
            continue;
        }
        ASSERT_EQ(sighting.detections.size(), listed);
        EXPECT_EQ(sighting.index, index);
        EXPECT_EQ(sighting.detections[index].box, sighting.box);
    }
}

TEST_F(Recovery, SurvivesAnEmptyLastBox) {
    detector->finds = {found(label::kBall, kBox), found(label::kBall, moved(5, 5))};
    for (const FailureStatus from : {Lost, OcclusionLost, PersonOcclusion}) {
        FailureRecovery recovery = lost(NoFailure, label::kBall);
        recovery.RunFailureDetect(empty, {}, {}, 1, 0);
        recovery.SetFailureStatus(from);
        EXPECT_EQ(recovery.RunFailureRecovery(empty, sighting), from);
    }
}

TEST_F(Recovery, KnowsAPersonByTheirLooks) {
    const auto people = [&](const std::vector<scripted::Figure>& figures) {
        detector->finds.clear();
        for (const scripted::Figure& figure : figures)
            detector->finds.push_back(found(label::kPerson, figure.box));
        return scripted::picture(figures);
    };
    FailureRecovery recovery = lost(PersonOcclusion);
    const scripted::Figure stranger{moved(10, 0), kBlue}, leaving{{625, 200, 30, 40}, kRed};
    EXPECT_EQ(recovery.RunFailureRecovery(people({stranger}), sighting), PersonOcclusion);
    EXPECT_EQ(recovery.RunFailureRecovery(people({stranger, {{650, 200, 30, 40}, kRed}}), sighting),
              PersonOcclusion);
    EXPECT_EQ(recovery.RunFailureRecovery(people({stranger, leaving}), sighting), NoFailure);
    EXPECT_EQ(sighting.box, leaving.box);
    EXPECT_TRUE(sighting.detections.empty());

    // Only the five nearest are compared.
    std::vector<scripted::Figure> crowd(4, stranger);
    crowd.push_back({moved(-100, 0), kRed});
    recovery.SetFailureStatus(PersonOcclusion);
    EXPECT_EQ(recovery.RunFailureRecovery(people(crowd), sighting), NoFailure);
    crowd.push_back({moved(-50, 0), kGreen});
    recovery.SetFailureStatus(PersonOcclusion);
    EXPECT_EQ(recovery.RunFailureRecovery(people(crowd), sighting), PersonOcclusion);
}

TEST_F(Recovery, TellsWhyTheTargetIsLost) {
    const cv::Mat same = scripted::picture({{kBox, kRed}});
    const cv::Mat other = scripted::picture({{kBox, kBlue}});
    const struct {
        const char* targetClass;
        const cv::Mat& image;
        float score;
        FailureStatus expected;
    } cases[] = {
        {label::kPerson, other, 0.81f, NoFailure},      {label::kPerson, same, 0.8f, Lost},
        {label::kPerson, other, 0.8f, PersonOcclusion}, {label::kBall, other, 0.8f, Lost},
        {label::kPerson, other, NAN, PersonOcclusion},
    };
    for (const auto& [targetClass, image, score, expected] : cases) {
        FailureRecovery recovery = lost(NoFailure, targetClass);
        EXPECT_EQ(recovery.RunFailureDetect(image, kBox, kBox, score, 0.8f), expected);
        EXPECT_EQ(recovery.RunFailureDetect(image, kBox, kBox, 1, 0.8f), expected);
    }
    EXPECT_EQ(detector->calls, 0);
}

TEST_F(Recovery, NoticesAnotherPersonInThePlace) {
    FailureRecovery recovery = lost(NoFailure);
    cv::Rect2d box;
    bool isNear = false;
    const auto check = [&](const cv::Scalar& colour, const cv::Rect2d& place) {
        return recovery.RunNearPersonFailureDetect(scripted::picture({{place, colour}}), place, box, isNear);
    };
    EXPECT_EQ(check(kRed, moved(100, 0)), 0);
    EXPECT_EQ(check(kBlue, moved(100, 0)), 36);
    EXPECT_EQ(check(kRed, moved(100, 0)), 0);
    // A place outside the image tells nothing of the looks, and doesn't spoil them.
    EXPECT_EQ(check(kRed, moved(1000, 0)), 0);
}

TEST_F(Recovery, GoesOnWithoutAUsableModel) {
    looks->status = 20;
    FailureRecovery recovery(detector, looks, label::kPerson);
    const cv::Mat image = scripted::picture({{kBox, kRed}});
    EXPECT_EQ(recovery.Init(image, {.box = kBox}), 20);
    EXPECT_EQ(recovery.RunFailureDetect(image, kBox, kBox, 0, 0.5f), Lost);
    detector->finds = {found(label::kPerson, kBox)};
    EXPECT_EQ(recovery.RunFailureRecovery(image, sighting), NoFailure);
    recovery.SetFailureStatus(PersonOcclusion);
    EXPECT_EQ(recovery.RunFailureRecovery(image, sighting), PersonOcclusion);
    EXPECT_EQ(looks->calls, 0);
}

TEST(DetectAssistRegion, IsTheBoxAndItsSurroundingsInTheImage) {
    const cv::Mat image(480, 640, CV_8UC3);
    EXPECT_EQ(GetDetectAssistRegion(image, {300, 200, 30.7, 40}), cv::Rect2d(284.85, 180, 61, 80));
    EXPECT_EQ(GetDetectAssistRegion(image, {600, 0, 40, 40}), cv::Rect2d(580, 0, 59, 60));
    EXPECT_TRUE(GetDetectAssistRegion(image, {700, 0, 40, 40}).empty());
}

}  // namespace
}  // namespace vexa
