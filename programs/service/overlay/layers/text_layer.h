#pragma once

#include <optional>
#include <string>

#include "service/overlay/layers/overlay_layer.h"

namespace korva::vcam {

/// A text at its natural size. One that can't be drawn is tried again with each frame.
class TextLayer final : public IOverlayLayer {
public:
    explicit TextLayer(media::FontCache& fonts) : fonts_(fonts) {}

    bool UploadIfNeeded(const OverlayLayerSettings& settings) override;
    Texture* GetTexture(std::chrono::milliseconds /*time*/) override { return &texture_; }

private:
    /// All that the picture depends on.
    struct Lettering {
        bool operator==(const Lettering&) const = default;

        std::string text;
        std::string fontPath;
        int size = 0;
        std::string color;
        int style = 0;
    };

    bool RenderToTexture(const Lettering& lettering);
    void Clear();

    media::FontCache& fonts_;
    std::optional<Lettering> shown_;
    Texture texture_;
};

}  // namespace korva::vcam
