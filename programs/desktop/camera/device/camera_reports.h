#pragma once

#include <QElapsedTimer>
#include <QTimer>

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraMonitor;
class CameraReset;
class CameraSettings;
class ChangedSettings;
class PanTiltZoom;
class VideoModes;

/// Takes the report that the camera gives of itself every second, and hands each piece to the part that it
/// belongs to. What belongs to no other part is kept here.
class CameraReports : public CameraPart {
    Q_OBJECT

public:
    struct Parts {
        CameraMonitor& monitor;
        CameraSettings& settings;
        VideoModes& modes;
        PanTiltZoom& ptz;
        ChangedSettings& changedSettings;
        const CameraReset& reset;
    };
    /// A stale report was asked for before the program's last change, and must not take that back.
    enum class Age { Fresh, Stale };

    CameraReports(const CameraLink& link, const Parts& parts);

    /// The monitor's reports come here by themselves.
    void take(VideoMode mode, const uvc::VideoModeAuxiliaryData& report, Age age = Age::Fresh);

    /// As of the last report; nothing when the camera didn't tell.
    const std::optional<uvc::UVCDeviceStatus>& status() const { return status_; }
    /// What the user's last click on the camera asks for.
    int cameraClicked() const { return cameraClicked_; }
    void setCameraClicked(int clicked) {
        update(cameraClicked_, clicked, &CameraReports::cameraClickedChanged);
    }
    bool audioDeviceValid() const { return audioDeviceValid_; }
    /// A program listens to the camera's microphone.
    bool uacStreaming() const { return uacStreaming_; }

signals:
    /// The camera is ready, for the first time or again.
    void connected();
    void cameraClickedChanged();
    void audioDeviceValidChanged();
    void uacStreamingChanged();
    void trackAreaStatusExceptionChanged();

private:
    void takeUrgent(const uvc::VideoModeAuxiliaryData& report, Age age);
    bool takeConnection(const uvc::VideoModeAuxiliaryData& report);
    void takeState(const uvc::VideoModeAuxiliaryData& report);
    void takeMode(VideoMode mode, const uvc::VideoModeAuxiliaryData& report);
    void takePosition(const uvc::VideoModeAuxiliaryData& report);

    const Parts parts_;
    std::optional<uvc::UVCDeviceStatus> status_;
    int cameraClicked_ = 0;
    bool audioDeviceValid_ = true;
    bool uacStreaming_ = false;
    bool trackAreaException_ = false;
    bool connectionTold_ = false;
    QElapsedTimer sinceFirstReport_;
    QTimer fetchEvents_;
};

}  // namespace Webcam
