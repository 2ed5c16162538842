#include "service/effects/bokeh_effect.h"

#include <algorithm>
#include <utility>

#include "effects/blur/bokeh_wrapper.h"
#include "effects/blur/gpu/image_blur_vk.h"
#include "effects/models/model_creation.h"
#include "foundation/log.h"
#include "service/stages/shared_fx_context.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

using Mode = BokehEffect::Mode;

constexpr bool kHighlights = true;

/// The radius in the blur's own pixels, from the slider's 0 to 100.
int strengthOf(int blurRadius) {
    return std::max(std::clamp(blurRadius, 0, 100) * vexa::bokeh::kLargestRadius / 100, 1);
}

/// `wanted` is a BlurMode. The person mode stands in for those that the service doesn't have, and for the
/// depth mode at 4K on a PC that is too slow for it: the user is left neither without a picture nor with the
/// bare room.
Mode affordableMode(int wanted, cv::Size size, const Capabilities& can) {
    constexpr int k4kSide = 3840;
    const bool tooLarge =
        std::max(size.width, size.height) >= k4kSide && !can.bokeh_4k_supported && !can.bench_4k_ok;
    return wanted == kProBlur && !tooLarge ? Mode::Depth : Mode::Person;
}

vexa::bokeh::BlurMode blurModeOf(Mode mode) {
    using enum vexa::bokeh::BlurMode;
    return mode == Mode::Depth ? Depth : PersonSmall;
}

std::shared_ptr<vexa::Segmentor> createSegmentor(EffectModels& models, Mode mode, cv::Size size) {
    if (mode == Mode::Person) return models.CreateCPUSegmentorModel(size);
    LOG_I() << "begin CreateDepthSegmentorModel";
    auto segmentor = models.CreateDepthSegmentorModel();
    LOG_I() << "end CreateDepthSegmentorModel";
    return segmentor;
}

}  // namespace

BokehEffect::BokehEffect() = default;
BokehEffect::~BokehEffect() = default;

ControlType BokehEffect::GetControlType() const {
    return USE_BACKGROUND_BLUR;
}

IEffect::Result BokehEffect::Apply(SharedFxContext& context, PipelineFrame& frame) {
    const cv::Size size(frame.frame->width, frame.frame->height);
    const int wanted = frame.config.background.blurMode;
    // The first choice of the depth mode starts the benchmark, maybe in the middle of a call.
    if (std::exchange(wantedMode_, wanted) != wanted) context.RereadBenchmark();
    const Mode mode = affordableMode(wanted, size, context.capabilities());
    if (!prepare(context, mode, size) || !context.PackI420(frame, work_)) return Result::Drop;
    const cv::Mat blurred = blur(strengthOf(frame.config.background.strength));
    return !blurred.empty() && context.StoreI420(frame, blurred) ? Result::Keep : Result::Drop;
}

bool BokehEffect::prepare(SharedFxContext& context, Mode mode, cv::Size size) {
    if (mode != mode_ || !FrameUtil::IsSameAspectRatio(modelSize_, size)) releaseModels();
    if (!wrapper_ && !InitBokehConfig(context, mode, size)) return false;
    return size == blurSize_ || initBlur(size);
}

bool BokehEffect::InitBokehConfig(SharedFxContext& context, Mode mode, cv::Size size) {
    auto segmentor = createSegmentor(context.models(), mode, size);
    if (!segmentor) {
        LOG_E() << "failed to create segment model";
        return false;
    }
    auto depthEstimator = mode == Mode::Depth ? context.models().CreateDepthEstimator() : nullptr;
    if (mode == Mode::Depth && !depthEstimator) {
        LOG_E() << "failed to create depth_estimator";
        return false;
    }
    auto wrapper = std::make_unique<zurn::bokeh_blur::BokehWrapper>(
        context.capabilities().vulkan_ok ? std::make_shared<qorm::ImageBlurVK>() : nullptr);
    const vexa::bokeh::BokehConfig config{.weighting = vexa::bokeh::Weighting::Highlight,
                                          .blur_mode = blurModeOf(mode)};
    if (wrapper->CreateBokehContext(config, std::move(segmentor), std::move(depthEstimator)) != 0)
        return false;
    wrapper->keepHands(vexa::CreateHandNetworks);
    wrapper_ = std::move(wrapper);
    mode_ = mode;
    modelSize_ = size;
    return true;
}

bool BokehEffect::initBlur(cv::Size size) {
    LOG_I() << "init blur " << size.width << " " << size.height << " " << kHighlights << " "
            << static_cast<int>(mode_);
    const qorm::Status status = wrapper_->InitBlur(size.width, size.height, kHighlights, blurModeOf(mode_));
    if (!status.ok()) {
        LOG_E() << "failed to init blur, err code: " << status.code << "; err desc: " << status.message;
        return false;
    }
    blurSize_ = size;
    return true;
}

cv::Mat BokehEffect::blur(int strength) {
    const bool first = !wrapper_->frameWaits();
    cv::Mat blurred;
    int code = wrapper_->Process(work_, blurred, strength);
    if (first) blurred.release();  // It has come back as it was.
    // The processor gains nothing from holding a picture back, and the lips would lag behind the voice.
    if (code == 0 && !wrapper_->usesGpu()) code = wrapper_->Process({}, blurred, strength);
    if (code != 0) LOG_E() << "background blur failed, error: " << code;
    if (wrapper_->frameWaits()) std::swap(work_, waiting_);
    return blurred;
}

void BokehEffect::OnInterruption() {
    if (wrapper_) wrapper_->forgetWaitingFrame();
}

void BokehEffect::ReleaseResources(SharedFxContext&) {
    releaseModels();
    wantedMode_.reset();
}

void BokehEffect::releaseModels() {
    wrapper_.reset();
    modelSize_ = blurSize_ = {};
    work_.release();
    waiting_.release();
}

}  // namespace korva::vcam
