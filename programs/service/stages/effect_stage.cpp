#include "service/stages/effect_stage.h"

#include <algorithm>

#include <opencv2/core/mat.hpp>

#include "platform/system/heap.h"
#include "service/stages/shared_fx_context.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

EffectStage::EffectStage(Stages& stages, SharedFxContext& context, std::atomic<ControlType>& activeType,
                         std::vector<std::unique_ptr<IEffect>> effects)
    : IPipelineStage(stages, "T1-Effect", OnError::Drop),
      context_(context),
      activeType_(activeType),
      effects_(std::move(effects)),
      currentType_(USE_NORMAL) {}

void EffectStage::ProcessOne(PipelineFramePtr& frame) {
    if (!frame->frame) return;
    // Also during a pause: the desktop program waits for the end of one effect before it begins another.
    if (frame->config.background.kind != appliedKind_) activeType_ = USE_NORMAL;
    if (frame->privacyOn || frame->pauseBlurReplace) {
        interrupted_ = true;
        // The end of privacy mode is heard up to a second late, when the camera already shows the room.
        if (frame->privacyOn && changes(frame->config) && !paintBlack(*frame)) frame.reset();
        return;
    }
    if (frame->config.background.kind != currentType_) Select(frame->config.background.kind);
    if (!current_) return;
    const bool interrupted = interrupted_.exchange(false);
    if (interrupted) current_->OnInterruption();
    // An effect that has to wait for the detection loses its pictures: they would show the room.
    if (!context_.capabilityDone() || current_->Apply(context_, *frame) == IEffect::Result::Drop) {
        frame.reset();
    } else {
        activeType_ = current_->AppliedType();
        appliedKind_ = currentType_;
    }
    // The effect has now let go of what it had for the stream before.
    if (interrupted) platform::returnFreeMemory();
}

void EffectStage::Select(ControlType type) {
    if (current_) current_->ReleaseResources(context_);
    current_ = EffectOf(type);
    if (!current_) context_.ReleaseIdleFrames();
    currentType_ = type;
    platform::returnFreeMemory();
}

IEffect* EffectStage::EffectOf(ControlType type) const {
    const auto effect =
        std::ranges::find(effects_, type, [](const auto& one) { return one->GetControlType(); });
    return effect == effects_.end() ? nullptr : effect->get();
}

bool EffectStage::paintBlack(PipelineFrame& frame) {
    constexpr int kNoColour = 128;
    const int height = frame.frame->height;
    cv::Mat black(height * 3 / 2, frame.frame->width, CV_8U, cv::Scalar(kNoColour));
    black.rowRange(0, height) = 0;
    return frame.frame->width % 2 == 0 && height % 2 == 0 && context_.StoreI420(frame, black);
}

void EffectStage::OnWorkerExit() {
    Select(USE_NORMAL);
}

}  // namespace korva::vcam
