#pragma once

#include <memory>
#include <string>

#include <opencv2/core/mat.hpp>

#include "tracking/configurations/config.h"
#include "tracking/detection/feature_maps.h"
#include "vision/common/engine_type.h"

namespace vexa::mmdet {

/// Runs a detection model on one engine, and hands out its outputs by their roles. One thread at a time.
class MMDetector {
public:
    virtual ~MMDetector() = default;

    /// 0 if the model is loaded.
    [[nodiscard]] virtual int Build() const = 0;
    /// Refuses all but planes of floats, exactly as many as the model's input has.
    [[nodiscard]] virtual int Infer(const cv::Mat& input) = 0;
    /// If the inference fails, the lists stay as they were.
    [[nodiscard]] int InferAndGetOutputs(const cv::Mat& input, FeatureMaps& cls, FeatureMaps& reg);

    /// Each replaces `maps` by copies of the last run's outputs, and stops with 28 at one that the model
    /// lacks.
    [[nodiscard]] int GetClsOutputs(FeatureMaps& maps) const { return fetch(description_.cls_names, maps); }
    [[nodiscard]] int GetRegOutputs(FeatureMaps& maps) const { return fetch(description_.reg_names, maps); }
    [[nodiscard]] int GetObjOutputs(FeatureMaps& maps) const { return fetch(description_.obj_names, maps); }
    [[nodiscard]] int GetAttrOutputs(FeatureMaps& maps) const { return fetch(description_.attr_names, maps); }
    [[nodiscard]] int GetKptOutputs(FeatureMaps& maps) const { return fetch(description_.kpt_names, maps); }

    /// Later calls use its names.
    void SetDescription(const MMDetectionModelInfo& description) { description_ = description; }

protected:
    explicit MMDetector(MMDetectionModelInfo description) : description_(std::move(description)) {}

    virtual int fetch(const Names& outputs, FeatureMaps& maps) const = 0;

    MMDetectionModelInfo description_;
};

/// Null for any other engine than MNN.
[[nodiscard]] std::shared_ptr<MMDetector> CreateMMDetector(const std::string& modelPath,
                                                           const MMDetectionConfig& config,
                                                           EngineType engine);

}  // namespace vexa::mmdet
