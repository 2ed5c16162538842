#pragma once

#include <QList>
#include <QPoint>
#include <QPointer>
#include <QString>
#include <stop_token>

class QWindow;

/// A screen mark: a picture of each monitor, without this program's windows.
namespace Webcam {

struct HiddenWindowState {
    QPointer<QWindow> window;
    QPoint position;
    /// True when the system leaves the window out of captures, false when it had to be hidden.
    bool displayAffinitySet = false;
};

/// Keeps the program's visible windows out of screen captures while it lives. Where the system can't leave
/// them out they are hidden, so let the event loop run for a moment before the picture is taken.
/// GUI thread only.
class ScreenCaptureWindowGuard {
public:
    ScreenCaptureWindowGuard();
    ~ScreenCaptureWindowGuard();
    ScreenCaptureWindowGuard(const ScreenCaptureWindowGuard&) = delete;
    ScreenCaptureWindowGuard& operator=(const ScreenCaptureWindowGuard&) = delete;

    /// Only the first call does something.
    void RestoreWindows();

private:
    /// False when a window can't be excluded; those before it are among the entries then.
    [[nodiscard]] bool exclude(const QList<QWindow*>& windows);

    QList<HiddenWindowState> entries_;
};

/// Saves each monitor as a JPEG file among the recording's marks, from left to right. A monitor that fails is
/// missing from `savedPaths`, and the log says why. Any thread. Some desktops ask the user first; the stop
/// gives up waiting for his answer.
void CaptureAllMonitorsToMarkFiles(const QString& recordingFolder, const QString& markId,
                                   QList<QString>& savedPaths, const std::stop_token& stop = {});

}  // namespace Webcam
