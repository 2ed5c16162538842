#include "tracking/single/staple/staple_tracker.h"

#include <gmock/gmock.h>

#include "support/drawn_scenes.h"
#include "support/scratch_pc.h"
#include "tracking/common/debug_pictures.h"

using namespace vot;
using drawn_scenes::Scene;
using vexa::util::BoxIoU;

namespace {

const Scene kSliding = drawn_scenes::all().front();
constexpr int kRefused = 1;
constexpr int kTooThin = 34;

/// One test for each scene, so that they run side by side.
struct DrawnScene : testing::TestWithParam<Scene> {};

TEST_P(DrawnScene, IsFollowed) {
    StapleTrackerv2 tracker;
    const auto [status, overlap] = drawn_scenes::follow(tracker, GetParam());
    EXPECT_EQ(status, 0);
    EXPECT_GT(overlap, 0.85);
}

INSTANTIATE_TEST_SUITE_P(StapleTracker, DrawnScene, testing::ValuesIn(drawn_scenes::all()),
                         [](const auto& info) {
                             std::string name = info.param.name;
                             std::ranges::replace(name, ' ', '_');
                             return name;
                         });

TEST(StapleTracker, FollowsWithOtherFeatures) {
    using Sample = StapleFeatureSpec::SampleKind;
    Scene scene = kSliding;
    scene.frames = 40;
    for (const Sample sample : {Sample::Grey, Sample::Colour}) {
        StapleTrackerv2Params params;
        params.feature.kinds = {StapleFeatureSpec::Kind::Fhog};
        params.feature.sample_kind = sample;
        params.translation.hasEnergyPerChannel = true;
        params.mergeFactor = 0;
        StapleTrackerv2 tracker(params);
        EXPECT_GT(drawn_scenes::follow(tracker, scene).overlap, 0.8);
    }
}

/// A target that becomes so thin that nothing would be left inside its padding.
TEST(StapleTracker, KeepsATargetThatShrinksToAThinLine) {
    const Scene shrinking{"shrinking", 60, [](int frame) {
                              const double scale = std::pow(0.99, frame);
                              return cv::Rect2d(300 - 10 * scale, 240 - 85 * scale, 20 * scale, 170 * scale);
                          }};
    StapleTrackerv2 tracker;
    const auto [status, overlap] = drawn_scenes::follow(tracker, shrinking);
    EXPECT_EQ(status, 0);
    EXPECT_GT(overlap, 0.85);
}

TEST(StapleTracker, RefusesWhatItCannotFollow) {
    const cv::Mat image = kSliding.image(0);
    const cv::Rect2d box = kSliding.truth(0);
    const cv::Mat grey(image.size(), CV_8UC1, cv::Scalar(90));
    StapleTrackerv2 tracker;
    cv::Rect2d result(1, 2, 3, 4);
    float confidence = -1;
    EXPECT_EQ(tracker.Update(image, box, result, confidence), kRefused);
    EXPECT_EQ(tracker.ReInit(image, box), kRefused);
    EXPECT_EQ(tracker.GetTemplateSize(), cv::Size());

    EXPECT_EQ(tracker.Init({}, box), kRefused);
    EXPECT_EQ(tracker.Init(grey, box), kRefused);
    for (const cv::Rect2d& bad :
         {cv::Rect2d(-0.1, 0, 50, 50), {600, 0, 41, 50}, {0, 0, 5, 50}, {0, 0, 50, NAN}})
        EXPECT_EQ(tracker.Init(image, bad), kRefused) << bad;
    EXPECT_EQ(tracker.Init(image, {10, 10, 6, 100}), kTooThin);
    EXPECT_EQ(tracker.Update(image, box, result, confidence), kRefused);

    // Once it follows something, it goes on with that.
    ASSERT_EQ(tracker.Init(image, box), 0);
    EXPECT_EQ(tracker.Init(image, {10, 10, 6, 100}), kTooThin);
    EXPECT_EQ(tracker.ReInit(image, {10, 10, 6, 100}), kTooThin);
    EXPECT_EQ(tracker.ReInit({}, box), kRefused);
    EXPECT_EQ(tracker.ReInit(image, {NAN, 10, 50, 50}), kRefused);
    EXPECT_EQ(tracker.Update({}, box, result, confidence), kRefused);
    EXPECT_EQ(tracker.Update(grey, box, result, confidence), kRefused);
    EXPECT_EQ(tracker.Update(image, {600, 0, 50, 50}, result, confidence), kRefused);
    EXPECT_EQ(result, cv::Rect2d(1, 2, 3, 4));
    EXPECT_EQ(confidence, -1);
    ASSERT_EQ(tracker.Update(image, box, result, confidence), 0);
    EXPECT_GT(BoxIoU(result, box), 0.95);
    EXPECT_GT(confidence, 0);
}

TEST(StapleTracker, GivesNumbersOnAFlatImage) {
    for (const cv::Size size : {cv::Size(640, 480), cv::Size(6, 40)}) {
        const cv::Mat flat(size, CV_8UC3, cv::Scalar(90, 90, 90));
        StapleTrackerv2 tracker;
        cv::Rect2d box({}, cv::Size(std::min(size.width, 50), 40));
        float confidence = 0;
        ASSERT_EQ(tracker.Init(flat, box), 0);
        for (int frame = 0; frame < 20; ++frame) {
            ASSERT_EQ(tracker.Update(flat, box, box, confidence), 0);
            EXPECT_TRUE(std::isfinite(confidence));
            EXPECT_TRUE(vexa::isTrackable(flat, box)) << box;
        }
    }
}

TEST(StapleTracker, StaysInsideWhenImagesGetSmaller) {
    const cv::Mat image = kSliding.image(0);
    const cv::Mat quarter = image({0, 0, 320, 240});
    StapleTrackerv2 tracker;
    ASSERT_EQ(tracker.Init(image, {100, 40, 200, 400}), 0);
    cv::Rect2d box(50, 20, 100, 200);
    float confidence = 0;
    for (int frame = 0; frame < 3; ++frame)
        ASSERT_EQ(tracker.Update(quarter, box, box, confidence), 0) << box;
}

TEST(StapleTracker, MovesToABoxOfAnotherSizeWithWhatItHasLearned) {
    const Scene growing = drawn_scenes::all()[1];
    StapleTrackerv2 tracker;
    cv::Rect2d box = growing.truth(0);
    float confidence = 0;
    ASSERT_EQ(tracker.Init(growing.image(0), box), 0);
    ASSERT_EQ(tracker.ReInit(growing.image(110), growing.truth(110)), 0);
    box = growing.truth(110);
    for (int frame = 109; frame > 100; --frame) {
        ASSERT_EQ(tracker.Update(growing.image(frame), box, box, confidence), 0);
        EXPECT_GT(BoxIoU(box, growing.truth(frame)), 0.85) << frame;
    }
}

TEST(StapleTracker, LearnsByItselfOrWhenAControllerTellsIt) {
    const cv::Mat first = kSliding.image(0);
    const cv::Mat later = kSliding.image(1);
    const auto templateOf = [](const StapleTrackerv2& tracker) {
        cv::Mat patch;
        tracker.GetTemplatePatch(patch);
        return patch;
    };
    StapleTrackerv2 tracker;
    cv::Rect2d box(60, 200, 50, 50);
    float confidence = 0;
    ASSERT_EQ(tracker.Init(first, box), 0);
    EXPECT_EQ(tracker.GetTemplateSize(), cv::Size(100, 100));
    const cv::Mat atFirst = templateOf(tracker);
    EXPECT_EQ(atFirst.size(), cv::Size(100, 100));

    ASSERT_EQ(tracker.Track(later, box, box, confidence), 0);
    EXPECT_EQ(cv::norm(templateOf(tracker), atFirst), 0);
    tracker.UpdateModel(later);
    const cv::Mat learned = templateOf(tracker);
    EXPECT_GT(cv::norm(learned, atFirst), 0);
    ASSERT_EQ(tracker.Update(kSliding.image(2), box, box, confidence), 0);
    EXPECT_GT(cv::norm(templateOf(tracker), learned), 0);
}

TEST(StapleTracker, ShowsItsResponsesAsADebugPicture) {
    const ScratchPc pc;
    vexa::debug::setFolder(pc.folder());
    StapleTrackerv2Params params;
    params.showsResponses = true;
    StapleTrackerv2 tracker(params);
    cv::Rect2d box = kSliding.truth(0);
    float confidence = 0;
    ASSERT_EQ(tracker.Init(kSliding.image(0), box), 0);
    ASSERT_EQ(tracker.Update(kSliding.image(1), box, box, confidence), 0);
    EXPECT_TRUE(std::filesystem::exists(pc.folder() / "staple_responses_0001.png"));
}

bool learnsAfter(StapleScoreHistory& history, float height, float apce) {
    history.Record({.height = height, .apce = apce});
    return history.ShouldUpdate();
}

TEST(StapleScoreHistory, DecidesWhenToLearn) {
    using Mode = StapleScoreHistory::Mode;
    StapleScoreHistory always;
    EXPECT_TRUE(learnsAfter(always, 0, 0));

    StapleScoreHistory sure;
    sure.mode = Mode::WhenSure;
    EXPECT_FALSE(sure.ShouldUpdate());
    EXPECT_TRUE(learnsAfter(sure, 1, 20));
    EXPECT_TRUE(learnsAfter(sure, 0.6F, 10));  // The means are 0.8 and 15.
    EXPECT_FALSE(learnsAfter(sure, 0.4F, 20));
    EXPECT_FALSE(learnsAfter(sure, 1, 4));

    StapleScoreHistory seldom;
    seldom.mode = Mode::EveryFifth;
    for (int round = 0; round < 2; ++round) {
        for (int frame = 1; frame <= 70; ++frame)
            EXPECT_EQ(learnsAfter(seldom, 0, 0), frame < 60 || frame % 5 == 0) << frame;
        seldom.Reset();
    }
}

}  // namespace
