/*
 * Lets a picture pass the beauty stage unchanged unless its configuration has some picture effect
 * switched on; the effects arrive with the constructor, and the stage owns them for its whole
 * life.
 */
#pragma once

#include <memory>

#include "service/stages/effects.h"
#include "service/stages/pipeline_stage.h"

namespace korva::vcam {

/// Beauty, and all else that changes the whole picture.
class BeautyStage final : public IPipelineStage {
public:
    using Effects = std::vector<std::unique_ptr<IPictureEffect>>;
    BeautyStage(Stages& stages, SharedFxContext& context, Effects effects);

    [[nodiscard]] bool changes(const CameraConfig& config) const override { return config.effects.any(); }

private:
    void ProcessOne(PipelineFramePtr& frame) override;

    SharedFxContext& context_;
    const Effects effects_;
};

}  // namespace korva::vcam
