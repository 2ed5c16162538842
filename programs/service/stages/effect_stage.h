#pragma once

#include <atomic>
#include <vector>

#include "service/stages/effects.h"
#include "service/stages/pipeline_stage.h"

namespace korva::vcam {

/// Applies the background effect that a picture's configuration chooses.
class EffectStage final : public IPipelineStage {
public:
    /// `activeType` gets the type of the effect that was applied last, until another one is chosen.
    EffectStage(Stages& stages, SharedFxContext& context, std::atomic<ControlType>& activeType,
                std::vector<std::unique_ptr<IEffect>> effects);

    /// The pictures from now on belong to a new stream. Any thread.
    void BeginStream() { interrupted_ = true; }
    [[nodiscard]] bool changes(const CameraConfig& config) const override {
        return EffectOf(config.background.kind) != nullptr;
    }

private:
    /// Null for a type that is no background effect.
    [[nodiscard]] IEffect* EffectOf(ControlType type) const;
    void ProcessOne(PipelineFramePtr& frame) override;
    void OnWorkerExit() override;
    void Select(ControlType type);
    [[nodiscard]] bool paintBlack(PipelineFrame& frame);

    SharedFxContext& context_;
    std::atomic<ControlType>& activeType_;
    std::vector<std::unique_ptr<IEffect>> effects_;
    IEffect* current_ = nullptr;
    ControlType currentType_;
    ControlType appliedKind_ = kBareRoom;   ///< The choice that led to activeType_.
    std::atomic<bool> interrupted_{false};  ///< The next picture doesn't follow the effect's last one.
};

}  // namespace korva::vcam
