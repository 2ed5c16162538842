#include "service/stages/beauty_stage.h"

namespace korva::vcam {

BeautyStage::BeautyStage(Stages& stages, SharedFxContext& context, std::unique_ptr<IBeautyEffect> beauty)
    : IPipelineStage(stages, "T2-Beauty", OnError::PassOn), context_(context), beauty_(std::move(beauty)) {}

void BeautyStage::ProcessOne(PipelineFramePtr& frame) {
    if (beauty_ && frame->frame && !frame->privacyOn) beauty_->Apply(context_, *frame);
}

}  // namespace korva::vcam
