#pragma once

#include <QObject>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

#include "desktop/preview/service_status.h"

class CameraControl;
class CameraStatus;

namespace Webcam {

/// The program's connection to the virtual-camera service. One thread delivers controls in the order in
/// which they were queued; another asks for the service's status once a second. Neither ever makes the caller
/// wait, and destruction cancels both: controls still queued are dropped.
class VcamClient : public QObject {
    Q_OBJECT

public:
    /// `awaitFile` returns when the parameter file has the user's last choice. Only a control that makes the
    /// service read it waits for that, on the sender's thread: the disk may need seconds.
    explicit VcamClient(std::function<void()> awaitFile = [] {});

    /// Any thread. A control that no service takes is sent once more when the parameter file is written: a
    /// service that starts later reads that.
    void PushCameraControl(std::shared_ptr<const CameraControl> control);
    /// Any thread. Once the virtual camera's picture shows all that was queued before, effectsShown() tells
    /// so with this number; what is queued later doesn't wait for that. There is no answer when it takes too
    /// long, or when somebody asks again meanwhile.
    void awaitEffects(int number);

    /// What the service told last, or without one the file of its last call.
    [[nodiscard]] const ServiceStatus& status() const { return told_; }
    [[nodiscard]] bool inCall() const { return told_.inCall; }
    // The user has just chosen another one than the call keeps. The service is still to hear of it.
    void leaveCamera() { told_.keptCameras.clear(); }
    void leaveBackground() { told_.keptBlur = 0; }

signals:
    /// Answers awaitEffects().
    void effectsShown(int number);
    /// There is a new status(), or the same again.
    void statusTold();
    /// It keeps other cameras now, or there is none any more.
    void callChanged();
    /// The call is over, and what has hidden the room in it still does.
    void roomStaysHidden();

    // The rest comes from the status thread, after every poll, whether or not anything has changed. On this
    // object's thread status() is new by then.
    void notifyVirtualNoRunning();
    /// The service works with the camera of this device path.
    void requestOpenVirtualCamera(const QString& camera_name, bool device_occupied, bool device_opened);
    void updateAlgFps(int fps);
    /// An array of objects with "id" and "finished".
    void updateOverlayStatus(const QString& status_json);
    void notifySmartBoardChanged(bool enabled);
    /// Whether a background replaces all but the person, without a green screen.
    void notifyPersonCutOut(bool cutOut);
    void cameraResolutionChanged(int width, int height, float framerate);

private:
    using Task = std::function<void(const std::stop_token& stop)>;
    void post(Task task);
    void SenderLoop(const std::stop_token& stop);
    void StatusLoop(const std::stop_token& stop);
    void QueryVirtualCam(const std::stop_token& stop);
    void tellStatus(const CameraStatus& status, int done);
    void keep(const ServiceStatus& status, int done);

    const std::function<void()> awaitFile_;
    ServiceStatus told_;
    std::mutex mutex_;  ///< Guards the queue.
    std::condition_variable_any queued_;
    std::deque<Task> queue_;
    // How many tasks there have been, and how many are done.
    std::atomic<int> posted_ = 0;
    std::atomic<int> done_ = 0;
    std::jthread question_;  ///< Of the last awaitEffects(); the sender's.
    std::jthread sender_;
    std::jthread status_;
};

}  // namespace Webcam
