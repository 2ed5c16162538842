#include "tracking/recovery/detection_tracker.h"

#include <gmock/gmock.h>

#include "support/scratch_pc.h"
#include "support/scripted_trackers.h"
#include "tracking/common/debug_pictures.h"

namespace vexa {
namespace {

const cv::Rect2d kTarget(200, 100, 60, 120);

std::vector<ObjectDetection> people(const std::vector<cv::Rect2d>& boxes, float score = 0.9f) {
    std::vector<ObjectDetection> all;
    for (const cv::Rect2d& box : boxes)
        all.push_back(scripted::found("person", box, score));
    return all;
}

cv::Rect2d beside(double gap, cv::Size2d size = kTarget.size()) {
    return {{kTarget.br().x + gap, kTarget.y}, size};
}

TEST(DetectionTracker, TellsWhoHidesTheTarget) {
    const cv::Rect2d& t = kTarget;
    const cv::Rect2d near = beside(5), far = beside(6), before = beside(-30), seen = t + cv::Point2d(4, 2);
    const struct {
        const char* what;
        std::vector<std::pair<std::vector<cv::Rect2d>, int>> updates;
    } cases[] = {
        {"alone", {{{seen}, 0}, {{}, 30}, {{seen}, 0}}},
        {"outside the searched area", {{{{320, 100, 60, 120}}, 30}, {{{319, 100, 60, 120}}, 35}}},
        {"a tenth of the target", {{{{200, 100, 60, 12}}, 35}, {{{200, 100, 60, 13}}, 0}}},
        {"somebody comes near and hides it", {{{t, far}, 0}, {{near, t}, 37}, {{t, before}, 36}, {{t}, 36}}},
        {"a newcomer counts from the second time", {{{t, before}, 0}, {{t, before}, 36}}},
        {"the near one vanishes", {{{t, near}, 37}, {{}, 30}, {{t}, 36}, {{t}, 0}}},
        {"the far one vanishes", {{{t, far}, 0}, {{t}, 0}}},
        {"the target vanishes behind the near one", {{{t, near}, 37}, {{near}, 36}, {{near}, 35}}},
        {"somebody in the background", {{{t, beside(-30, {60, 84})}, 0}, {{t, beside(-30, {60, 84})}, 0}}},
    };
    const cv::Mat image = scripted::picture({});
    for (const auto& [what, updates] : cases) {
        SCOPED_TRACE(what);
        DetectionTracker tracker;
        for (const auto& [boxes, expected] : updates) {
            const cv::Rect2d unset(1, 2, 3, 4);
            cv::Rect2d box = unset;
            EXPECT_EQ(tracker.Update(image, t, people(boxes), box), expected);
            const bool isSeen = expected == 0 || expected == 37;
            EXPECT_EQ(box == unset, !isSeen);
            if (isSeen) {
                EXPECT_THAT(boxes, testing::Contains(box));
            }
        }
    }
}

TEST(DetectionTracker, LeavesOutUnsureDetections) {
    DetectionTracker tracker;
    cv::Rect2d box;
    EXPECT_EQ(tracker.Update(scripted::picture({}), kTarget, people({kTarget}, 0.5f), box), 30);
    EXPECT_EQ(tracker.Update({}, {}, people({kTarget}), box), 30);
}

TEST(DetectionTracker, DrawsWhatItDoes) {
    const ScratchPc pc;
    debug::setFolder(pc.folder());
    DetectionTracker tracker;
    tracker.show_debug = true;
    cv::Rect2d box;
    EXPECT_EQ(tracker.Update(scripted::picture({}), kTarget, people({kTarget, beside(3)}), box), 37);
    EXPECT_TRUE(std::filesystem::exists(pc.folder() / "mot_0001.png"));
    EXPECT_TRUE(std::filesystem::exists(pc.folder() / "detect_0001.png"));
}

}  // namespace
}  // namespace vexa
