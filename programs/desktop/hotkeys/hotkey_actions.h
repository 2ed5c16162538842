#pragma once

#include "desktop/hotkeys/hotkey.h"

namespace Webcam {

class AreasFeature;
class CameraPreviewer;
class CameraZeruzezera;
class PresetSceneManager;
class PtzZeruzezera;
class SmartWhiteboardSurface;

/// What each hotkey does to the active camera.
class HotkeyActions {
public:
    HotkeyActions(CameraZeruzezera& cameras, const CameraPreviewer& previewer, PtzZeruzezera& ptz,
                  PresetSceneManager& presets, const SmartWhiteboardSurface& whiteboard,
                  const AreasFeature& areas)
        : cameras_(cameras),
          previewer_(previewer),
          ptz_(ptz),
          presets_(presets),
          whiteboard_(whiteboard),
          areas_(areas) {}

    /// Acts unless an open editor or the camera's mode forbids it, and tells the log and the usage
    /// statistics. There must be an active camera.
    void run(const Hotkey& hotkey);
    void stopGimbal();
    /// A hotkey has set the gimbal turning.
    [[nodiscard]] bool turning() const { return !turningKey_.isEmpty(); }
    /// Whether that hotkey has the same main key as this text, whatever their modifiers.
    [[nodiscard]] bool turnsBy(const QString& key) const;

private:
    [[nodiscard]] bool isBlocked(Hotkey::Type type, const CameraKorva& camera) const;
    void act(Hotkey::Type type, CameraKorva& camera);
    void turn(const CameraKorva& camera, double right, double up) const;
    void report(const Hotkey& hotkey, const QString& function) const;

    CameraZeruzezera& cameras_;
    const CameraPreviewer& previewer_;
    PtzZeruzezera& ptz_;
    PresetSceneManager& presets_;
    const SmartWhiteboardSurface& whiteboard_;
    const AreasFeature& areas_;
    QString turningKey_;  ///< The main key of the hotkey that set the gimbal turning.
};

}  // namespace Webcam
