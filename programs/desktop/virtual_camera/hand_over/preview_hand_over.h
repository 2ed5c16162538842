#pragma once

#include <QObject>
#include <QPointer>
#include <atomic>

#include "desktop/camera/motion/video_mode.h"
#include "desktop/virtual_camera/hand_over/alg_fps_monitor.h"

namespace Webcam {

class CameraKorva;
class CameraPreviewer;
class VirtualCameraZeruzezera;

/// Keeps the preview and the virtual camera in step. A camera streams to one program only, so when a video
/// application opens the virtual camera, the preview hands the camera over to the service and shows the
/// virtual camera too. The effects in turn hear of the preview's format, and pause in modes that show no
/// person.
class PreviewHandOver : public QObject {
    Q_OBJECT

public:
    PreviewHandOver(CameraPreviewer& previewer, VirtualCameraZeruzezera& effects);

    /// The active camera is another one, or null.
    void setCamera(CameraKorva* camera);
    /// After a reset the service may still be there for a moment, which must not bring the virtual stream
    /// back.
    void ignoreNextRequest() { ignoreNextRequest_ = true; }
    /// A video application uses the virtual camera.
    [[nodiscard]] bool inCall() const { return inCall_; }
    /// The service has the camera open. Any thread.
    [[nodiscard]] bool IsVirtualCameraOpened() const { return virtual_camera_opened_; }

private:
    void followService();
    void followPreview();
    void followInstallation();
    void tellEffects();
    void onRequestOpenVirtualCamera(const QString& cameraName, bool device_occupied, bool device_opened);
    void onNotifyVirtualNoRunning();
    void joinVirtualStream();
    void onVideoModeChanged(VideoMode mode);

    CameraPreviewer& previewer_;
    VirtualCameraZeruzezera& effects_;
    QPointer<CameraKorva> camera_;
    AlgFpsMonitor alg_fps_monitor_;
    /// The user has left the virtual stream; that holds until the service has ended.
    bool auto_virtual_blocked_ = false;
    bool ignoreNextRequest_ = false;
    /// The camera was changed while the service ran, since its last status.
    bool switchedWithService_ = false;
    bool inCall_ = false;
    std::atomic<bool> virtual_camera_opened_ = false;
};

}  // namespace Webcam
