#pragma once

#include <QTimer>
#include <memory>
#include <vector>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/device/series.h"
#include "desktop/camera/presets/preset_scene.h"
#include "desktop/camera/preview_situation.h"

namespace Webcam {

class CameraMonitor;
class CameraSettings;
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
        CameraSettings& settings;
        VideoModes& modes;
        PanTiltZoom& ptz;
        PersonSelection& people;
        ModeButtons& buttons;
    };
    PresetPositions(const CameraLink& link, const PreviewSituation& preview, const Parts& parts);

    using Steps = std::vector<Series::Step>;

    /// Reads where the camera looks; one that keeps presets stores it under the preset's id and name. The
    /// preset becomes valid with the first of these steps, and without that the other does nothing.
    [[nodiscard]] Steps AddCurrentPTZInfo(const std::shared_ptr<PresetSceneInfo>& preset) const;
    /// Stores a position and its name in the camera. Any thread may call.
    bool storeInCamera(int id, const QString& name, const PTZInfo& position) const;
    [[nodiscard]] Steps DeletePTZInfo(int id) const;
    /// There is no desk view in an upright picture.
    [[nodiscard]] bool isWithinReach(const PTZInfo& position) const;
    /// The program shows the position at once; the steps have yet to take the camera there.
    [[nodiscard]] Steps UsePTZInfo(const PTZInfo& position);

    struct ZoomState {
        bool ai_zoom = false;
        int composition_type = 0;
    };
    [[nodiscard]] ZoomState GetZoomState() const;
    void ApplyZoomState(const ZoomState& zoom);

signals:
    /// The camera stays where it is while its privacy mode is on.
    void refusedForPrivacy();
    /// In per cent.
    void zoomed(int from, int to);

private:
    using Reading = std::function<bool(PTZInfo&)>;

    Reading readPosition() const;
    Reading readPositionWithMode() const;
    void moveStepByStep(const PTZInfo& position);
    [[nodiscard]] Steps moveWithMode(const PTZInfo& position);
    void entered(VideoMode mode, const PTZInfo& position);

    const PreviewSituation& preview_;
    CameraMonitor& monitor_;
    CameraSettings& settings_;
    VideoModes& modes_;
    PanTiltZoom& ptz_;
    PersonSelection& people_;
    ModeButtons& buttons_;
    QTimer afterOverheadShot_;
    PTZInfo nextPosition_;
};

}  // namespace Webcam
