#pragma once

#include <functional>
#include <vector>

#include "desktop/camera/camera_part.h"
#include "desktop/camera/device/series.h"
#include "desktop/camera/settings/camera_setting.h"

namespace Webcam {

class CameraLooks;
class CameraMonitor;
class CameraPresets;
class CameraSettings;
class PanTiltZoom;
class VideoModes;

/// Takes a camera back to its factory settings, and forgets its presets. The monitor sends the commands.
class CameraReset : public CameraPart {
    Q_OBJECT

public:
    struct Parts {
        CameraMonitor& monitor;
        CameraSettings& settings;
        CameraLooks& looks;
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
    void leaveItToCamera();
    void sendEachSetting();
    void resetWhatComesBefore(CameraSetting setting);
    void resetLooks();
    void resetPosition();
    void perform(
        std::vector<Series::Step> steps,
        std::function<void(const QStringList& refused)> ended = [](const QStringList&) {});
    /// From the monitor's thread.
    void finishLater(bool cameraIsSilent);
    void finish(bool cameraIsSilent);

    const Parts parts_;
    bool running_ = false;
};

}  // namespace Webcam
