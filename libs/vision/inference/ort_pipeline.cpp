/*
 * Runs a model through ONNX Runtime, on a graphics card where one is asked for and usable, or else
 * on the processor. The constructor settles the device and the options, then reads the model and
 * builds the network. After that the caller fills the inputs, calls RunSession and reads the
 * outputs, which GetOutputTensorData holds back until a run has succeeded. Running turns
 * exceptions into a status, while construction lets those of the engine through.
 */
#include "vision/inference/ort_pipeline.h"

#include <cstdio>

#include "foundation/text.h"
#include "platform/system/machine.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/models/model_dencrypt.h"
#include "vision/tensors/util_functions.h"

namespace vexa::util {
namespace {

// 512 MB, that is 536,870,912 bytes. An adapter with exactly that much counts as discrete.
constexpr std::uint64_t kLeastDiscreteBytes = 512 << 20;

bool findDiscreteGpu() {
    bool found = false;
    int index = 0;
    // When the adapters can't be listed, the loop runs over an empty vector and the answer is
    // false.
    for (const auto& adapter :
         platform::machine::graphicsAdapters().value_or(std::vector<platform::machine::GraphicsAdapter>())) {
        LOG_V() << "GPU adapter [" << index++ << "]: " << adapter.description
                << ", DedicatedVideoMemory: " << (adapter.dedicatedBytes >> 20) << "MB";
        // There is no early exit, so each adapter gets its line in the log even after one has
        // qualified.
        found |= adapter.dedicatedBytes >= kLeastDiscreteBytes;
    }
    return found;
}

OrtComputeDevice usableDevice(OrtComputeDevice requested) {
    // Looked up once and kept for the life of the process, so a card added later isn't noticed. It
    // tells whether there is such a card at all, not whether gpu_id names it.
    static const bool hasDiscreteGpu = findDiscreteGpu();
    if (hasDiscreteGpu) return requested;
    LOG_V() << "No discrete GPU detected, falling back to CPU inference";
    return OrtComputeDevice::Cpu;
}

// An exception counts as a reason against DirectML like a reported problem, so the constructor
// goes on with the processor instead of failing.
bool canUseDirectML(int adapter) try {
    LOG_V() << "Initializing DirectML Execution Provider";
    if (adapter >= 0) LOG_V() << "use gpu_id: " << adapter;
    const auto problem = engine::directMLProblem(adapter);
    if (problem) VEXA_LOG_V("DirectML初始化失败: %s", problem->c_str());
    return !problem;
} catch (const std::exception& error) {
    VEXA_LOG_V("DirectML初始化异常: %s", error.what());
    return false;
}

/// Without DirectML these settings hold all the same, on the processor.
engine::Options gpuOptions(const OrtConfig& config) {
    engine::Options options{.threads = config.intra_op_num_threads,
                            .parallelOperators = config.inter_op_num_threads,
                            .planMemory = false};
    // Left unset, this keeps the network on the processor, with intra_op_num_threads and not
    // cpu_num_threads. A negative gpu_id is passed on as it is.
    if (canUseDirectML(config.gpu_id)) options.directMLAdapter = config.gpu_id;
    return options;
}

/// Several models may have one cache name, so the model's own stands behind it.
std::filesystem::path cacheFile(const OrtConfig& config, const std::string& modelPath) {
    if (config.cache_name.empty() || config.cache_dir.empty()) return {};
    // The stem drops the folder and the extension: with the folder "c" and the cache name "hands",
    // "m/palm.onnx" is kept in "c/hands_palm.ort_cache".
    const std::string model = text::toUtf8(text::pathFromUtf8(modelPath).stem());
    return text::pathFromUtf8(config.cache_dir + "/" + config.cache_name + "_" + model + ".ort_cache");
}

std::optional<ElementType> elementTypeOf(const cv::Mat& image) {
    // The depth leaves out the number of channels, so an image of three float channels is Float
    // too.
    if (image.depth() == CV_32F) return ElementType::Float;
    if (image.depth() == CV_16F) return ElementType::Half;
    return std::nullopt;
}

const Tensor* namedOrFirst(std::span<const Tensor> tensors, const std::string& name, const char* kind) {
    // The list must not be empty, since front() would be undefined. GetInputTensorData checks that
    // itself; GetOutputTensorData relies on hasRun_.
    if (name == kDefaultTensor) return &tensors.front();
    if (const Tensor* tensor = engine::findTensor(tensors, name)) return tensor;
    VEXA_LOG_V("can not find %s_name: %s", kind, name.c_str());
    return &tensors.front();
}

}  // namespace

OrtPipeline::OrtPipeline(const std::string& modelPath, std::shared_ptr<const ModelDescription> description,
                         const OrtConfig& config)
    : description_(std::move(description)) {
    LOG_V() << "OrtPipeline constructor, model_path: " << modelPath;
    // Registered before the model is read. If the engine throws further down, the destructor of
    // this class doesn't run, but the members made so far are destroyed, this one among them.
    registration_.emplace(this, modelPath);
    const log_util::LogGuard guard(__FILE_NAME__, &status_);
    engine::Options options = InitSessionOptions(config);
    // Set after the device is chosen, so that both kinds of options get it.
    options.cacheFile = cacheFile(config, modelPath);

    std::vector<std::uint8_t> model;
    status_ = loadModel(modelPath, model);
    if (status_ == status::kOk) network_ = std::make_unique<engine::Network>(model, options);
}

engine::Options OrtPipeline::InitSessionOptions(const OrtConfig& config) {
    const OrtComputeDevice device = usableDevice(config.compute_device);
    // Printed before DirectML is tried, so a 1 doesn't yet say that the card will be used.
    std::printf("actual device = %d\n", static_cast<int>(device));
    std::fflush(stdout);
    auto options = device == OrtComputeDevice::Gpu ? gpuOptions(config)
                                                   : engine::Options{.threads = config.cpu_num_threads};
    const int requested = static_cast<int>(config.compute_device);
    LOG_V() << "Using OrtComputeDevice: " << static_cast<int>(device) << " (requested: " << requested << ")";
    LOG_V() << "Using OrtComputeDevice: " << requested;
    return options;
}

std::span<const Tensor> OrtPipeline::inputs() const {
    return network_ ? network_->inputs() : std::span<const Tensor>();
}
std::span<const Tensor> OrtPipeline::outputs() const {
    return network_ ? network_->outputs() : std::span<const Tensor>();
}

int OrtPipeline::SetInputTensorData(const cv::Mat& image, const std::string& inputName) {
    if (status_ != status::kOk) return status_;
    // No fallback to the first input as in GetInputTensorData: an image under a wrong name must
    // not overwrite another tensor.
    const Tensor* input = engine::findTensor(inputs(), inputName);
    if (!input) {
        VEXA_LOG_V("can not find input_name: %s", inputName.c_str());
        return status::kUnknownInput;
    }
    if (image.empty()) {
        VEXA_LOG_V("input image empty!");
        return status::kEmptyImage;
    }
    const auto type = elementTypeOf(image);
    if (!type) {
        VEXA_LOG_V("invalid input image type: %d", image.type());
        return status::kInvalidImageType;
    }
    // The size alone wouldn't tell the types apart: 100 halves and 50 floats both take 200 bytes.
    if (type != input->type) {
        VEXA_LOG_V("input tensor data type mismatch");
        return status::kTensorTypeMismatch;
    }
    if (!input->memory.data()) {
        VEXA_LOG_V("failed to get tensor data pointer");
        return status::kNoTensorData;
    }
    // An input of 1 x 3 x 224 x 224 floats needs 602,112 bytes. The arrangement isn't checked, so
    // the values must already lie in the order of the model.
    if (byteSizeOf(image) != input->memory.size()) return status::kSizeMismatch;
    ConvertMat2TensorData(image, input->memory.data());
    return status::kOk;
}

void OrtPipeline::ConvertMat2TensorData(const cv::Mat& image, void* destination) {
    // Checked again because callers outside the class can come here directly. They must provide
    // room for all the bytes of the image; with another type nothing is written.
    if (elementTypeOf(image)) {
        copyPixels(image, destination);
    } else {
        VEXA_LOG_V("invalid image type: %d", image.type());
    }
}

const Tensor* OrtPipeline::GetInputTensorData(const std::string& inputName) const {
    return inputs().empty() ? nullptr : namedOrFirst(inputs(), inputName, "input");
}

const Tensor* OrtPipeline::GetOutputTensorData(const std::string& outputName) const {
    if (hasRun_) return namedOrFirst(outputs(), outputName, "output");
    VEXA_LOG_V("output tensors not available, please run RunSession first");
    // A single object for all pipelines, static so that the pointer stays valid after the return.
    static const Tensor empty{.shape = {0}};
    return &empty;
}

int OrtPipeline::RunSession() try {
    if (status_ != status::kOk) return status_;
    network_->run();
    // Set only once a run has come through, so a failed first run leaves the outputs hidden. A
    // later failure doesn't take it back.
    hasRun_ = true;
    return status::kOk;
} catch (const engine::RunError& error) {
    VEXA_LOG_V("ONNXRuntime inference failed: %s", error.what());
    return status::kInferenceFailed;
} catch (const std::exception& error) {
    VEXA_LOG_V("ONNXRuntime inference exception: %s", error.what());
    return status::kInferenceFailed;
}

int OrtPipeline::feedBack(std::size_t index) {
    // Without a network both lists are empty, so every index is refused here before network_ is
    // used.
    if (index >= outputs().size()) return status::kUnknownOutput;
    if (index >= inputs().size()) return status::kUnknownInput;
    return network_->feedBack(outputs()[index], inputs()[index]) ? status::kOk : status::kSizeMismatch;
}

}  // namespace vexa::util
