#include "service/stages/overlay_stage.h"

namespace korva::vcam {

OverlayStage::OverlayStage(Stages& stages, std::unique_ptr<IOverlayCompositor> compositor)
    : IPipelineStage(stages, "T3-Overlay", OnError::PassOn), compositor_(std::move(compositor)) {}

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
    if (!compositor_ || frame->privacyOn) return;
    compositor_->Process(*frame, frame->time().count());
}

}  // namespace korva::vcam
