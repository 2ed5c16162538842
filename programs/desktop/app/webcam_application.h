#pragma once

#include <QApplication>
#include <QPointer>
#include <QQuickItem>
#include <memory>
#include <optional>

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
    /// Sees every event of the GUI thread. It holds some back, since settings aren't written to a full disk
    /// and stray clicks hit nothing, takes the wheel past what Qt would hold back, and makes a press of Enter
    /// or the space bar one click.
    bool eventFilter(QObject* object, QEvent* event) override;

signals:
    void deviceChanged();
    /// The machine is about to sleep, and waits for the receivers.
    void systemSuspendChanged();
    /// The user pressed a mouse button or a key anywhere in the program.
    void appMousePressEvent(QObject* object, QEvent* event);

private:
    /// The second click of a double click is meant for what got the first one. When that has gone, as a
    /// question has with its answer, the click would hit whatever lies there now.
    bool straysFromItsItem(QObject* object, QEvent* event);
    /// Returns when the GUI thread has told the receivers, or takes too long.
    void tellOfSleep();

    std::unique_ptr<platform::DeviceWatch> devices_;
    std::unique_ptr<platform::SleepWatch> sleep_;
    std::optional<QPointer<QQuickItem>> clicked_;  ///< By the last click, if it hit an item.
    bool strays_ = false;                          ///< The click that is going on.
};

}  // namespace Webcam
