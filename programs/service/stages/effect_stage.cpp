#include "service/stages/effect_stage.h"

#include <algorithm>

#include "platform/system/heap.h"
#include "service/stages/shared_fx_context.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

EffectStage::EffectStage(IPipelineStage* next, SharedFxContext& context, std::atomic<ControlType>& activeType,
                         std::vector<std::unique_ptr<IEffect>> effects)
    : IPipelineStage("T1-Effect", OnError::Drop, next),
      context_(context),
      activeType_(activeType),
      effects_(std::move(effects)),
      currentType_(USE_NORMAL) {}

void EffectStage::ProcessOne(PipelineFramePtr& frame) {
    if (!frame->frame) return;
    if (frame->privacyOn || frame->pauseBlurReplace || frame->pauseEffects) {
        interrupted_ = true;
        return;
    }
    if (frame->config.type != currentType_) Select(frame->config.type);
    if (!current_) return;
    const bool interrupted = interrupted_.exchange(false);
    if (interrupted) current_->OnInterruption();
    // An effect that has to wait for the detection loses its pictures: they would show the room.
    if (!context_.capabilityDone() || current_->Apply(context_, *frame) == IEffect::Result::Drop) {
        frame.reset();
    } else {
        activeType_ = current_->GetControlType();
    }
    // The effect has now let go of what it had for the stream before.
    if (interrupted) platform::returnFreeMemory();
}

void EffectStage::Select(ControlType type) {
    if (current_) current_->ReleaseResources(context_);
    const auto effect =
        std::ranges::find(effects_, type, [](const auto& one) { return one->GetControlType(); });
    current_ = effect == effects_.end() ? nullptr : effect->get();
    if (!current_) context_.ReleaseIdleFrames();
    currentType_ = type;
    platform::returnFreeMemory();
}

void EffectStage::OnWorkerExit() {
    Select(USE_NORMAL);
}

}  // namespace korva::vcam
