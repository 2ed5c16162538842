#pragma once

#include <QObject>
#include <QSet>
#include <QThreadPool>
#include <condition_variable>
#include <functional>
#include <mutex>

#include "uvc/uvc_camera_extend.h"

namespace Webcam {

/// Sends a firmware file to a camera, on a thread of its own and one at a time, for the update and for the
/// developer panel alike. A file whose digest is wrong fails as CannotOpenFile, before the camera is touched.
/// It is destroyed only after a running upgrade has ended.
class FirmwareInstaller : public QObject {
    Q_OBJECT

public:
    using Status = uvc::FirmwareUpgradeStatus;
    /// The camera must be pulled out and plugged in again. None of today's cameras asks for it.
    static constexpr Status kMustReconnect{5};

    struct Order {
        uvc::UVCCameraInfo camera;
        QString uuid;
        QString file;
        /// Called on the GUI thread, the last time with Succeeded, Failed or CannotOpenFile.
        std::function<void(int percent, Status status)> onReport;
    };

    FirmwareInstaller();

    [[nodiscard]] bool busy() const { return busy_; }
    /// Only while no other upgrade runs.
    void start(Order order);
    /// Blocks from the start until the camera has the whole image and is on its way back, or the upgrade has
    /// failed, a minute at most. A camera that is left alone before that stays in its USB mode, without a
    /// picture.
    void waitUntilSent();

    /// Fetches the camera back that an earlier program, before it was killed, has left in its USB mode.
    void fetchLeftCamera();
    /// Whether that is this camera, and has got no other firmware since.
    [[nodiscard]] bool wasLeft(const QString& uuid) const { return !uuid.isEmpty() && uuid == left_; }

    /// The cameras that were told to be plugged in again and aren't back yet. What is reported of their
    /// upload and installation meanwhile is not passed on.
    void AddUpgradingDevice(const QString& uuid) { reconnecting_.insert(uuid); }
    [[nodiscard]] bool IsDeviceUpgrading(const QString& uuid) const { return reconnecting_.contains(uuid); }
    void RemoveUpgradingDevice(const QString& uuid) { reconnecting_.remove(uuid); }

signals:
    /// After the last report.
    void finished();
    /// The camera that an earlier program left was not in its USB mode, or may not be opened there.
    void leftCameraNotFound();

private:
    void run(const Order& order);
    void deliver(const Order& order, int percent, Status status);
    void setSending(bool sending);

    std::mutex mutex_;  ///< Guards `sending_`.
    std::condition_variable sendingChanged_;
    bool sending_ = false;
    bool busy_ = false;
    QString left_;
    QSet<QString> reconnecting_;
    QThreadPool worker_;
};

}  // namespace Webcam
