#include "tracking/recovery/distractor_tracker.h"

#include <gmock/gmock.h>

#include "support/scripted_trackers.h"
#include "vision/common/constants.h"

namespace vexa {
namespace {

using State = DistractorTracker::State;
using testing::ElementsAre;

const cv::Scalar kRed(40, 40, 200), kBlue(200, 60, 40);

struct Person {
    cv::Rect2d box;
    cv::Scalar colour = kRed;
    float score = 0.9f;
};

cv::Rect2d at(double x, double y = 100) {
    return {x, y, 60, 120};
}

class Distractors : public testing::Test {
protected:
    cv::Mat show(const std::vector<Person>& people) {
        std::vector<scripted::Figure> figures;
        detector->finds.clear();
        for (const Person& person : people) {
            figures.push_back({person.box, person.colour});
            detector->finds.push_back(scripted::found(label::kPerson, person.box, person.score));
        }
        return scripted::picture(figures);
    }
    void start(const std::vector<Person>& people, const cv::Rect2d& box) { tracker.Init(show(people), box); }
    /// The visual tracker says `box`. Afterwards `place` is where the target was last placed.
    State update(const std::vector<Person>& people, const cv::Rect2d& box) {
        tracker.Update(show(people), box);
        return tracker.GetState(place);
    }
    std::vector<int> ids() const {
        std::vector<int> all;
        for (const DistractorTrack& track : tracker.tracks())
            all.push_back(track.id());
        return all;
    }

    std::shared_ptr<scripted::Detector> detector = std::make_shared<scripted::Detector>();
    std::shared_ptr<scripted::Looks> looks = std::make_shared<scripted::Looks>();
    DistractorTracker tracker{detector, looks, {.target = 3, .distractors = 1}};
    cv::Rect2d place;
};

TEST_F(Distractors, FollowTheOneWhoOverlapsTheBoxBest) {
    start({{at(300), kRed, 0.9f}, {at(105), kRed, 0.45f}, {at(200), kRed, 0.6f}, {at(100), kRed, 0.39f}},
          at(100));
    EXPECT_THAT(ids(), ElementsAre(0, 1, 2));
    EXPECT_EQ(tracker.tracks()[0].box(), at(105));
    EXPECT_EQ(tracker.tracks()[1].box(), at(200));
    EXPECT_EQ(tracker.GetState(place), State::Confirmed);
    EXPECT_EQ(place, at(105));
}

TEST_F(Distractors, ForgetWhoIsAwayForTooLong) {
    start({{at(100)}, {at(300)}}, at(100));
    EXPECT_EQ(update({{at(110)}}, at(110)), State::Confirmed);
    EXPECT_THAT(ids(), ElementsAre(0, 1));
    EXPECT_EQ(update({{at(110)}}, at(110)), State::Confirmed);
    EXPECT_THAT(ids(), ElementsAre(0));
    for (int missed = 1; missed <= 3; ++missed)
        EXPECT_EQ(update({}, at(200)), State::Unseen);
    EXPECT_EQ(place, at(110));
    EXPECT_EQ(update({}, at(200)), State::Lost);
    EXPECT_EQ(update({{at(200)}}, at(200)), State::Lost);
    start({{at(200)}}, at(200));
    EXPECT_EQ(tracker.GetState(place), State::Confirmed);
}

TEST_F(Distractors, StayLostWithoutADetectionToBeginWith) {
    start({}, at(100));
    EXPECT_EQ(update({{at(100)}}, at(100)), State::Lost);
    detector->status = 20;
    start({{at(100)}}, at(100));
    EXPECT_EQ(tracker.GetState(place), State::Lost);
}

TEST_F(Distractors, DoubtWeakScoresAndJumpsInSize) {
    start({{at(100)}}, at(100));
    EXPECT_EQ(update({{at(100), kRed, 0.59f}}, at(100)), State::Doubtful);
    EXPECT_EQ(update({{at(100), kRed, 0.61f}}, at(100)), State::Confirmed);
    EXPECT_EQ(update({{{100, 100, 60, 300}}}, at(100)), State::Confirmed);
    EXPECT_EQ(update({{{100, 100, 23, 300}}}, {100, 100, 60, 300}), State::Doubtful);
}

TEST_F(Distractors, TellTheTargetFromSomebodyWhoIsNearer) {
    // The visual tracker has gone over to a blue person who wasn't there at first.
    start({{at(100)}}, at(100));
    EXPECT_EQ(update({{at(150)}, {at(120), kBlue, 0.7f}}, at(125)), State::Confirmed);
    EXPECT_EQ(place, at(150));
    EXPECT_EQ(tracker.tracks()[1].box(), at(120));
}

TEST_F(Distractors, TakeTheTargetBackFromAfarIfItLooksLikeIt) {
    start({{at(100)}}, at(100));
    EXPECT_EQ(update({{at(200), kBlue}}, at(130)), State::Unseen);
    start({{at(100)}}, at(100));
    EXPECT_EQ(update({{at(200), kRed}}, at(130)), State::Confirmed);
    EXPECT_EQ(place, at(200));
    start({{at(100)}}, at(100));
    EXPECT_EQ(update({{at(400), kRed}}, at(130)), State::Unseen);
}

TEST_F(Distractors, KeepTheTargetThroughACrossing) {
    // Red walks to the right, blue to the left. Red hides blue when they meet, and then the visual tracker
    // stays behind between them.
    start({{at(100)}, {at(300), kBlue}}, at(100));
    for (int step = 1; step <= 10; ++step) {
        const cv::Rect2d red = at(100 + 20 * step), blue = at(300 - 20 * step);
        std::vector<Person> people{{red}};
        if (step != 5) people.push_back({blue, kBlue});
        EXPECT_EQ(update(people, step == 6 ? at(200) : red), State::Confirmed) << step;
        EXPECT_EQ(place, red) << step;
    }
    EXPECT_THAT(ids(), ElementsAre(0, 1));
}

TEST_F(Distractors, GoByTheBoxesWhereLooksAreUnknown) {
    for (const int status : {0, 25}) {
        looks->status = status;
        start({{at(100)}, {at(130), kBlue}}, at(100));
        for (const double x : {100., -70., 100.})  // Outside the image, too.
            update({{at(x)}, {at(x + 30), kBlue}}, at(x));
        EXPECT_EQ(tracker.GetState(place), State::Confirmed);
        EXPECT_EQ(place, at(100));
    }
}

}  // namespace
}  // namespace vexa
