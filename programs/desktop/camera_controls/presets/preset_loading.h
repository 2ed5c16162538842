#pragma once

#include <functional>
#include <vector>

#include "desktop/camera/presets/preset_scene.h"

namespace Webcam {

class CameraPresets;
struct OwnPresets;

/// Gives a preset of which only the position is known the present state of everything else.
using CompletePreset = std::function<void(PresetSceneInfo&)>;

struct LoadedPresets {
    std::vector<PresetSceneInfo> presets;
    /// The ids of those that are to be stored in the camera before they are used: it can keep presets, and
    /// doesn't have these yet.
    std::vector<int> toStore;
};

/// Joins the presets of the project file with those that the camera keeps itself, and saves the result.
[[nodiscard]] LoadedPresets loadPresets(CameraPresets& kept, const CompletePreset& complete);

/// Positions and names become those of the camera, and everything else stays.
[[nodiscard]] std::vector<PresetSceneInfo> joinPresets(std::vector<PresetSceneInfo> presets,
                                                       const OwnPresets& own, const CompletePreset& complete);

}  // namespace Webcam
