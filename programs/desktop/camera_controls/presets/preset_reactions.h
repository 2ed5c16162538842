#pragma once

#include <QTimer>

#include "desktop/camera/motion/video_mode.h"
#include "desktop/camera_controls/active_camera.h"
#include "desktop/camera_controls/presets/default_preset_watch.h"
#include "uvc/camera_records.h"

namespace Webcam {

class PresetSceneManager;

/// What happens to presets without the user's asking: the one in use ceases to be so when the camera's zoom
/// or mode no longer is its own, and a camera that wakes goes to the default preset.
class PresetReactions : public QObject {
public:
    explicit PresetReactions(PresetSceneManager& presets);

    void setCamera(std::shared_ptr<CameraKorva> camera);

private:
    using Report = uvc::VideoModeAuxiliaryData;

    void onAppZoomChanged(int zoom, VideoMode mode, bool ai_zoom_checked);
    void onCameraZoomChanged(int zoom, VideoMode mode, bool ai_zoom_checked, bool auto_framing_mode,
                             const Report& aux_data);
    void onVideoModeChanged(VideoMode mode, const Report& aux_data);
    void compareZoom();
    void updateDefaultPresetRecoverState(CameraKorva& camera, const Report& aux_data);
    void UserDefaultPresetScene();
    void leavePreset();

    PresetSceneManager& presets_;
    ActiveCamera camera_;
    DefaultPresetWatch watch_;
    bool wasReady_ = false;  ///< What the last report said.
    bool arrived_ = true;    ///< The camera has shown the mode of the preset that was applied last.
    QTimer zoomTimer_;
    std::optional<int> expectedZoom_;  ///< None while the camera may zoom as it likes.
};

}  // namespace Webcam
