#include "setup_tool/model_warm_up.h"

#include <tuple>

#include "effects/models/model_creation.h"
#include "effects/system_contex.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/stopwatch.h"
#include "setup_tool/blur_benchmark.h"
#include "setup_tool/gpu_info.h"
#include "vision/matting/seg_validation.h"
#include "vision/models/model_dencrypt.h"

namespace korva::vcam {
namespace {

using vexa::EngineType;
using vexa::ModelChoice;

/// A model that draws the test picture's outline worse than this is miscomputed by the graphics card.
constexpr float kTrustedScore = 0.97F;

/// Removes the folder with all that is in it. Links are removed, never followed.
void ClearDirectory(const std::filesystem::path& folder) {
    std::error_code ignored;
    if (std::filesystem::is_directory(folder, ignored)) files::clearFolder(folder);
    std::filesystem::remove(folder, ignored);
}

std::shared_ptr<vexa::Segmentor> createProbe(const ModelChoice& choice) {
    const Stopwatch watch;
    auto probe = vexa::CreateRvmContext(choice);
    LOG_I() << "create rvm cost: " << watch.milliseconds();
    return probe;
}

/// Tries the light model, and says how its portrait version is to run.
ModelChoice lightModelOnMnn() {
    constexpr int kGpuMode = vexa::kGpuModeBufferWide;
    const auto probe = createProbe({.version = vexa::kCpuLandscapeMatting, .gpuMode = kGpuMode});
    const float score = probe ? vexa::SegValidation(*probe, vexa::ImageFormat::I420) : 0;
    const bool useCpu = score < kTrustedScore;
    // One score for both: the engine runs mode 4 as it does 68, and support knows the line with two.
    LOG_I() << "GPU mode detection: conf_g4=" << score << ", conf_g68=" << score
            << ", selected gpu_mode_=" << kGpuMode << ", use_cpu=" << useCpu;
    return {.version = vexa::kCpuPortraitMatting,
            .device = useCpu ? vexa::ComputeDevice::Cpu : vexa::ComputeDevice::Gpu,
            .gpuMode = kGpuMode};
}

ModelChoice lightModelOnOnnxRuntime() {
    createProbe({.version = vexa::kCpuLandscapeMatting, .engine = EngineType::OnnxRuntime});
    return {.version = vexa::kCpuPortraitMatting, .engine = EngineType::OnnxRuntime};
}

/// Making a model writes its cache; the model itself isn't needed.
void warmMatting(const ModelChoice& choice, const std::string& moreSettings = {}) {
    LOG_I() << vexa::settingsLine(choice) << moreSettings;
    std::ignore = vexa::CreateRvmContext(choice);
}

void warmLightModels(const GpuInfo& gpu) {
    const ModelChoice choice = gpu.use_onnx ? lightModelOnOnnxRuntime() : lightModelOnMnn();
    const Stopwatch watch;
    warmMatting(choice);
    LOG_I() << "create cpu segmentor model cost: " << watch.milliseconds();
}

void warmLargeModels() {
    const Stopwatch watch;
    warmMatting({.version = vexa::kGpuLandscapeMatting});
    warmMatting({.version = vexa::kGpuPortraitMatting});
    LOG_I() << "create gpu segmentor model cost: " << watch.milliseconds();
}

/// For an NVIDIA card without an AMD card beside it.
void warmDepthModeModels(EngineType engine) {
    constexpr int kGpuMode = vexa::kGpuModeHeavy;
    warmMatting({.version = vexa::kDepthModeMatting, .engine = engine, .gpuMode = kGpuMode},
                ", gpu mode: " + std::to_string(kGpuMode) + ", is_amd_gpu: 0");
    const Stopwatch watch;
    std::ignore =
        vexa::CreateDepthContext({.version = vexa::kDepthModel, .engine = engine, .gpuMode = kGpuMode});
    LOG_I() << "CreateDpt cost : " << watch.milliseconds();
}

}  // namespace

void InitSegmentorModel() {
    ClearDirectory(WinPathUtil::GetModelCacheDirectory());
    const GpuInfo gpu = parseGPUInfo();
    vexa::ModelDencrypt::GetInstance()->SetEncryptEnabled(1);
    warmLightModels(gpu);
    if (!Util::SystemContex::IsSupportBokeh()) {
        AMDBokehTest();
    } else if (!gpu.is_amd_gpu) {
        warmLargeModels();
        warmDepthModeModels(Util::SystemContex::IsSupport4kBokeh() ? EngineType::TensorRT : EngineType::MNN);
    }
}

}  // namespace korva::vcam
