/*
 * Cuts the people out of an I420 picture with a segmentation network and lays them over a
 * background. PrepareForFrame has to succeed first, since it creates the network that the
 * replacing methods use. The mask then goes to the graphics card while there is a gpu_, otherwise
 * to the processor. A failure on the card costs the picture at hand, and the processor does the
 * next ones until the size changes or all is released. Without a background, blur() hands the
 * frame to an effect of its own, which the next replace() drops.
 */
#include "service/effects/background_replacer.h"

#include <opencv2/imgproc.hpp>

#include "effects/blur/bokeh_context.h"
#include "effects/blur/gpu/image_blur_vk.h"
#include "effects/models/model_creation.h"
#include "foundation/log.h"
#include "foundation/text.h"
#include "service/effects/bokeh_effect.h"
#include "service/stages/shared_fx_context.h"

namespace korva::vcam {

namespace {

using vexa::bokeh::BlurMode;

/// Nothing is blurred; the context only needs a radius that doesn't switch it off.
constexpr int kAnyRadius = 2;

// InitReplaceConfig picks the network by the same capability, so the two choices have to change
// together.
BlurMode modeFor(const Capabilities& can) {
    return can.bokeh_supported ? BlurMode::PersonLarge : BlurMode::PersonSmall;
}

}  // namespace

BackgroundFile BackgroundFile::of(const PipelineFrame& frame) {
    return {.path = frame.config.background.file, .size = {frame.frame->width, frame.frame->height}};
}

bool BackgroundFile::exists() const {
    std::error_code ignored;
    return std::filesystem::is_regular_file(text::pathFromUtf8(path), ignored);
}

cv::Mat fittedPicture(const cv::Mat& picture, cv::Size size, int conversion) try {
    cv::Mat fitted;
    if (!picture.empty()) cv::cvtColor(FrameUtil::FitMat(picture, size), fitted, conversion);
    return fitted;
} catch (const cv::Exception&) {
    return {};
}

BackgroundReplacer::BackgroundReplacer() = default;
BackgroundReplacer::~BackgroundReplacer() = default;

// The network depends on the shape, the graphics card's part on the exact size: from 1280x720 to
// 1920x1080 only the latter is made anew, to 640x480 both are. When there is no network, size_
// stays as it was and the next frame tries again.
bool BackgroundReplacer::PrepareForFrame(SharedFxContext& context, cv::Size size) {
    if (!FrameUtil::IsSameAspectRatio(size_, size)) segmentation_.reset();
    if (!segmentation_ && !InitReplaceConfig(context, size)) return false;
    if (size != size_ && context.capabilities().vulkan_ok) initGpu(context.capabilities(), size);
    size_ = size;
    return true;
}

bool BackgroundReplacer::InitReplaceConfig(SharedFxContext& context, cv::Size size) {
    const Capabilities& can = context.capabilities();
    auto segmentor = can.bokeh_supported ? context.models().CreateGpuSegmentModel(size)
                                         : context.models().CreateCPUSegmentorModel(size);
    if (!segmentor) {
        LOG_E() << "failed to create segment model";
        return false;
    }
    auto segmentation =
        std::make_unique<vexa::bokeh::BokehContext>(vexa::bokeh::BokehConfig{.blur_mode = modeFor(can)});
    if (segmentation->Open(std::move(segmentor)) != 0) return false;
    segmentation->keepHands(vexa::CreateHandNetworks);
    segmentation_ = std::move(segmentation);
    return true;
}

void BackgroundReplacer::initGpu(const Capabilities& can, cv::Size size) {
    LOG_V() << "replace_process_->Init, width: " << size.width << ", height: " << size.height;
    // The new object holds no background yet. If this were kept, composeOnGpu would take the same
    // pixels for uploaded.
    uploaded_.release();
    gpu_ = std::make_unique<qorm::ImageBlurVK>();
    if (!gpu_->Init(size.width, size.height, false, modeFor(can)).ok()) giveUpGpu();
}

void BackgroundReplacer::giveUpGpu() {
    LOG_E() << "the replacement on the graphics card failed, the processor takes over";
    gpu_.reset();
    uploaded_.release();
}

IEffect::Result BackgroundReplacer::blur(SharedFxContext& context, PipelineFrame& frame) {
    if (!blur_) blur_ = std::make_unique<BokehEffect>();
    // Changed in the frame itself, because that is where the blur reads its mode and strength.
    frame.config.background = blurred(frame.config.background, kUsualBlur);
    return blur_->Apply(context, frame);
}

void BackgroundReplacer::forgetWaitingFrame() {
    if (blur_) blur_->OnInterruption();
}

IEffect::Result BackgroundReplacer::replace(SharedFxContext& context, PipelineFrame& frame,
                                            const cv::Mat& background) {
    blur_.reset();
    const bool replaced = !background.empty() && context.PackI420(frame, work_) &&
                          replaceIn(work_, background) && context.StoreI420(frame, work_);
    return replaced ? IEffect::Result::Keep : IEffect::Result::Drop;
}

bool BackgroundReplacer::replaceIn(cv::Mat& i420, const cv::Mat& background, const cv::Mat& front) {
    cv::Mat same, mask;
    if (const int code = segmentation_->BokehContextProcess(i420, kAnyRadius, same)) {
        LOG_E() << "image background replace failed!,error: " << code;
        return false;
    }
    segmentation_->GetResult(same, mask);
    if (!front.empty()) {
        // Where the network says 0.2 and `front` 1, the mask becomes 1; with 0.8 and 0 it stays
        // 0.8. The result has a Mat of its own, so that hasFoundPeople still sees what the network
        // alone has found. `front` needs the mask's element type, or cv::max throws.
        cv::Mat stays;
        cv::resize(front, stays, mask.size(), 0, 0, cv::INTER_NEAREST);
        cv::max(stays, mask, stays);
        mask = stays;
    }
    return gpu_ ? composeOnGpu(i420, background, mask) : composeOnProcessor(i420, background, mask);
}

bool BackgroundReplacer::hasFoundPeople(const cv::Mat& where) const {
    cv::Mat same, mask;
    segmentation_->GetResult(same, mask);
    // Shrinking averages: of four mask values 1, 1, 1, 0 comes 0.75, which counts as a person, of
    // 1, 0, 0, 0 only 0.25. One such spot is enough. `where` has to be 8-bit, like the result of
    // the comparison.
    cv::resize(mask, mask, where.size(), 0, 0, cv::INTER_AREA);
    return cv::countNonZero((mask > 0.5) & where) > 0;
}

bool BackgroundReplacer::composeOnGpu(cv::Mat& i420, const cv::Mat& background, const cv::Mat& mask) {
    // The address stands for the picture. That works because uploaded_ shares the pixels and keeps
    // them alive, so no other background can get the same address. After a failed upload it stays
    // as it was, and the next picture tries again.
    if (background.data != uploaded_.data) {
        if (gpu_->UpdateBackGround(background).ok()) {
            uploaded_ = background;
        } else {
            LOG_W() << "replace_process_ UpdateBackGround : 0";
        }
    }
    const qorm::Status status = gpu_->BackGroundCap(i420, mask);
    if (status.ok()) return true;
    LOG_E() << "Replace failed!,error: " << status.message;
    giveUpGpu();
    return false;
}

bool BackgroundReplacer::composeOnProcessor(cv::Mat& i420, const cv::Mat& background, const cv::Mat& mask) {
    const int code = segmentation_->BackGroundCap(i420, background, mask);
    if (code != 0) LOG_E() << "Replace failed!,error: " << code;
    return code == 0;
}

void BackgroundReplacer::release() {
    segmentation_.reset();
    gpu_.reset();
    // With no size, the next PrepareForFrame also gives the graphics card another try.
    size_ = {};
    uploaded_.release();
    work_.release();
    blur_.reset();
}

}  // namespace korva::vcam
