#pragma once

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include <opencv2/core/mat.hpp>

#include "vision/engine/network.h"
#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"
#include "vision/inference/pipeline.h"
#include "vision/models/model_watch_dog.h"
#include "vision/tensors/image_process.h"

namespace vexa::util {

/// Engine type 1. Its tensors are floats, and stay where they are while it lives. Nothing is thrown.
class MNNPipeline : public Pipeline {
public:
    MNNPipeline(const std::string& modelPath, std::shared_ptr<const ModelDescription> description,
                const MNNConfig& config);

    /// 0 when ready. Otherwise the pipeline has no tensors, and filling and running return this status.
    [[nodiscard]] int GetStatus() const { return status_; }

    /// Null when the model has none of that name.
    [[nodiscard]] const Tensor* GetInputTensor(std::string_view name) const;
    [[nodiscard]] const Tensor* GetOutputTensor(std::string_view name) const;
    [[nodiscard]] std::map<std::string, const Tensor*> GetInputTensors() const;
    [[nodiscard]] std::map<std::string, const Tensor*> GetOutputTensors() const;

    /// Says how `RunImageProcess` converts. Formats are "BGR", "RGB", "BGRA" and "RGBA"; filters are
    /// "NEAREST", "BILINEAR" and "BICUBIC", which give the same since nothing is scaled.
    [[nodiscard]] int CreateImageProcess(std::span<const float> mean, std::span<const float> normal,
                                         const std::string& sourceFormat, const std::string& destFormat,
                                         std::string_view filter);
    /// Fills an input of the description from an image of bytes.
    [[nodiscard]] int RunImageProcess(const cv::Mat& image, const std::string& inputName);
    /// Fills an input of the description from exactly as many floats as it has in that order. An input keeps
    /// the order of dimensions in which it was first filled.
    [[nodiscard]] int SetInputTensorData(const cv::Mat& image, const std::string& inputName,
                                         DimensionType order);

    int RunSession() override;
    /// After a run, gives an input the values of an output of the same shape. Returns 0, 7, 8 or 109.
    [[nodiscard]] int feedBack(std::string_view outputName, std::string_view inputName);

private:
    struct Input {
        const Tensor* tensor;
        std::optional<DimensionType> order;
    };

    int open(const std::string& modelPath, const MNNConfig& config);
    int findInputs();
    Input* describedInput(const std::string& name);
    std::span<const Tensor> inputs() const;
    std::span<const Tensor> outputs() const;

    int status_ = 0;
    std::shared_ptr<const ModelDescription> description_;
    std::unique_ptr<engine::Network> network_;
    std::map<std::string, Input> describedInputs_;
    std::optional<ImageProcess> imageProcess_;
    ModelWatchDog::Registration registration_;
};

}  // namespace vexa::util
