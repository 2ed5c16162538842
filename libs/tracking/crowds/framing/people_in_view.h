#pragma once

#include <memory>
#include <string>
#include <vector>

#include "tracking/crowds/framing/orq_multi_person_tracker_config.h"
#include "vision/common/constants.h"
#include "vision/detection/detector.h"

namespace vexa {

/// A person who is followed, or only his head if there is no lead.
struct TrackedBox {
    cv::Rect2d smoothed_head_box;
    cv::Rect2d target_box;  ///< His head if that is surely seen, else the whole person.
    cv::Rect2d head_box;    ///< Of no size, like the smoothed one, until a pose has told where his head is.
    std::string label = label::kHead;
    int id = -1;
    bool active = true;    ///< He is the lead, or framed with his head in sight.
    bool selected = true;  ///< He is framed.
    bool head_reliable = true;
    bool is_lead = false;
    int status = 0;  ///< `status::kTargetMissing` if he isn't in the latest frame.
};

/// What both ways of framing people share: the settings, the detectors, and what was found last.
struct PeopleInView {
    OrqMultiPersonTrackerConfig config;
    std::shared_ptr<Detector> head_detector;
    std::shared_ptr<Detector> person_detector;

    std::vector<ObjectDetection> person_detections;
    std::vector<ObjectDetection> head_detections;
    std::vector<TrackedBox> tracked_boxes;

    /// The next two return false, and leave no detections, if the detector fails.
    ///
    /// Looks for people in a region of the image, or everywhere if that is empty. Of two people whose heads
    /// are in one place only the surer stays.
    [[nodiscard]] bool DetectPeople(const cv::Mat& image, const cv::Rect& region, float minScore);
    /// Looks for heads everywhere, or around a box if the settings say so and it has a size.
    [[nodiscard]] bool DetectHeads(const cv::Mat& image, const cv::Rect2d& around, float minScore);
};

}  // namespace vexa
