#include <gtest/gtest.h>

#include "support/scripted_trackers.h"
#include "tracking/controllers/head/orq_head_tracker.h"

namespace vexa {
namespace {

const cv::Scalar kRed(40, 40, 200);
const cv::Scalar kBlue(200, 60, 40);
const cv::Rect2d kPerson(100, 100, 60, 180);
const cv::Rect2d kOther(400, 100, 60, 180);

struct HeadTracker : testing::Test {
    HeadTracker() {
        config.detector_model = "people";
        config.head_detector_model = "heads";
        EXPECT_EQ(tracker.SetParameterFromObject(config), 0);
    }

    /// People of these colours stand in the frame, and are detected.
    cv::Mat show(const std::vector<scripted::Figure>& people) {
        engines.detector("people").finds.clear();
        for (const auto& [box, colour] : people)
            engines.detector("people").finds.push_back(scripted::found("person", box));
        return scripted::picture(people);
    }

    scripted::Engines engines;
    std::shared_ptr<scripted::VisualTracker> visual = std::make_shared<scripted::VisualTracker>();
    OrqHeadTrackerConfig config;
    OrqHeadTracker tracker{visual, engines};
};

TEST_F(HeadTracker, SaysForHowLongThePersonIsAway) {
    constexpr int kFrameMs = 40;
    const cv::Mat both = show({{kPerson, kRed}, {kOther, kBlue}});
    ASSERT_EQ(tracker.Init(both, 0, kPerson, "person"), 0);
    for (int frame = 1; frame <= 160; ++frame) {
        const bool isAway = frame >= 61 && frame <= 144;
        const cv::Mat image = isAway ? show({{kOther, kBlue}}) : show({{kPerson, kRed}, {kOther, kBlue}});
        const int expected = frame <= 65 || frame >= 150 ? 0 : frame <= 140 ? 3 : 2;
        ASSERT_EQ(tracker.Update(image, frame * kFrameMs, kPerson), expected) << frame;
        ASSERT_EQ(tracker.GetTrackedBox(), kPerson);
    }
}

}  // namespace
}  // namespace vexa
