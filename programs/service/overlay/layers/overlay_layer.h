#pragma once

#include <chrono>
#include <memory>

#include "service/overlay/canvas/texture.h"
#include "service/stages/overlay_settings.h"

namespace media {
class FontCache;
}

namespace korva::vcam {

/// What one overlay shows. It is used on the overlay stage's thread, unless said otherwise.
class IOverlayLayer {
public:
    struct Status {
        bool finished = false;  ///< A video that plays once has come to its last picture.
    };

    virtual ~IOverlayLayer() = default;
    /// Called for each frame; loads or draws anew only what has changed. False when there is nothing to show.
    [[nodiscard]] virtual bool UploadIfNeeded(const OverlayLayerSettings& settings) = 0;
    /// What shows in the frame of this time, or null. It stays the layer's.
    [[nodiscard]] virtual Texture* GetTexture(std::chrono::milliseconds time) = 0;
    /// Any thread.
    [[nodiscard]] virtual Status GetStatus() const { return {}; }
};

/// The layer for a value of OverlayType; null for a type that has none. The fonts must outlive it.
[[nodiscard]] std::unique_ptr<IOverlayLayer> CreateOverlayLayer(int type, media::FontCache& fonts);

}  // namespace korva::vcam
