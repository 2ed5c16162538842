#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "tracking/detection/yolov3/yolov3_layer.h"
#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"

namespace vexa {

enum class Yolov3Task : std::int32_t { Coco = 0, PersonCarDog = 1 };

/// It has tensors for the known tasks only.
class Yolov3DetectionModelDescription final : public util::PlainModelDescription {
public:
    explicit Yolov3DetectionModelDescription(Yolov3Task task);
};

struct Yolov3DetectionConfig {
    /// An unknown task is logged and gets no labels and no anchors.
    explicit Yolov3DetectionConfig(Yolov3Task task);

    float score_threshold = 0.1f;
    float nms_threshold = 0.45f;
    util::MNNConfig mnn_config;
    int model_id = 0;  ///< Unless it is 0, the model's file is checked against this id before it is loaded.
    std::shared_ptr<const Yolov3DetectionModelDescription> model_description;
    Yolov3Task task;
    std::vector<std::string> labels;
    std::vector<Yolov3Layer::Anchors> anchors;  ///< For each output, in the pixels of the input.
};

}  // namespace vexa
