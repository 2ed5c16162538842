#pragma once

#include <QObject>
#include <QTimer>
#include <functional>

namespace Webcam {

/// Watches the frame rate that the service reports of its effects, and tells when it stays too low for about
/// 24 seconds.
class AlgFpsMonitor : public QObject {
    Q_OBJECT

public:
    /// Readings count only while `enableCheck` holds.
    explicit AlgFpsMonitor(std::function<bool()> enableCheck);

    void setFps(int fps);
    /// Judges the last reading; from the first one on, a timer calls it every three seconds.
    void onTimeout();

signals:
    void lowFpsDetected();

private:
    const std::function<bool()> enable_check_;
    QTimer timer_;
    int fps_ = 0;
    int low_count_ = 0;   ///< Low readings in a row.
    bool fresh_ = false;  ///< A reading has come since the last time-out.
};

}  // namespace Webcam
