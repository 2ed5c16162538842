#pragma once

#include <memory>

#include "service/stages/effects.h"
#include "service/stages/pipeline_stage.h"

namespace korva::vcam {

class BeautyStage final : public IPipelineStage {
public:
    BeautyStage(Stages& stages, SharedFxContext& context, std::unique_ptr<IBeautyEffect> beauty);

    [[nodiscard]] bool changes(const CameraConfig& config) const override {
        return config.effects.hasBeauty();
    }

private:
    void ProcessOne(PipelineFramePtr& frame) override;

    SharedFxContext& context_;
    std::unique_ptr<IBeautyEffect> beauty_;
};

}  // namespace korva::vcam
