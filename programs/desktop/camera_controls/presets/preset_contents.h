#pragma once

#include "desktop/camera/presets/camera_presets.h"

namespace Webcam {

class CameraKorva;
class CameraPreviewer;
class CameraZeruzezera;
class ImageParamZeruzezera;
class PtzZeruzezera;
class VirtualCameraZeruzezera;

/// Gathers what a preset remembers from the features that know it, and hands it back to them.
class PresetContents : public PresetSurroundings {
public:
    struct Sources {
        const CameraZeruzezera& cameras;
        PtzZeruzezera& ptz;
        ImageParamZeruzezera& picture;
        CameraPreviewer& previewer;
        VirtualCameraZeruzezera& virtualCamera;
    };

    explicit PresetContents(const Sources& sources) : sources_(sources) {}

    // `camera` is the active one.
    /// Fills the preset with how things are now. False, with nothing changed, when the camera doesn't tell
    /// where it looks.
    [[nodiscard]] bool capture(CameraKorva& camera, PresetSceneInfo& preset);
    void moveTo(const PresetSceneInfo& preset);
    /// All but the position and the filter.
    void applySettings(CameraKorva& camera, const PresetSceneInfo& preset);
    void applyFilter(int filter);
    /// Removes what the camera and the disk keep for this preset alone.
    void discard(CameraKorva& camera, const PresetSceneInfo& preset);

    void complete(const CameraLink& camera, PresetSceneInfo& scene) override;
    QString GenerateThumbnails(const CameraLink& camera, const QString& path) override;

private:
    void applySound(CameraKorva& camera, const PresetSceneInfo& preset) const;

    Sources sources_;
};

}  // namespace Webcam
