#pragma once

#include "tracking/crowds/framing/orq_multi_person_tracker.h"
#include "tracking/geometry/boxes.h"
#include "tracking_people/shown_people.h"

namespace vexa {

/// At the top of a person's box.
inline cv::Rect2d headOf(const cv::Rect2d& person) {
    return boxAround({centreOf(person).x, person.y + 14}, {24, 28});
}

/// A person with joints who looks at the camera.
inline ObjectDetection standing(const cv::Rect2d& box) {
    ObjectDetection person = scripted::found("person", box);
    person.keypoints.assign(17, headOf(box).tl() + cv::Point2d(12, 16));
    person.keypoint_scores.assign(17, 0.9f);
    person.keypoints[3].x += 10;
    person.keypoints[4].x -= 10;
    return person;
}

/// Coloured boxes as people, whose heads are detected too. A frame takes 33 ms.
struct FramedGroup : testing::Test {
    FramedGroup() {
        config.person_detector_model = "people";
        config.head_detector_model = "heads";
        config.light_head_detector_model = "light heads";
        config.person_update_interval = 2;
        config.max_lost_frames = 10 * 33;
        config.use_box_smoother = false;
    }

    void load() { ASSERT_EQ(tracker.SetParameterFromObject(config), 0); }

    /// Shows the figures for some frames. The result is that of the last one.
    int show(const std::vector<scripted::Figure>& figures, int frames = 1) {
        people.finds.clear();
        heads.finds.clear();
        for (const scripted::Figure& figure : figures) {
            people.finds.push_back(standing(figure.box));
            heads.finds.push_back(scripted::found("head", headOf(figure.box)));
        }
        std::vector<scripted::Figure> everything = figures;
        everything.insert(everything.end(), inFront.begin(), inFront.end());
        image = scripted::picture(everything, size);
        int result = 0;
        for (int i = 0; i < frames; ++i) {
            result = tracker.Update(image, time += 33, {});
            const cv::Rect2d box = tracker.GetTrackedBox();
            EXPECT_TRUE(std::isfinite(box.x + box.y + box.width + box.height)) << box;
            EXPECT_FALSE(box.empty()) << box;
        }
        return result;
    }

    int choose(const scripted::Figure& figure) { return tracker.Init(image, time, figure.box, "person"); }

    TrackedBox lead() const {
        for (const TrackedBox& person : tracker.GetTrackedBoxes())
            if (person.is_lead) return person;
        return {};
    }

    scripted::Engines engines;
    scripted::Detector& people = engines.detector("people");
    scripted::Detector& heads = engines.detector("heads");
    OrqMultiPersonTrackerConfig config;
    OrqMultiPersonTracker tracker{engines};
    std::vector<scripted::Figure> inFront;  ///< Things that hide what is behind them.
    cv::Size size{640, 480};
    cv::Mat image = scripted::picture({}, size);
    std::int64_t time = 0;
};

}  // namespace vexa
