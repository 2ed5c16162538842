#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "media/text/font_cache.h"
#include "service/overlay/canvas/canvas.h"
#include "service/overlay/layers/overlay_layer.h"
#include "service/stages/effects.h"

namespace korva::vcam {

/// Draws a frame's overlays over its picture, which leaves as BGRA. Each overlay has a layer under its id.
/// While there is nothing to draw, and at 4K, it holds nothing and the picture stays as it is.
class OverlayCompositor final : public IOverlayCompositor {
public:
    void Process(PipelineFrame& frame, std::int64_t timeMs) override;
    void ReleaseResources() override;
    std::vector<std::pair<int, bool>> CollectLayerStatus() const override;

private:
    using Items = std::vector<OverlayLayerSettings>;

    void RunRender(PipelineFrame& frame, std::chrono::milliseconds time);
    void EnsureTarget(cv::Size size);
    void SyncLayers(const Items& items);
    void drawLayers(const Items& items, std::chrono::milliseconds time);
    void dropLayers();

    std::optional<Canvas> canvas_;
    media::FontCache fonts_;

    mutable std::mutex layersLock_;  ///< The stage's thread alone changes the map, and reads it without this.
    std::map<int, std::unique_ptr<IOverlayLayer>> layers_;
};

}  // namespace korva::vcam
