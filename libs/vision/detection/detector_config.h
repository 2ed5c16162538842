#pragma once

namespace vexa {

/// How a detector's candidates become its detections. Those of the Yolov8 family have settings of their own.
struct DetectorConfig {
    int candidate_limit = 1000;  ///< Only so many of the best candidates take part in a suppression.
    float score_threshold = 0.05f;
    int max_per_class = 200;     ///< What a head with anchors keeps after the suppression.
    float iou_threshold = 0.5f;  ///< A candidate that a better one overlaps by more than this is dropped.
    bool preprocessed_input = false;  ///< The frame only tells its size and is not converted.
};

}  // namespace vexa
