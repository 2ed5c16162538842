#pragma once

#include <QTimer>
#include <optional>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/camera_situation.h"
#include "desktop/camera/presets/preset_scene.h"

namespace Webcam {

class CameraMonitor;
class CameraSwitches;
class ModeButtons;
class PanTiltZoom;
class PersonSelection;
class VideoModes;

/// Remembers where the camera looks, and in which mode, and brings it back there.
class PresetPositions : public CameraPart {
    Q_OBJECT

public:
    struct Parts {
        CameraMonitor& monitor;
        CameraSwitches& switches;
        VideoModes& modes;
        PanTiltZoom& ptz;
        PersonSelection& people;
        ModeButtons& buttons;
    };
    PresetPositions(const CameraLink& link, const CameraSituation& situation, const Parts& parts);

    /// Where the camera looks now; a camera that keeps presets stores it under the id. Nothing when the
    /// position can't be read: a preset that is to be updated must then stay as it is.
    [[nodiscard]] std::optional<PTZInfo> AddCurrentPTZInfo(int id, const QString& name);
    /// Stores a position and its name in the camera.
    bool storeInCamera(int id, const QString& name, const PTZInfo& position);
    bool DeletePTZInfo(int id);
    void UsePTZInfo(const PTZInfo& position);

    struct ZoomState {
        bool ai_zoom = false;
        int composition_type = 0;
    };
    [[nodiscard]] ZoomState GetZoomState() const;
    void ApplyZoomState(const ZoomState& zoom);

signals:
    /// The camera stays where it is while its privacy mode is on.
    void refusedForPrivacy();
    /// The camera turns from a board or a desk to people, for whom the virtual camera's effects are meant.
    void resumeApplyEffect();
    /// In per cent.
    void zoomed(int from, int to);

private:
    std::optional<PTZInfo> readPosition() const;
    std::optional<PTZInfo> readPositionWithMode() const;
    void moveStepByStep(const PTZInfo& position);
    void moveWithMode(const PTZInfo& position);
    void entered(VideoMode mode, const PTZInfo& position);

    const CameraSituation& situation_;
    CameraMonitor& monitor_;
    CameraSwitches& switches_;
    VideoModes& modes_;
    PanTiltZoom& ptz_;
    PersonSelection& people_;
    ModeButtons& buttons_;
    QTimer afterOverheadShot_;
    PTZInfo nextPosition_;
};

}  // namespace Webcam
