#pragma once

#include <opencv2/core/mat.hpp>

#include "vision/frames/model_config.h"
#include "vision/tensors/tensor.h"

namespace vexa {

/// Turns camera frames into the first input of a model: planes of red, green and blue at the model's size.
/// It keeps its memory from frame to frame.
class FrameInput {
public:
    explicit FrameInput(const ModelConfig& config);

    /// Empty when the configuration describes no model.
    [[nodiscard]] cv::Size size() const { return size_; }
    /// Lets `prepare` write straight into this input of a network, which has to outlive the calls. Changes
    /// nothing if the input is null, or has another size or type.
    void writeInto(const Tensor* input);
    /// Valid until the next call. Empty for a frame that isn't of the configured format.
    [[nodiscard]] cv::Mat prepare(const cv::Mat& frame);

private:
    bool reduce(const cv::Mat& frame);

    std::shared_ptr<const util::ModelDescription> description_;
    ImageFormat format_;
    cv::Size size_;
    cv::Mat reducedI420_;
    cv::Mat reduced_;
    cv::Mat planes_;
};

}  // namespace vexa
