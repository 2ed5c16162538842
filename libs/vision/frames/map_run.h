#pragma once

#include <opencv2/core/mat.hpp>

#include "vision/inference/mnn_pipeline.h"
#include "vision/inference/ort_pipeline.h"
#include "vision/tensorrt/tensorrt_pipeline.h"

/// One run of a model that turns an image into a map, on each engine: fills the first input, runs, and makes
/// `map` a new matrix of floats from the first output. A failure leaves `map` as it was.
namespace vexa {

[[nodiscard]] int runForMap(util::MNNPipeline& pipeline, const util::ModelDescriptionRecord& record,
                            const cv::Mat& input, cv::Mat& map);
[[nodiscard]] int runForMap(trt::TensorRTPipeline& pipeline, const util::ModelDescriptionRecord& record,
                            const cv::Mat& input, cv::Mat& map);
/// Here the model's own order says which tensors are the first.
[[nodiscard]] int runForMap(util::OrtPipeline& pipeline, const cv::Mat& input, cv::Mat& map);

}  // namespace vexa
