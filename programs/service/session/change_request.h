#pragma once

#include <optional>
#include <string>

#include "service/stages/camera_config.h"

namespace korva::vcam {

/// What a client wants changed; the rest stays. The two groups are complete.
struct ChangeRequest {
    std::optional<ControlType> type;  ///< The background effect.
    /// The effect that rests until the camera stops showing a whiteboard or a desk; USE_NORMAL if none is to
    /// come back.
    std::optional<ControlType> pausedType;
    std::optional<VideoResolution> resolution;
    std::optional<int> blurRadius;
    std::optional<int> blurMode;
    std::optional<bool> enableSpot;
    std::optional<std::string> path;
    std::optional<ChromaKeyConfig> chromaKey;
    std::optional<BeautyConfig> beauty;
    std::optional<bool> overlayEnabled;
    std::optional<OverlayLayerSettings> overlayLayer;  ///< Replaces the one with its id, or is a new one.
    std::optional<int> overlayRemoveId;
};

/// Applies everything but the resolution, which needs the camera opened anew.
void ApplyTo(const ChangeRequest& request, CameraConfig& config);

}  // namespace korva::vcam
