#pragma once

#include <memory>
#include <string>
#include <vector>

#include "vision/detection/yolov8/model_configs.h"
#include "vision/inference/engine_config.h"

namespace vexa::camera {

/// All that a Yolov8 detector is told. Its copies share the description of the model.
struct Yolov8DetectionConfig {
    /// An unknown task or version id is logged and leaves the model undescribed, so that detecting fails.
    Yolov8DetectionConfig(Yolov8Task task, const std::string& version);

    float score_threshold = 0.1f;  ///< A candidate must score more than this.
    float nms_threshold = 0.45f;   ///< A candidate that a better one overlaps by more than this is dropped.
    util::MNNConfig mnn_config;
    util::OrtConfig ort_config;
    Yolov8Task task;
    bool has_keypoints = false;
    int pad_value = 114;      ///< The grey around the image in the network's input.
    bool center_crop = true;  ///< The auto-edit models see only the middle two thirds of the image.
    bool zero_boxes = false;  ///< Without `center_crop`, they tell no boxes.
    std::shared_ptr<Yolov8DetectionModelDescription> model_description;
    std::vector<std::string> labels;
    std::string model_version;  ///< Empty unless the task's model has this version.
};

}  // namespace vexa::camera
