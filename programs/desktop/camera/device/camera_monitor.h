#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QStringList>
#include <QThread>
#include <QTimer>
#include <atomic>
#include <chrono>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/series.h"
#include "platform/system/clock.h"

namespace Webcam {

/// A speed from -1 to 1 (faster while dragging) as a gimbal takes it.
uvc::UVCPanTiltSpeed panTiltSpeed(double speed);

/// Talks to one camera in a thread of its own: asks for its state every second, and sends what comes fast
/// while the user drags a control. Its operations return at once, and do nothing unless it runs.
///
/// Whoever changes something leaves it to the monitor, so that the window never waits: perform() and follow()
/// keep the order in which they were called.
class CameraMonitor : public QObject {
    Q_OBJECT

public:
    explicit CameraMonitor(const CameraLink& link);
    ~CameraMonitor() override;

    /// The camera is asked for its mode once an interval.
    void start(std::chrono::milliseconds interval);
    /// Waits for the one request that may be under way.
    void stop();
    bool running() const { return running_; }

    /// Takes one step after the other. A camera refuses for a moment after a change of its mode: a step is
    /// repeated meanwhile, for some seconds at most. Reports that it gives before the end count as stale.
    void perform(Series series);
    /// Sends the newest value of something that the user drags; one that still waits is dropped without a
    /// word. `ended` hears on the GUI thread whether the camera took the value.
    void follow(const QString& subject, std::function<bool()> request, std::function<void(bool done)> ended);

    /// For the program's end: returns when every series has ended, or after some seconds.
    void waitForSeries();

    /// Does the work on the monitor's thread, after what was asked for before. No report is fetched
    /// meanwhile.
    void post(std::function<void()> work);

    /// Turns until told otherwise; 0 stops an axis.
    void MovePanTilt(double pan, double tilt);
    /// The position in the camera's own unit.
    void SetPanTilt(int pan, int tilt);
    void SetZoom(int percent);
    void SetRoll(double roll);
    void ResetPanTiltZoom(int minZoom);
    /// Sends the mode until the camera shows it, then the zoom, which older firmware loses with the change.
    /// Its turn comes as that of a series does.
    void SetPresetPositionParams(VideoMode mode, const uvc::VideoModeAuxiliaryData& preset);

    /// Asks for the people in view, or for the boxes that the camera draws, five times a second.
    void SetCheckTrack(bool check);
    void SetCheckDrawRects(bool check);
    /// Fetches the usage events that the camera wrote.
    void FetchCameraEvents();

    /// Something that the camera reports was changed: what was read before is stale now.
    void outdateReports() { ++changes_; }
    /// Sends a mode, as a step of a series. A mode of SetPresetPositionParams is older, and no longer wanted.
    [[nodiscard]] bool changeMode(VideoMode mode, const uvc::VideoModeAuxiliaryData& data);
    /// Asks for the mode now, not only when its time has come.
    void askMode() {
        post([this] { pollMode(); });
    }
    bool isStale(unsigned stamp) const { return stamp != changes_; }

signals:
    void gotRect(const std::vector<uvc::UVCRect>& people);
    /// The last ones are none.
    void gotDrawRects(const std::vector<uvc::DrawBoxInfo>& boxes);
    void gotReport(const Webcam::ModeReport& report, unsigned stamp);
    void gotCameraEvents(const std::vector<std::string>& events);
    /// Before gotRect(), unless the camera failed to tell.
    void peopleCounted(std::size_t count);
    /// People are no longer asked for: nobody wants them, or nobody came for a minute.
    void checkTrackObjTimerStopped();
    /// No answer for 5 seconds, and again every 5 seconds.
    void rescanDevice();
    /// No answer for 10 seconds, and again every 10 seconds.
    void uvcConnectFailed();

private:
    bool send(const char* what, const std::function<bool()>& request);
    void sendSpeed(double pan, double tilt);
    void sendZoom(int percent);
    void pollPeople();
    void pollDrawnBoxes();
    void pollModeInTurn();
    void pollMode();
    void notAnswered();
    void applyPreset();
    void takeStep();

    const CameraLink& link_;
    QThread thread_;
    std::atomic<bool> running_ = false;
    std::atomic<unsigned> changes_ = 0;
    QObject listener_;  ///< On the GUI thread: what is told there ends with the monitor.

    // Only the monitor's thread touches what follows.
    QTimer peopleTimer_{this};
    QTimer boxesTimer_{this};
    QTimer modeTimer_{this};
    QTimer presetTimer_{this};
    QTimer stepTimer_{this};
    struct UnderWay : Series {
        std::size_t next = 0;
        QStringList refused;
    };
    std::deque<UnderWay> series_;
    std::optional<platform::clock::Duration> refusing_;  ///< Since the first try of the step.
    bool stopOwed_ = false;  ///< The gimbal didn't take a stop, and may still be turning.
    bool gaveWay_ = false;   ///< The last report that was due wasn't asked for.
    VideoMode mode_ = VideoMode::Normal;
    VideoMode presetMode_ = VideoMode::Normal;
    uvc::VideoModeAuxiliaryData preset_;
    QElapsedTimer withoutPeople_;
    QElapsedTimer unanswered_;
    QElapsedTimer sinceRescan_;
    QElapsedTimer sincePoll_;
};

}  // namespace Webcam
