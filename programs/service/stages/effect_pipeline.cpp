/*
 * Numbers incoming pictures and sends each either through the stages' threads or straight to the
 * output. The shortcut relies on what the latest picture in the stages was like and whether it is
 * gone.
 */
#include "service/stages/effect_pipeline.h"

#include <algorithm>
#include <functional>

#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

EffectPipeline::EffectPipeline(PipelineEffects effects, OutputStage::Write write, std::atomic<int>& algFps)
    : context_(std::move(effects.detectCapabilities)),
      activeEffectType_(USE_NORMAL),
      effect_(stages_, context_, activeEffectType_, std::move(effects.background)),
      beauty_(stages_, context_, std::move(effects.picture)),
      overlay_(stages_, std::move(effects.overlays)),
      output_(stages_, std::move(write), algFps) {}

void EffectPipeline::StartPipeline() {
    if (started_) return;
    // The last stage first, so that each finds its successor at work.
    std::for_each(stages_.rbegin(), stages_.rend(), std::mem_fn(&IPipelineStage::Restart));
    started_ = true;
}

void EffectPipeline::StopPipeline() {
    // Cleared before the workers stop, so that new pictures are already refused while they wind
    // down.
    started_ = false;
    std::ranges::for_each(stages_, &IPipelineStage::StopWorker);
}

void EffectPipeline::PrepareStream(int width, int height, bool cameraChanged,
                                   std::function<void()> onFirstFrame) {
    std::ranges::for_each(stages_, &IPipelineStage::ClearPending);
    effect_.BeginStream();
    if (cameraChanged) overlay_.ResetCompositor();
    // The next number marks the border between streams: after pictures 0 to 119 it is 120, and the
    // output drops whatever is below.
    output_.BeginStream(nextSequence_, std::move(onFirstFrame));
    // Makes the new stream's first picture take the way through the stages, even if it is plain.
    plainInStages_.reset();
    context_.TrimFramePool(width, height);
}

bool EffectPipeline::SubmitFrame(PipelineFramePtr frame) {
    if (!started_ || !frame->frame) return false;
    frame->sequence = nextSequence_++;
    const bool plain = std::ranges::none_of(
        stages_, [&](const IPipelineStage* stage) { return stage->changes(frame->config); });
    const Pauses pauses{frame->privacyOn, frame->pauseBlurReplace};
    // The expired pointer shows that no stage still holds the earlier picture, so writing here
    // can't overtake it.
    if (plain && plainInStages_ == pauses && inStages_.expired()) {
        frame->stageCount = static_cast<int>(stages_.size()) - 1;
        output_.Process(std::move(frame));
        return true;
    }
    // A changed picture clears this, so the next plain one goes through the stages again.
    plainInStages_ = plain ? std::optional(pauses) : std::nullopt;
    inStages_ = frame;
    stages_.front()->Post(std::move(frame));
    return true;
}

}  // namespace korva::vcam
