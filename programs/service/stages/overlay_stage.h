#pragma once

#include <atomic>
#include <memory>
#include <utility>
#include <vector>

#include "service/stages/effects.h"
#include "service/stages/pipeline_stage.h"

namespace korva::vcam {

class OverlayStage final : public IPipelineStage {
public:
    OverlayStage(Stages& stages, std::unique_ptr<IOverlayCompositor> compositor);

    [[nodiscard]] bool changes(const CameraConfig& config) const override { return !config.overlaysAreOff(); }

    /// Lets the compositor begin anew, on its own thread and before the next picture.
    void ResetCompositor();
    std::vector<std::pair<int, bool>> LayerStatus() const;

private:
    void ProcessOne(PipelineFramePtr& frame) override;

    std::unique_ptr<IOverlayCompositor> compositor_;
    std::atomic<bool> resetRequested_{false};
};

}  // namespace korva::vcam
