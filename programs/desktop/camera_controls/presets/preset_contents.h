#pragma once

#include <functional>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/presets/preset_scene.h"

namespace Webcam {

class CameraKorva;
class CameraPreviewer;
class ImageParamZeruzezera;
class VirtualCameraZeruzezera;

/// Gathers what a preset remembers from the features that know it, and hands it back to them.
class PresetContents {
public:
    struct Sources {
        ImageParamZeruzezera& picture;
        CameraPreviewer& previewer;
        VirtualCameraZeruzezera& virtualCamera;
    };

    explicit PresetContents(const Sources& sources) : sources_(sources) {}

    using Steps = std::vector<Series::Step>;
    /// Hears what the camera refused, by the keys of its names.
    using Refused = std::function<void(const QStringList& names)>;

    // `camera` is the active one.
    /// Fills the preset with how things are now, and the steps with what only the camera knows. The preset is
    /// valid if it told where it looks.
    [[nodiscard]] Steps capture(CameraKorva& camera, const std::shared_ptr<PresetSceneInfo>& preset);
    /// Brings everything back but the position, if `moves` isn't set, and the filter. The camera gets its
    /// part through its monitor.
    void apply(CameraKorva& camera, const PresetSceneInfo& preset, bool moves, const Refused& refused);
    /// Brings back what the virtual camera shows, if there is one.
    void applyEffects(const PresetSceneInfo& preset) const;
    /// The step that sends the preset's filter; none for a camera without filters.
    [[nodiscard]] Steps applyFilter(CameraKorva& camera, int filter) const;
    /// Removes what the camera and the disk keep for this preset alone.
    void discard(CameraKorva& camera, const PresetSceneInfo& preset);

    /// Gives a preset of which only the position is known the present state of everything else.
    void complete(CameraKorva& camera, PresetSceneInfo& preset) const;
    /// Gives the preset what the preview shows. Without a preview it keeps the picture that it has.
    void takePicture(const CameraKorva& camera, PresetSceneInfo& preset) const;

private:
    void applySound(CameraKorva& camera, const PresetSceneInfo& preset) const;

    Sources sources_;
};

}  // namespace Webcam
