#pragma once

#include <QObject>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

class CameraControl;
class CameraStatus;

namespace Webcam {

/// The program's connection to the virtual-camera service. One thread delivers controls in the order in
/// which they were queued; another asks for the service's status once a second. Neither ever makes the caller
/// wait, and destruction cancels both: controls still queued are dropped.
class VcamClient : public QObject {
    Q_OBJECT

public:
    VcamClient();

    /// Any thread. A control that the service doesn't take is logged and not tried again: a service that
    /// starts later reads the parameter file.
    void PushCameraControl(std::shared_ptr<const CameraControl> control);
    /// Any thread. Once the virtual camera's picture shows all that was queued before, effectsShown() tells
    /// so with this number; what is queued later doesn't wait for that. There is no answer when it takes too
    /// long, or when somebody asks again meanwhile.
    void awaitEffects(int number);

    /// Whether a video application besides this program used the virtual camera at the last status. Any
    /// thread.
    [[nodiscard]] bool inCall() const { return inCall_; }
    /// How many such calls have begun. Any thread.
    [[nodiscard]] int calls() const { return calls_; }

signals:
    /// Answers awaitEffects().
    void effectsShown(int number);

    // The rest comes from the status thread, after every poll, whether or not anything has changed.
    void notifyVirtualNoRunning();
    /// The service works with the camera of this device path.
    void requestOpenVirtualCamera(const QString& camera_name, bool device_occupied, bool device_opened);
    void updateAlgFps(int fps);
    /// An array of objects with "id" and "finished".
    void updateOverlayStatus(const QString& status_json);
    void notifySmartBoardChanged(bool enabled);
    /// Whether a background replaces all but the person, without a green screen.
    void notifyPersonCutOut(bool cutOut);
    /// As inCall() says.
    void notifyCall(bool running);
    void cameraResolutionChanged(int width, int height, float framerate);

private:
    using Task = std::function<void(const std::stop_token& stop)>;
    void post(Task task);
    void SenderLoop(const std::stop_token& stop);
    void StatusLoop(const std::stop_token& stop);
    void QueryVirtualCam(const std::stop_token& stop);
    void tellStatus(const CameraStatus& status);

    std::atomic<bool> inCall_ = false;
    std::atomic<int> calls_ = 0;
    std::mutex mutex_;  ///< Guards the queue.
    std::condition_variable_any queued_;
    std::deque<Task> queue_;
    std::jthread question_;  ///< Of the last awaitEffects(); the sender's.
    std::jthread sender_;
    std::jthread status_;
};

}  // namespace Webcam
