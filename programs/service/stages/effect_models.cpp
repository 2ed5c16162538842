/*
 * Chooses version, engine, device and mode for each effect model from the PC's capabilities, then
 * has the model created. The light matting model needs a check first, which runs once, on the
 * first request, and leaves its findings in useCpu_ and gpuMode_ for later ones. The two depth
 * mode models share one choice of engine and can fall back from TensorRT to MNN. Failure to create
 * a model is logged and reaches the caller as null.
 */
#include "service/stages/effect_models.h"

#include "effects/models/model_creation.h"
#include "foundation/log.h"
#include "foundation/stopwatch.h"
#include "foundation/text.h"
#include "vision/common/log.h"
#include "vision/matting/seg_validation.h"

namespace korva::vcam {

namespace {

using vexa::EngineType;

/// A model that draws the test picture's outline worse than this is miscomputed by the graphics card.
constexpr float kTrustedScore = 0.9f;

/// Whether the light model works on the graphics card. The engine runs all its modes alike, so one is tried.
bool isTrusted(int gpuMode) {
    // The trial model lives only for this call. Its score on the test picture decides: 0.9 passes,
    // 0.89 sends the light model to the processor.
    const Stopwatch watch;
    const auto model = vexa::CreateRvmContext({.version = vexa::kCpuLandscapeMatting, .gpuMode = gpuMode});
    if (!model) {
        LOG_I() << "failed to create rvm for cpu";
        return false;
    }
    LOG_I() << "create " << gpuMode << " mode cost : " << watch.milliseconds();
    return vexa::SegValidation(*model, vexa::ImageFormat::I420) >= kTrustedScore;
}

/// A card that could run TensorRT may still lack its library; MNN is always there.
template <class Create>
auto createOrFallBack(vexa::ModelChoice choice, Create create) {
    // The choice is a copy, so changing its engine below leaves the caller's untouched. Only a
    // failed TensorRT attempt is repeated; any other null goes straight back.
    auto model = create(choice);
    if (model || choice.engine != EngineType::TensorRT) return model;
    LOG_W() << "no model on TensorRT, taking MNN";
    choice.engine = EngineType::MNN;
    return create(choice);
}

// A square picture counts as landscape: 1080 by 1920 is portrait, 1080 by 1080 isn't.
bool isPortrait(cv::Size picture) {
    return picture.width < picture.height;
}

}  // namespace

EffectModels::EffectModels(const Capabilities& capabilities)
    : can_(capabilities), gpuMode_(vexa::kGpuModeBufferHeavy) {
    vexa::SetLogLevel(1);
}

void EffectModels::checkCpuModel() {
    const Stopwatch watch;
    // With Intel graphics alone nothing is tried out: the model stays on the graphics card, in the
    // mode set by the constructor.
    if (!can_.intel_only) {
        gpuMode_ = vexa::kGpuModeBufferWide;
        useCpu_ = !isTrusted(gpuMode_);
    }
    // Set whatever the outcome, so a card that failed isn't tried again while this object lives.
    cpuModelChecked_ = true;
    LOG_I() << "cpu model check cost: " << watch.milliseconds() << "; is_use_cpu: " << useCpu_
            << "; gpu_mode: " << gpuMode_;
}

std::shared_ptr<vexa::Segmentor> EffectModels::CreateCPUSegmentorModel(cv::Size picture) {
    // Must come before the choice is built, since the check may change both the device and the
    // mode used in it.
    if (!cpuModelChecked_) checkCpuModel();
    const vexa::ModelChoice choice{
        .version = isPortrait(picture) ? vexa::kCpuPortraitMatting : vexa::kCpuLandscapeMatting,
        .engine = can_.intel_only ? EngineType::OnnxRuntime : EngineType::MNN,
        .device = useCpu_ ? vexa::ComputeDevice::Cpu : vexa::ComputeDevice::Gpu,
        .gpuMode = gpuMode_};
    LOG_I() << vexa::settingsLine(choice);
    auto model = vexa::CreateRvmContext(choice);
    if (!model) LOG_I() << "failed to create rvm for cpu";
    return model;
}

std::shared_ptr<vexa::Segmentor> EffectModels::CreateGpuSegmentModel(cv::Size picture) const {
    const vexa::ModelChoice choice{.version = isPortrait(picture) ? vexa::kGpuPortraitMatting
                                                                  : vexa::kGpuLandscapeMatting};
    LOG_I() << vexa::settingsLine(choice);
    const Stopwatch watch;
    auto model = vexa::CreateRvmContext(choice);
    if (model) {
        LOG_I() << "create gpu segmentor model cost: " << watch.milliseconds();
    } else {
        LOG_I() << "failed to create rvm for gpu";
    }
    return model;
}

vexa::ModelChoice EffectModels::depthModeChoice(const char* version) const {
    // On a PC with AMD only, the mode depends on whether the light model was asked for before:
    // kGpuModeBufferHeavy until its check has run, kGpuModeBufferWide afterwards.
    vexa::ModelChoice choice{.version = version, .gpuMode = can_.amd_only ? gpuMode_ : vexa::kGpuModeHeavy};
    // The benchmark result goes first: with both flags set, ONNX Runtime is taken. With neither,
    // the engine stays at the default of ModelChoice.
    if (can_.bench_1080_ok) {
        choice.engine = EngineType::OnnxRuntime;
        LOG_I() << "use ort engine for amd gpu";
    } else if (can_.bokeh_4k_supported) {
        choice.engine = EngineType::TensorRT;
        LOG_I() << "use tensorRt for nvidia gpu";
    }
    return choice;
}

std::shared_ptr<vexa::Segmentor> EffectModels::CreateDepthSegmentorModel() const {
    const vexa::ModelChoice choice = depthModeChoice(vexa::kDepthModeMatting);
    LOG_I() << "depth_rvm_model_path: " << text::toUtf8(vexa::modelPath(choice));
    LOG_I() << vexa::settingsLine(choice) << ", gpu mode: " << choice.gpuMode;
    auto model = createOrFallBack(choice, vexa::CreateRvmContext);
    if (!model) LOG_I() << "failed to create rvm for gpu";
    return model;
}

std::shared_ptr<vexa::DepthEstimator> EffectModels::CreateDepthEstimator() const {
    const vexa::ModelChoice choice = depthModeChoice(vexa::kDepthModel);
    LOG_I() << "depth_model_path: " << text::toUtf8(vexa::modelPath(choice));
    LOG_I() << "begin create dpt ";
    auto model = createOrFallBack(choice, vexa::CreateDepthContext);
    LOG_I() << "end create dpt ";
    if (!model) LOG_E() << "failed to create depth estimator";
    return model;
}

}  // namespace korva::vcam
