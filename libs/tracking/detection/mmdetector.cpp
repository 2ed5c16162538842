/*
 * Runs a detection model through MNN and hands out its outputs grouped by the roles that the
 * description names. Infer fills the input tensor and runs the session; the getters of the base
 * class then go through fetch, which looks the tensors up by name. They read what the last run
 * left, so a run has to come first.
 */
#include "tracking/detection/mmdetector.h"

#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/inference/mnn_pipeline.h"

namespace vexa::mmdet {
namespace {

class MNNMMDetector final : public MMDetector {
public:
    MNNMMDetector(const std::string& modelPath, const MMDetectionConfig& config)
        : MMDetector(config.description->GetDescription()),
          pipeline_(modelPath, config.description, config.mnn_config) {}

    int Build() const override { return pipeline_.GetStatus(); }

    int Infer(const cv::Mat& input) override {
        const std::string name = description_.input_names.empty() ? "" : description_.input_names.front();
        if (const int result = pipeline_.SetInputTensorData(input, name, DimensionType::NCHW)) {
            VEXA_LOG_E("error: mmdetect SetInputTensorData failed, error_code is %d", result);
            return result;
        }
        return pipeline_.RunSession();
    }

private:
    int fetch(const Names& outputs, FeatureMaps& maps) const override {
        maps.clear();
        for (const std::string& name : outputs) {
            const Tensor* tensor = pipeline_.GetOutputTensor(name);
            if (!tensor) {
                VEXA_LOG_E("the model has no output %s", name.c_str());
                // The maps before the missing one stay in the list, so a caller must go by the
                // status.
                return status::kNoOutput;
            }
            maps.push_back(std::make_shared<MNNFeatureMap>(*tensor, true));
        }
        return status::kOk;
    }

    util::MNNPipeline pipeline_;
};

}  // namespace

int MMDetector::InferAndGetOutputs(const cv::Mat& input, FeatureMaps& cls, FeatureMaps& reg) {
    if (const int result = Infer(input)) return result;
    // Emptied before the cls maps are fetched, so that a failure there can't leave the reg maps of
    // an earlier run beside the new ones.
    reg.clear();
    if (const int result = GetClsOutputs(cls)) return result;
    return GetRegOutputs(reg);
}

std::shared_ptr<MMDetector> CreateMMDetector(const std::string& modelPath, const MMDetectionConfig& config,
                                             EngineType engine) {
    if (engine != EngineType::MNN) return nullptr;
    return std::make_shared<MNNMMDetector>(modelPath, config);
}

}  // namespace vexa::mmdet
