/*
 * Applies its effects in their given order to each frame; one without a picture, or in privacy
 * mode, passes through unchanged.
 */
#include "service/stages/beauty_stage.h"

namespace korva::vcam {

BeautyStage::BeautyStage(Stages& stages, SharedFxContext& context, Effects effects)
    : IPipelineStage(stages, "T2-Beauty", OnError::PassOn), context_(context), effects_(std::move(effects)) {}

void BeautyStage::ProcessOne(PipelineFramePtr& frame) {
    if (!frame->frame || frame->privacyOn) return;
    for (const auto& effect : effects_)
        effect->Apply(context_, *frame);
}

}  // namespace korva::vcam
