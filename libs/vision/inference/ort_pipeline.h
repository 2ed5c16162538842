#pragma once

#include <memory>
#include <span>
#include <string>

#include <opencv2/core/mat.hpp>

#include "vision/engine/network.h"
#include "vision/inference/engine_config.h"
#include "vision/inference/model_description.h"
#include "vision/inference/pipeline.h"
#include "vision/models/model_watch_dog.h"

namespace vexa::util {

/// Engine type 5: ONNX Runtime on a graphics card through DirectML, or else on the processor.
class OrtPipeline : public Pipeline {
public:
    /// A file that can't be deciphered shows in the status. A model that the engine refuses, or one with an
    /// input of no fixed size, throws a std::exception.
    OrtPipeline(const std::string& modelPath, std::shared_ptr<const ModelDescription> description,
                const OrtConfig& config);

    /// 0 when ready. Otherwise the pipeline has no tensors, and filling and running return this status.
    [[nodiscard]] int GetStatus() const { return status_; }

    /// In the model's order.
    [[nodiscard]] std::span<const Tensor> inputs() const;
    [[nodiscard]] std::span<const Tensor> outputs() const;

    /// Fills an input from an image that has its size and its precision, single or half.
    [[nodiscard]] int SetInputTensorData(const cv::Mat& image, const std::string& inputName);
    /// An unknown name is logged and gives the first input. Null when there is none.
    [[nodiscard]] const Tensor* GetInputTensorData(const std::string& inputName) const;
    /// An unknown name is logged and gives the first output. Before the first run it is an empty tensor.
    [[nodiscard]] const Tensor* GetOutputTensorData(const std::string& outputName) const;

    /// After a failure the outputs are still those of the run before.
    int RunSession() override;
    /// After a run, gives the input at this place the values of the output at the same place, which must have
    /// its shape. Returns 0, 7, 8 or 109.
    [[nodiscard]] int feedBack(std::size_t index);

    /// Copies the bytes of an image in single or half precision as they are stored.
    static void ConvertMat2TensorData(const cv::Mat& image, void* destination);

private:
    static engine::Options InitSessionOptions(const OrtConfig& config);

    int status_ = 0;
    bool hasRun_ = false;
    std::shared_ptr<const ModelDescription> description_;
    std::unique_ptr<engine::Network> network_;
    std::optional<ModelWatchDog::Registration> registration_;
};

}  // namespace vexa::util
