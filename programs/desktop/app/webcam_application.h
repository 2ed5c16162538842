#pragma once

#include <QApplication>
#include <memory>

#include "platform/devices/device_events.h"
#include "platform/system/sleep_watch.h"

namespace Webcam {

/// The application object, which also brings the system's notices to the GUI thread.
class WebcamApplication : public QApplication {
    Q_OBJECT

public:
    WebcamApplication(int& argc, char** argv);

    /// From now on the system's notices of devices and sleep arrive as signals.
    void watchSystem();

    /// A request to quit ends the event loop without asking the windows, which would only hide.
    bool event(QEvent* event) override;
    /// Sees every event of the GUI thread and holds none back.
    bool eventFilter(QObject* object, QEvent* event) override;

signals:
    void deviceChanged();
    /// The machine is about to sleep, and waits for the receivers.
    void systemSuspendChanged();
    /// The user pressed a mouse button or a key anywhere in the program.
    void appMousePressEvent(QObject* object, QEvent* event);

private:
    /// Returns when the GUI thread has told the receivers, or takes too long.
    void tellOfSleep();

    std::unique_ptr<platform::DeviceWatch> devices_;
    std::unique_ptr<platform::SleepWatch> sleep_;
};

}  // namespace Webcam
