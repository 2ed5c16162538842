/*
 * Feeds one image to a model and turns its first output into a matrix, for three engines. Each
 * overload fills the input, runs, fetches the output and converts it, and returns the first code
 * that isn't zero, so later steps never work on the results of a failed one. `map` is touched only
 * by the last step.
 */
#include "vision/frames/map_run.h"

#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/tensors/util_functions.h"

namespace vexa {

using half_float::half;

// The record must name at least one input and one output, since `front()` is undefined on an empty
// list. The same holds for the overload below.
int runForMap(util::MNNPipeline& pipeline, const util::ModelDescriptionRecord& record, const cv::Mat& input,
              cv::Mat& map) {
    if (const int result =
            pipeline.SetInputTensorData(input, record.input_names.front(), DimensionType::NCHW))
        return result;
    if (const int result = pipeline.RunSession()) return result;
    const Tensor* output = pipeline.GetOutputTensor(record.output_names.front());
    if (!output) return status::kUnknownOutput;
    return util::FeatureMap2Mat(MNNFeatureMap(*output, true), map, 1);
}

int runForMap(trt::TensorRTPipeline& pipeline, const util::ModelDescriptionRecord& record,
              const cv::Mat& input, cv::Mat& map) {
    const std::string& inputName = record.input_names.front();
    const std::string& outputName = record.output_names.front();
    if (const int result = pipeline.SetInputTensorData(input, inputName)) return result;
    if (const int result = pipeline.ExecuteSingle(inputName, outputName)) return result;
    trt::TensorBuffer output;
    if (const int result = pipeline.GetOutputTensorData(outputName, output)) return result;
    // The buffer carries its type only at run time, so the pointer is cast to match it. Reading
    // halves as floats would take two numbers for one.
    if (output.type == trt::DataType::Half) {
        return util::FeatureMap2Mat(
            trt::TensorRTFeatureMap(static_cast<const half*>(output.data), output.dims), map, 1);
    }
    if (output.type != trt::DataType::Float) return status::kTensorTypeMismatch;
    return util::FeatureMap2Mat(DenseFeatureMap(static_cast<const float*>(output.data), output.dims), map, 1);
}

int runForMap(util::OrtPipeline& pipeline, const cv::Mat& input, cv::Mat& map) {
    // A model without inputs must not reach `front()`. The name is copied, so it doesn't depend on
    // the pipeline's tensors.
    const std::string inputName = pipeline.inputs().empty() ? "" : pipeline.inputs().front().name;
    if (const int result = pipeline.SetInputTensorData(input, inputName)) {
        VEXA_LOG_V("SetInputTensorData failed, error code: %d", result);
        return result;
    }
    if (const int result = pipeline.RunSession()) {
        VEXA_LOG_V("RunSession failed, error code: %d", result);
        return result;
    }
    // The output is looked at only after the run, which settles its memory and shape. It is
    // converted at once, before another run can replace that memory.
    const Tensor& output = pipeline.outputs().front();
    if (output.type == ElementType::Half)
        return util::FeatureMap2Mat(DenseFeatureMap(output.data<half>(), output.shape), map, 1);
    // The type is checked last, so an unsupported one is reported only after the model has run.
    if (output.type != ElementType::Float) return status::kTensorTypeMismatch;
    return util::FeatureMap2Mat(ORTFeatureMap(output.data<float>(), output.shape), map, 1);
}

}  // namespace vexa
