#pragma once

#include <string>
#include <vector>

#include "service/stages/overlay_settings.h"
#include "vcam/background.h"
#include "vcam/picture_effects.h"

namespace korva::vcam {

struct VideoResolution {
    int width = 1920;
    int height = 1080;
    float fps = 30.0f;

    /// "1920X1080f30.000000". Two resolutions with the same text are the same.
    std::string ToString() const;
    /// Its place in the table of the virtual camera's modes, or -1.
    [[nodiscard]] int modeIndex() const;
    bool operator==(const VideoResolution&) const = default;
};

/// What the session does with the picture. Each frame takes a copy along.
struct CameraConfig {
    [[nodiscard]] bool overlaysAreOff() const { return !overlayEnabled || overlayLayers.empty(); }

    Background background;
    int fileRevision = 0;  ///< Counts how often its file was named: the same one may have new content.
    PictureEffects effects;
    bool overlayEnabled = false;
    std::vector<OverlayLayerSettings> overlayLayers;
};

}  // namespace korva::vcam
