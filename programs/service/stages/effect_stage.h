#pragma once

#include <atomic>
#include <vector>

#include "service/stages/effects.h"
#include "service/stages/pipeline_stage.h"

namespace korva::vcam {

/// Applies the background effect that a picture's configuration chooses.
class EffectStage final : public IPipelineStage {
public:
    /// `activeType` gets the ControlType of each effect that was applied.
    EffectStage(IPipelineStage* next, SharedFxContext& context, std::atomic<int>& activeType,
                std::vector<std::unique_ptr<IEffect>> effects);

private:
    void ProcessOne(PipelineFramePtr& frame) override;
    void OnWorkerExit() override;
    void Select(int type);

    SharedFxContext& context_;
    std::atomic<int>& activeType_;
    std::vector<std::unique_ptr<IEffect>> effects_;
    IEffect* current_ = nullptr;
    int currentType_;
};

}  // namespace korva::vcam
