#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "tracking/configurations/head_param.h"
#include "tracking/configurations/model_info.h"
#include "tracking/configurations/task.h"
#include "vision/detection/detector_config.h"
#include "vision/inference/engine_config.h"

namespace vexa::mmdet {

enum class PixelFormat : std::int32_t { Rgb = 5, Bgr = 6, RgbPlanes = 7, BgrPlanes = 8, Bgra = 9 };

/// How a frame becomes the model's input.
struct PreProcessParam {
    bool normalize = true;      ///< The input is floats, made with the model's mean and norm; else bytes.
    bool detect_format = true;  ///< Three channels are BGR and four BGRA, whatever `input_format` says.
    int input_data_type = 0;    ///< 0 is an image of bytes, and there is no other kind.
    PixelFormat input_format = PixelFormat::Bgr;
    PixelFormat model_format = PixelFormat::RgbPlanes;
};

/// All that a detector is told. Its maker may change the settings before handing it over. Copies share the
/// description of the model, which never changes.
struct MMDetectionConfig {
    /// An empty version stands for the task's release version for the aspect-ratio code. An unknown task,
    /// code or version is logged and leaves `version` empty and the model without tensors.
    MMDetectionConfig(MMDetectionTask task, int aspectRatio, const std::string& wantedVersion);

    [[nodiscard]] MMDetectionTask GetTask() const { return task; }
    [[nodiscard]] const auto* GetModelDescription() const { return &description; }
    [[nodiscard]] const HeadParam* GetHeadParam() const { return &head_param; }
    [[nodiscard]] const Names* GetLabels() const { return &labels; }
    [[nodiscard]] const std::vector<HeadParam>* GetMultiHeadParams() const { return &multi_head_params; }
    /// Never null: a head that the model doesn't have has an empty list.
    [[nodiscard]] const Names* GetMultiLabels(int head) const;

    DetectorConfig post_process;
    std::vector<DetectorConfig> extra_post_params;  ///< For each head of a model with several.
    PreProcessParam pre_process;
    util::MNNConfig mnn_config;
    int model_id = 0;  ///< Unless it is 0, the model's file is checked against this id before it is loaded.

    MMDetectionTask task;
    std::string version;
    std::shared_ptr<const MMDetectionModelDescription> description;
    HeadParam head_param;
    Names labels;  ///< By class index. Some versions have more classes than their task has labels.
    /// A model with several heads has these in the place of the two above.
    std::vector<HeadParam> multi_head_params;
    std::vector<Names> multi_labels;
};

}  // namespace vexa::mmdet
