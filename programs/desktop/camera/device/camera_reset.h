#pragma once

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraLooks;
class CameraMonitor;
class CameraPicture;
class CameraPresets;
class CameraSound;
class CameraSwitches;
class PanTiltZoom;
class VideoModes;
struct KnownSettings;

/// Takes a camera back to its factory settings, and forgets its presets. The commands go out on the monitor's
/// thread; the parts show the new values when the camera has them all.
class CameraReset : public CameraPart {
    Q_OBJECT

public:
    struct Parts {
        CameraMonitor& monitor;
        CameraPicture& picture;
        CameraLooks& looks;
        CameraSwitches& switches;
        CameraSound& sound;
        VideoModes& modes;
        PanTiltZoom& ptz;
        CameraPresets& presets;
    };
    CameraReset(const CameraLink& link, const Parts& parts) : CameraPart(link), parts_(parts) {}

    /// Returns at once. Does nothing while a reset is running.
    void start();
    [[nodiscard]] bool running() const { return running_; }

signals:
    // Work for the features above
    void toneCurveResetRequested(const QString& serial);
    void virtualCameraResetRequested();

    /// The camera fell silent before it had all settings. `finished` follows.
    void brokenOff();
    /// Comes whether the camera took the commands or not. One that resets itself restarts after this.
    void finished();

private:
    [[nodiscard]] KnownSettings known() const;
    void leaveItToCamera();
    void sendEachSetting();
    void adopt(const KnownSettings& settings);
    void finish(bool cameraIsSilent);

    const Parts parts_;
    bool running_ = false;
};

}  // namespace Webcam
