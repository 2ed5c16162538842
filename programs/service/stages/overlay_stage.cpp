#include "service/stages/overlay_stage.h"

extern "C" {
#include <libavutil/mathematics.h>
}

namespace korva::vcam {

OverlayStage::OverlayStage(IPipelineStage* next, std::unique_ptr<IOverlayCompositor> compositor)
    : IPipelineStage("T3-Overlay", OnError::PassOn, next), compositor_(std::move(compositor)) {}

void OverlayStage::ResetCompositor() {
    resetRequested_ = true;
    Post(std::make_shared<PipelineFrame>());
}

std::vector<std::pair<int, bool>> OverlayStage::LayerStatus() const {
    if (!compositor_) return {};
    return compositor_->CollectLayerStatus();
}

void OverlayStage::ProcessOne(PipelineFramePtr& frame) {
    if (resetRequested_.exchange(false) && compositor_) compositor_->ReleaseResources();
    if (!frame->frame) {
        frame.reset();  // It only woke this thread.
        return;
    }
    if (!compositor_ || frame->privacyOn || frame->pauseEffects) return;
    const std::int64_t pts = frame->frame->pts;
    compositor_->Process(*frame, pts == AV_NOPTS_VALUE ? 0 : av_rescale_q(pts, frame->timeBase, {1, 1000}));
}

}  // namespace korva::vcam
