/*
 * Base fixture that draws figures and makes a scripted detector find the same ones. Each show()
 * replaces the earlier detections, so the last call decides what is found, whichever image is then
 * passed to a tracker.
 */
#pragma once

#include <gtest/gtest.h>

#include "support/scripted_trackers.h"

/// Figures that a controller sees in a frame, and that one of its detectors finds there.
struct Stage : testing::Test {
    static inline const cv::Scalar kRed{40, 40, 200};
    static inline const cv::Scalar kGreen{40, 200, 40};
    static inline const cv::Scalar kBlue{200, 60, 40};
    static inline const cv::Scalar kYellow{40, 200, 200};
    static inline const cv::Scalar kWhite{240, 240, 240};

    cv::Mat show(const std::vector<scripted::Figure>& figures) {
        scripted::Detector& detector = engines.detector(detectorModel);
        detector.finds.clear();
        for (const auto& [box, colour] : figures)
            detector.finds.push_back(scripted::found(label, box));
        return scripted::picture(figures);
    }

    std::string label = "person";
    std::string detectorModel = "people";
    // Being members of the base, these exist before a derived fixture builds its tracker from
    // them.
    scripted::Engines engines;
    std::shared_ptr<scripted::VisualTracker> visual = std::make_shared<scripted::VisualTracker>();
};
