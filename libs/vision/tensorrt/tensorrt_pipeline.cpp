/*
 * Runs a model on a TensorRT engine and moves its tensors between host and device by name. `Build`
 * sets up the libraries, the engine with its context and the buffers in that order, then fills
 * `inputs_` and `outputs_`, whose entries carry the index by which the buffers know a tensor.
 * Images are converted straight into host buffers, and outputs are handed out as views of the
 * buffers. Steps that can fail return a status, and the first one that isn't 0 ends the call.
 */
#include "vision/tensorrt/tensorrt_pipeline.h"

#include <algorithm>
#include <functional>

#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/tensors/tensor.h"

namespace vexa::trt {
namespace {

// Names and shapes are matched by place. A name that isn't listed, or whose place lies past the
// end of `shapes`, keeps the engine's own dimensions: with names {a, b} and one shape, b has place
// 1 and falls back.
Dims describedDims(const EngineTensor& tensor, const std::vector<std::string>& names,
                   const std::vector<std::vector<int>>& shapes) {
    const auto place = std::ranges::find(names, tensor.name) - names.begin();
    if (place >= std::ssize(names) || place >= std::ssize(shapes)) return tensor.dims;
    return {shapes[place].begin(), shapes[place].end()};
}

}  // namespace

// `registration_` gets the member, since the parameter of the same value has been moved from by
// then.
TensorRTPipeline::TensorRTPipeline(std::string modelPath,
                                   std::shared_ptr<const util::ModelDescription> description,
                                   TensorRTConfig config)
    : modelPath_(std::move(modelPath)),
      description_(std::move(description)),
      config_(std::move(config)),
      registration_(this, modelPath_) {}

// Old state goes first, so that a second call doesn't mix two engines. A failure at any step
// leaves both tensor maps empty, which the lookups by name in other methods rely on.
int TensorRTPipeline::Build() {
    unload();
    int result = PrepareBuild();
    if (result == status::kOk) result = loadEngine();
    if (result == status::kOk) result = describeTensors();
    if (result != status::kOk) unload();
    return result;
}

int TensorRTPipeline::PrepareBuild() {
    return status::kOk;
}

// Reached through the callback in `loadEngine`, when `wrapper_` and `loaded_` already have the
// values that `loader()` needs.
int TensorRTPipeline::ConstructNetwork(NetworkDefinition& network) {
    return loader().ConstructNetworkFromParser(network, modelPath_);
}

// The loader keeps references only, so a new one for each call still works on the same `*loaded_`.
// Both optionals must have a value here.
EngineLoader TensorRTPipeline::loader() {
    return {*wrapper_, logger_, config_, description_.get(), *loaded_};
}

// The buffers were made for the engine and go before it. `wrapper_` stays, so the libraries are
// still loaded while the engine is destroyed.
void TensorRTPipeline::unload() {
    inputs_.clear();
    outputs_.clear();
    buffers_.reset();
    loaded_.reset();
}

int TensorRTPipeline::loadEngine() {
    if (const int result = wrapper_.emplace(TensorRTLibPath).GetStatus()) {
        VEXA_LOG_V("Failed to init TensorRT warpper, fallback ....");
        return result;
    }
    loaded_.emplace();
    const auto construct = [this](NetworkDefinition& network) { return ConstructNetwork(network); };
    if (const int result = loader().load(modelPath_, construct)) return result;
    return buffers_.emplace(*wrapper_->cuda(), loaded_->engine, config_.batch_size).GetStatus();
}

int TensorRTPipeline::describeTensors() {
    if (!description_) return status::kBuildNotPossible;
    const util::ModelDescriptionRecord& record = description_->GetDescription();
    if (record.output_names.size() != record.output_shapes.size()) {
        VEXA_LOG_V("output_tensor_names does not match output_shapes");
        return status::kBuildNotPossible;
    }
    // Inputs and outputs share one count, because a tensor's place in `tensors()` is its index for
    // the buffers. With one input ahead of two outputs, the outputs get 1 and 2.
    int index = 0;
    for (const EngineTensor& tensor : loaded_->engine->tensors()) {
        Dims dims = tensor.isInput ? describedDims(tensor, record.input_names, record.input_shapes)
                                   : describedDims(tensor, record.output_names, record.output_shapes);
        (tensor.isInput ? inputs_ : outputs_)
            .emplace(tensor.name, TensorInfo{tensor.name, std::move(dims), index++, tensor.type});
    }
    return inputs_.size() == record.input_names.size() ? status::kOk : status::kSizeMismatch;
}

int TensorRTPipeline::SetInputTensorData(const cv::Mat& image, const std::string& inputName) {
    return fillInput(image, inputName, Extent::WholeBatch);
}

int TensorRTPipeline::UploadInputTensorData(const cv::Mat& image, const std::string& inputName) {
    if (const int result = fillInput(image, inputName, Extent::OneImage)) return result;
    return buffers_->CopyInputToDevice(inputName);
}

int TensorRTPipeline::fillInput(const cv::Mat& image, const std::string& inputName, Extent extent) {
    const auto found = inputs_.find(inputName);
    if (found == inputs_.end()) return status::kUnknownInput;
    const TensorInfo& input = found->second;
    const DataType type = config_.use_fp16 ? DataType::Half : DataType::Float;
    // The image holds floats even for an engine of half precision. The input's type must agree
    // with `use_fp16`, as that setting decides what the conversion below writes.
    if (image.empty() || image.depth() != CV_32F || input.type != type) return status::kSizeMismatch;

    const std::size_t count = image.total() * image.channels();
    if (config_.dynamic_shape) {
        if (const int result = SetInputShape({1, image.channels(), image.rows, image.cols}, inputName))
            return result;
    } else {
        // For dimensions {4, 3, 224, 224} a whole batch must bring 602112 elements, but one image
        // only 3 * 224 * 224 = 150528.
        const bool skipsBatch = extent == Extent::OneImage && !input.dims.empty();
        if (count != volumeOf(std::span(input.dims).subspan(skipsBatch ? 1 : 0)))
            return status::kSizeMismatch;
    }
    // Must follow a change of shape, which resizes the buffer, and precede the conversion, which
    // can't see where the buffer ends.
    if (count * elementSize(type) > buffers_->byteSize(inputName)) return status::kSizeMismatch;

    const int depth = config_.use_fp16 ? CV_16F : CV_32F;
    // A header over the host buffer, which allocates nothing. Its size and type already fit the
    // result, so `convertTo` writes into that memory, without gaps even if the image's rows have
    // some.
    const cv::Mat host(image.size(), CV_MAKETYPE(depth, image.channels()),
                       buffers_->GetHostBuffer(inputName));
    image.convertTo(host, depth);
    return status::kOk;
}

// The context can tell the outputs' shapes only once all input dimensions are known, so the
// outputs are resized last.
int TensorRTPipeline::SetInputShape(const Dims& dims, const std::string& inputName) {
    const auto input = inputs_.find(inputName);
    if (input == inputs_.end()) return status::kUnknownInput;
    if (const int result = resize(input->second, dims)) return result;

    ExecutionContext& context = *loaded_->context;
    // The profile sets the range of shapes that the context accepts, so it is selected before the
    // shape. Without a stream of its own the default stream serves.
    if (!context.selectProfile(loaded_->profileIndex, loaded_->profileStream.get()))
        return status::kProfileRefused;
    if (!context.setInputShape(inputName, dims) || !context.allInputDimensionsSpecified())
        return status::kShapeRefused;
    for (const std::string& name : description_->GetDescription().output_names) {
        if (!outputs_.contains(name)) return status::kUnknownOutput;
    }
    for (auto& [name, output] : outputs_) {
        if (const int result = resize(output, context.tensorShape(name))) return result;
    }
    return status::kOk;
}

// Keeps the recorded dimensions and the buffer's size in step; `viewOutput` and `fillInput`
// compare the two.
int TensorRTPipeline::resize(TensorInfo& tensor, Dims dims) {
    tensor.dims = std::move(dims);
    return buffers_->Resize(tensor.index, tensor.dims);
}

int TensorRTPipeline::Execute() {
    if (!buffers_) return status::kNoContext;
    if (const int result = buffers_->CopyInputToDevice()) return result;
    if (const int result = run()) return result;
    return buffers_->CopyOutputToHost();
}

// The lookups also guard `buffers_`: the maps have entries only after a successful `Build`, so an
// unbuilt pipeline returns here.
int TensorRTPipeline::ExecuteSingle(const std::string& inputName, const std::string& outputName) {
    if (!inputs_.contains(inputName)) return status::kUnknownInput;
    if (!outputs_.contains(outputName)) return status::kUnknownOutput;
    if (const int result = buffers_->CopyInputToDevice(inputName)) return result;
    if (const int result = run()) return result;
    return buffers_->CopyOutputToHost(outputName);
}

// `execute` returns when the run is over, so callers may copy outputs at once. Buffers in a failed
// state are never run.
int TensorRTPipeline::run() {
    const bool ran =
        buffers_->GetStatus() == status::kOk && loaded_->context->execute(buffers_->GetDeviceBindings());
    return ran ? status::kOk : status::kExecutionFailed;
}

int TensorRTPipeline::CopyDeviceTensor(const std::string& outputName, const std::string& inputName) {
    if (!outputs_.contains(outputName) || !inputs_.contains(inputName)) return status::kUnknownInput;
    return buffers_->CopyDeviceToDevice(outputName, inputName);
}

int TensorRTPipeline::GetOutputTensorData(const std::string& outputName, TensorBuffer& view) const {
    return viewOutput(outputName, &BufferManager::GetHostBuffer, view);
}

int TensorRTPipeline::GetOutputDeviceData(const std::string& outputName, TensorBuffer& view) const {
    return viewOutput(outputName, &BufferManager::GetDeviceBuffer, view);
}

// Serves host and device alike, with `memory` choosing the getter. The view points into the buffer
// and owns nothing; on failure it is left as it was.
int TensorRTPipeline::viewOutput(const std::string& outputName,
                                 void* (BufferManager::*memory)(const std::string&) const,
                                 TensorBuffer& view) const {
    const auto found = outputs_.find(outputName);
    if (found == outputs_.end()) return status::kUnknownOutput;
    const TensorInfo& output = found->second;
    // The description may promise more than the engine gives.
    if (volumeOf(output.dims) * elementSize(output.type) > buffers_->byteSize(outputName))
        return status::kSizeMismatch;
    view = {std::invoke(memory, *buffers_, outputName), output.dims, output.type};
    return status::kOk;
}

void TensorRTPipeline::SetProfiler(Profiler& profiler) {
    if (loaded_) loaded_->context->setProfiler(profiler);
}

// Stops at the first match. The new name frees the old one for another tensor, and the network
// still owns what is returned.
NetworkTensor* TensorRTPipeline::UnmarkOutput(NetworkDefinition& network, const std::string& outputName) {
    for (NetworkTensor* output : network.outputs()) {
        if (output->name() != outputName) continue;
        network.unmarkOutput(*output);
        VEXA_LOG_TRACE("unmark output: %s", outputName.c_str());
        output->rename("old_" + outputName);
        return output;
    }
    return nullptr;
}

}  // namespace vexa::trt
