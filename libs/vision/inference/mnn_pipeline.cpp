/*
 * Runs a model with float tensors behind MNN's interface. The constructor loads the file, builds
 * the network and looks up the inputs that the description names; a failure stays in status_ and
 * drops the network. An input is then filled either from an image of bytes, which needs
 * CreateImageProcess first, or from floats, and RunSession computes the outputs, which are read
 * where they lie. feedBack hands an output to an input for the next run. Exceptions from opening
 * and running become status numbers.
 */
#include "vision/inference/mnn_pipeline.h"

#include <algorithm>

#include "foundation/text.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/models/model_dencrypt.h"
#include "vision/tensors/util_functions.h"

namespace vexa::util {
namespace {

engine::Options engineOptions(const MNNConfig& config) {
    // With a shared runtime the work is done on the caller's thread, so num_threads doesn't count.
    // Without one, 0 or a negative number becomes 1.
    engine::Options options{.threads = config.shared_runtime ? 1 : std::max(config.num_threads, 1)};
    if (config.forward_type == MNNForwardType::OpenCL)
        options.cacheFile = text::pathFromUtf8(config.cache_file);
    return options;
}

bool areFloats(std::span<const Tensor> tensors) {
    // True for an empty list too, so a model isn't refused here for having no outputs.
    return std::ranges::all_of(tensors,
                               [](const Tensor& tensor) { return tensor.type == ElementType::Float; });
}

const Tensor* namedOrDefault(std::span<const Tensor> tensors, std::string_view name) {
    // front() of an empty list is undefined, so an empty one goes to the search, which finds
    // nothing.
    return name == kDefaultTensor && !tensors.empty() ? &tensors.front() : engine::findTensor(tensors, name);
}

std::map<std::string, const Tensor*> byName(std::span<const Tensor> tensors) {
    std::map<std::string, const Tensor*> named;
    // The loop has to go by reference: the pointers lead into the network's own tensors, not to
    // copies. Of two tensors with the same name the later one stays.
    for (const Tensor& tensor : tensors)
        named[tensor.name] = &tensor;
    return named;
}

bool isOneOf(std::string_view text, std::initializer_list<std::string_view> choices) {
    // The whole text must match, capitals included, so "bgr" isn't taken for "BGR".
    return std::ranges::find(choices, text) != choices.end();
}

/// Fills a planar input from an image that lies in this order. False unless it has just the floats for that.
bool copyInOrder(const cv::Mat& image, DimensionType order, const Tensor& input) {
    if (order == DimensionType::NCHW) {
        // Both sides are planar, so the bytes go over unchanged. Only the total is compared, not
        // the shape: an input of 1 x 3 x 2 x 2 floats takes an image of 48 bytes.
        const bool fits = byteSizeOf(image) == input.memory.size();
        if (fits) copyPixels(image, input.memory.data());
        return fits;
    }
    const DenseFeatureMap<float> map(input.data<float>(), input.shape);
    const int channels = map.GetChannel();
    const int pixels = map.GetWidth() * map.GetHeight();
    const int batch = map.GetSize() / (channels * pixels);
    // Any order but these two holds the channels in groups of four, the last group filled up. With
    // 5 channels and 10 pixels that makes (5 + 3) / 4 = 2 planes of 40 floats, so the image must
    // have 80 floats where the tensor has 50. NHWC always comes to one plane.
    const int interleaved = order == DimensionType::NHWC ? channels : 4;
    const int planes = (channels + interleaved - 1) / interleaved;
    const std::size_t planeSize = static_cast<std::size_t>(pixels) * interleaved;
    if (byteSizeOf(image) != planeSize * planes * batch * sizeof(float)) return false;

    // The pointer sums below need rows without gaps between them, which a view into a larger image
    // doesn't have.
    const cv::Mat dense = image.isContinuous() ? image : image.clone();
    float* to = input.data<float>();
    for (int n = 0; n < batch; ++n) {
        for (int c = 0; c < channels; ++c) {
            // In the example of 5 channels and 10 pixels, channel 4 of the second image starts at
            // (1 * 2 + 4 / 4) * 40 + 4 % 4 = 120, and its next pixels are at 124 and 128.
            const float* from =
                dense.ptr<float>() + (n * planes + c / interleaved) * planeSize + c % interleaved;
            for (int pixel = 0; pixel < pixels; ++pixel)
                *to++ = from[pixel * interleaved];
        }
    }
    return true;
}

}  // namespace

MNNPipeline::MNNPipeline(const std::string& modelPath, std::shared_ptr<const ModelDescription> description,
                         const MNNConfig& config)
    : description_(std::move(description)), registration_(this, modelPath) {
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    status_ = open(modelPath, config);
    if (status_ == status::kOk) status_ = findInputs();
    // findInputs may have stored pointers to tensors before it failed. They dangle from here on,
    // so whatever uses describedInputs_ must check status_ first.
    if (status_ != status::kOk) network_.reset();
}

int MNNPipeline::open(const std::string& modelPath, const MNNConfig& config) try {
    std::vector<std::uint8_t> model;
    if (const int result = loadModel(modelPath, model)) return result;
    network_ = std::make_unique<engine::Network>(model, engineOptions(config));
    return areFloats(inputs()) && areFloats(outputs()) ? status::kOk : status::kNoSession;
} catch (const engine::OpenShapeError&) {
    // Stands first because handlers are tried in order and the next one takes every
    // std::exception.
    return status::kNoSession;
} catch (const std::exception& error) {
    VEXA_LOG_E("%s", error.what());
    return status::kNoInterpreter;
}

int MNNPipeline::findInputs() {
    if (!description_) return status::kNoInputTensor;
    for (const std::string& name : description_->GetDescription().input_names) {
        const Tensor* tensor = engine::findTensor(inputs(), name);
        if (!tensor) return status::kNoInputTensor;
        // The order stays open until SetInputTensorData first fills this input.
        describedInputs_[name] = {tensor};
    }
    return status::kOk;
}

std::span<const Tensor> MNNPipeline::inputs() const {
    return network_ ? network_->inputs() : std::span<const Tensor>();
}
std::span<const Tensor> MNNPipeline::outputs() const {
    return network_ ? network_->outputs() : std::span<const Tensor>();
}

const Tensor* MNNPipeline::GetInputTensor(std::string_view name) const {
    return namedOrDefault(inputs(), name);
}
const Tensor* MNNPipeline::GetOutputTensor(std::string_view name) const {
    return namedOrDefault(outputs(), name);
}
std::map<std::string, const Tensor*> MNNPipeline::GetInputTensors() const {
    return byName(inputs());
}
std::map<std::string, const Tensor*> MNNPipeline::GetOutputTensors() const {
    return byName(outputs());
}

MNNPipeline::Input* MNNPipeline::describedInput(const std::string& name) {
    // Only names from the description count here; other inputs are reached through GetInputTensor.
    // The entry is handed out for writing because SetInputTensorData keeps the order in it.
    if (const auto found = describedInputs_.find(name); found != describedInputs_.end())
        return &found->second;
    VEXA_LOG_E("can not find input_name: %s", name.c_str());
    return nullptr;
}

int MNNPipeline::CreateImageProcess(std::span<const float> mean, std::span<const float> normal,
                                    const std::string& sourceFormat, const std::string& destFormat,
                                    std::string_view filter) {
    const auto isFormat = [](std::string_view format) {
        return isOneOf(format, {"BGR", "RGB", "BGRA", "RGBA"});
    };
    if (!isFormat(sourceFormat) || !isFormat(destFormat)) return status::kInvalidFormat;
    if (!isOneOf(filter, {"NEAREST", "BILINEAR", "BICUBIC"})) return status::kInvalidFilter;
    if (mean.size() < 3 || normal.size() < 3) return status::kNoImageProcess;
    // Reached only when all the checks have passed, so a refused call leaves an earlier conversion
    // in force. The filter isn't kept. The fourth mean and factor, 0 and 1, are there for alpha,
    // for which the caller gives none.
    imageProcess_ = {
        sourceFormat, destFormat, {mean[0], mean[1], mean[2], 0}, {normal[0], normal[1], normal[2], 1}};
    return status::kOk;
}

int MNNPipeline::RunImageProcess(const cv::Mat& image, const std::string& inputName) {
    if (status_ != status::kOk) return status_;
    if (image.empty()) {
        VEXA_LOG_E("input empty!");
        return status::kEmptyImage;
    }
    if (!imageProcess_) {
        VEXA_LOG_E("pls create imageprocess pipeline first!");
        return status::kImageProcessFailed;
    }
    const Input* input = describedInput(inputName);
    if (!input) return status::kUnknownInput;
    return imageProcess_->convert(image, *input->tensor) ? status::kOk : status::kImageProcessFailed;
}

int MNNPipeline::SetInputTensorData(const cv::Mat& image, const std::string& inputName, DimensionType order) {
    if (status_ != status::kOk) return status_;
    Input* input = describedInput(inputName);
    if (!input) return status::kUnknownInput;
    if (image.empty()) {
        VEXA_LOG_E("image empty!!");
        return status::kEmptyImage;
    }
    // copyInOrder reads the image through float pointers, so other depths have to stop here.
    if (image.depth() != CV_32F) return status::kInvalidImageType;
    // The remembered order wins over the argument: after a first fill as NHWC, a later image
    // passed as NCHW is still read as NHWC. It is stored only after a copy that worked, so a
    // refused image settles nothing.
    order = input->order.value_or(order);
    if (!copyInOrder(image, order, *input->tensor)) return status::kSizeMismatch;
    input->order = order;
    return status::kOk;
}

int MNNPipeline::RunSession() try {
    VEXA_LOG(LOG_V, 5, "===== run mnn, version is 1.2.4 =====");
    if (status_ != status::kOk) return status_;
    network_->run();
    return status::kOk;
} catch (const std::exception&) {
    // status_ isn't touched, so the pipeline can be run again after a failed run.
    return status::kSessionFailed;
}

int MNNPipeline::feedBack(std::string_view outputName, std::string_view inputName) {
    const Tensor* output = GetOutputTensor(outputName);
    const Tensor* input = GetInputTensor(inputName);
    // Without a network both lookups give null, so the call ends here before network_ is used.
    // When both are missing, the output is the one reported.
    if (!output || !input) return output ? status::kUnknownInput : status::kUnknownOutput;
    return network_->feedBack(*output, *input) ? status::kOk : status::kSizeMismatch;
}

}  // namespace vexa::util
