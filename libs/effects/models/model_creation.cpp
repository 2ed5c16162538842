/*
 * Builds the networks for matting, depth and hands from files beside the program. Matting and
 * depth share one path: a configuration gets the settings of all three engines, and a context is
 * then made from it for the chosen engine and checked. The hand networks load two fixed files
 * without these settings. A standard exception on the way is logged and becomes a null pointer.
 */
#include "effects/models/model_creation.h"

#include "foundation/paths.h"
#include "foundation/text.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/engine/network.h"
#include "vision/tensorrt/tensorrt_wrapper.h"

namespace vexa {
namespace {

/// These networks are so small that more threads make them slower.
constexpr int kThreads = 1;
// One index for running and for the DirectML check, so that the logged device concerns the adapter
// that is used.
constexpr int kAdapter = 0;

// MNN is settled first, so the two long names apply to the other engines only: the depth model is
// 325f4edd.kor for MNN, and dpt_vits2_8.98G_325f4edd_op14_fp16.kornx for ONNX Runtime.
std::string fileName(const ModelChoice& choice) {
    if (choice.engine == EngineType::MNN) return choice.version + ".kor";
    const char* const extension = choice.engine == EngineType::TensorRT ? ".enc" : ".kornx";
    if (choice.version == kDepthModeMatting)
        return std::string("rvm_person_2.99G_1f06617c_fp16.op12") + extension;
    if (choice.version == kDepthModel) return std::string("dpt_vits2_8.98G_325f4edd_op14_fp16") + extension;
    return choice.version + extension;
}

// Fills in every engine's part, whichever was chosen; the choice itself reaches the context later.
// The device and the GPU mode go into MNN's part only.
void setEngineSettings(ModelConfig& config, const ModelChoice& choice, const char* cacheName) {
    const std::filesystem::path cache = WinPathUtil::GetModelCacheDirectory();
    WinPathUtil::EnsurePathExists(cache);  // Without the folder the engines do without their caches.
    config.cache_dir = text::toUtf8(cache);

    const bool onGpu = choice.device == ComputeDevice::Gpu;
    config.mnn_config = {.forward_type = onGpu ? util::MNNForwardType::OpenCL : util::MNNForwardType::Cpu,
                         .num_threads = kThreads,
                         .gpu_mode = choice.gpuMode};
    config.trt_config = {.use_fp16 = true, .cache_dir = config.cache_dir};
    config.ort_config = {.gpu_id = kAdapter,
                         .intra_op_num_threads = kThreads,
                         .cache_name = cacheName,
                         .cache_dir = config.cache_dir,
                         .cpu_num_threads = kThreads};
}

// Failure can show in two ways, as an exception from the constructor or as a status afterwards.
// Callers see null for both. The configuration must be complete by now, because the constructor
// takes it.
template <class Context, class Config>
std::shared_ptr<Context> readyContext(const Config& config, const ModelChoice& choice) try {
    auto context = std::make_shared<Context>(text::toUtf8(modelPath(choice)), config, choice.engine);
    return context->GetStatus() == status::kOk ? context : nullptr;
} catch (const std::exception& error) {
    VEXA_LOG_E("%s", error.what());
    return nullptr;
}

/// The engine that stands in for MNN has the processor only.
bool canUseCard(EngineType type) try {
    // The wrapper is made only to ask for its status, and is gone after this line.
    if (type == EngineType::TensorRT)
        return trt::TensorRTWrapper(trt::TensorRTLibPath).GetStatus() == status::kOk;
    return type == EngineType::OnnxRuntime && !engine::directMLProblem(kAdapter);
} catch (const std::exception&) {
    return false;  // The log hears why when a model is made.
}

}  // namespace

// Starts from the program's folder, so the current directory doesn't matter.
std::filesystem::path modelPath(const ModelChoice& choice) {
    return WinPathUtil::GetExecDirectory() / "models" / fileName(choice);
}

std::string settingsLine(const ModelChoice& choice) {
    // For MNN the answer is the processor, even when the choice asks for the card: a default
    // choice is logged with compute device 0.
    const auto device = canUseCard(choice.engine) ? choice.device : ComputeDevice::Cpu;
    // The precision is MNN's default, read from a fresh configuration and not from the choice.
    return qelog::StringPrintf(
        "debug version: %s, engine type: %d, aspect ratio type: %d, compute device: %d, mnn_precision: %d",
        choice.version.c_str(), static_cast<int>(choice.engine), rvm::kAspectRatio, static_cast<int>(device),
        static_cast<int>(util::MNNConfig().precision));
}

std::shared_ptr<rvm::RvmContext> CreateRvmContext(const ModelChoice& choice) {
    rvm::RvmConfig config(rvm::kAspectRatio, choice.format, choice.version);
    // The cache name differs from the depth model's, which keeps the two apart in their common
    // folder.
    setEngineSettings(config, choice, "rvm");
    return readyContext<rvm::RvmContext>(config, choice);
}

std::shared_ptr<depth_anything::DepthAnythingContext> CreateDepthContext(const ModelChoice& choice) {
    depth_anything::DepthAnythingConfig config(depth_anything::kAspectRatio, choice.format, choice.version);
    setEngineSettings(config, choice, "dpt");
    return readyContext<depth_anything::DepthAnythingContext>(config, choice);
}

// No status is asked for here; an exception is what turns into null.
std::unique_ptr<hands::Networks> CreateHandNetworks() try {
    const auto file = [](const char* name) {
        return text::toUtf8(WinPathUtil::GetExecDirectory() / "models" / name);
    };
    return std::make_unique<hands::Networks>(file("palms.kor"), file("hand.kor"));
} catch (const std::exception& error) {
    VEXA_LOG_E("%s", error.what());
    return nullptr;
}

}  // namespace vexa
