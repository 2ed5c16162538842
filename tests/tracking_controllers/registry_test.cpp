#include <filesystem>

#include <gmock/gmock.h>

#include "support/networks.h"
#include "support/scripted_trackers.h"
#include "tracking/controllers/inert/inert_tracker.h"
#include "tracking/registry/tracker_registry.h"

namespace vexa {
namespace {

TEST(TrackerRegistry, MakesBothHalvesOfEachTracker) {
    const scripted::Engines engines;
    std::vector<int> ids;
    for (const TrackerKind& kind : TrackerRegistry::kinds()) {
        ids.push_back(kind.id);
        const std::shared_ptr<TrackerAlgorithm> algorithm = kind.makeAlgorithm();
        const auto controller = kind.makeController(algorithm, engines);
        EXPECT_EQ(controller->GetTrackedBox(), cv::Rect2d()) << kind.controllerName;
        EXPECT_EQ(TrackerRegistry::find(kind.id), &kind);
    }
    EXPECT_THAT(ids, testing::ElementsAre(5, 6, 8, 10, 13, 14, 15, 16, 17, 18, 19, 22, 23, 24, 25, 27, 29));
    for (const int id : {-1, 0, 9, 30})
        EXPECT_EQ(TrackerRegistry::make(id), nullptr) << id;
}

/// A sample is named after its controller.
TEST(TrackerRegistry, EachSampleSettingsFileCanBeRead) {
    const scripted::Engines engines;
    for (const auto& sample : std::filesystem::directory_iterator(SAMPLE_SETTINGS)) {
        const auto kind =
            std::ranges::find(TrackerRegistry::kinds(), sample.path().stem(), &TrackerKind::controllerName);
        ASSERT_NE(kind, TrackerRegistry::kinds().end()) << sample;
        const auto controller = kind->makeController(kind->makeAlgorithm(), engines);
        EXPECT_EQ(controller->SetParameter(sample.path(), "models/"), 0) << sample;
    }
}

TEST(InertTracker, TakesItsSettingsAndRefusesToTrack) {
    OrqPersonTracker person(nullptr);
    const std::string samples = SAMPLE_SETTINGS;
    ASSERT_EQ(person.SetParameter(samples + "/OrqPersonTracker.json", "models/"), 0);
    EXPECT_EQ(person.config().roi_reid, "models/reid.kor");
    EXPECT_EQ(person.SetParameter(samples + "/LongTermPetTracker.json", ""), 1);
    EXPECT_EQ(person.config().roi_reid, "models/reid.kor");
    EXPECT_EQ(person.SetParameterFromObject(Orq2HeadTrackerConfig()), 5);

    const cv::Mat image = scripted::picture({});
    const std::string log = outputOf([&] {
        EXPECT_EQ(person.Init(image, 0, {10, 10, 50, 50}, "person"), 1);
        EXPECT_EQ(person.Update(image, 1, {10, 10, 50, 50}), 1);
    });
    EXPECT_THAT(log, testing::HasSubstr("OrqPersonTracker: this controller can't track"));

    Orq2HeadTracker head(nullptr);
    Orq2HeadTrackerConfig config;
    config.frame_step = 7;
    EXPECT_EQ(head.SetParameterFromObject(config), 0);
    config.tracker_type = 18;
    config.frame_step = 8;
    EXPECT_EQ(head.SetParameterFromObject(config), 295);
    EXPECT_EQ(head.config().frame_step, 7);
}

}  // namespace
}  // namespace vexa
