#pragma once

#include <QMap>
#include <QObject>
#include <QSet>
#include <functional>
#include <memory>
#include <optional>

#include "desktop/meeting/detection/iaudio_session_monitor.h"

namespace Webcam {

/// Notices when a known meeting application is in a call through the camera's microphone, and when that call
/// ends. A process is in a call while it both captures and plays sound. All is for the GUI thread, and
/// nothing happens unless the user has switched reminders on.
class MonitorMeetingListModel : public QObject {
    Q_OBJECT

public:
    /// Whether a program listens to the active camera's microphone; nothing without a camera.
    using UacStreaming = std::function<std::optional<bool>()>;

    MonitorMeetingListModel(std::unique_ptr<IAudioSessionMonitor> monitor, UacStreaming uacStreaming);

    /// Whether the recording was started from a reminder: only then is the user reminded to stop it.
    void setRemindMeeting(bool is_remind_meeting) { isRemindMeeting = is_remind_meeting; }
    void onAudioUacInputChanged();
    void onUseAutoSessionChanged();

public slots:
    void onRefreshSessions();

signals:
    /// A call has lasted five seconds; once for each call.
    void remindStartMeeeting();
    void remindStopMeeeting();

private:
    /// The sessions of one process; a side that it doesn't have has no sessionId.
    struct MeetingSessionPair {
        AudioSessionInfo input;
        AudioSessionInfo output;

        [[nodiscard]] bool isComplete() const;
        [[nodiscard]] bool isActive() const { return input.active || output.active; }
        [[nodiscard]] bool isInCall() const { return input.active && output.active; }
    };
    /// By the process's id.
    using SessionPairs = QMap<QString, MeetingSessionPair>;

    [[nodiscard]] static SessionPairs pairsOf(const IAudioSessionMonitor::Sessions& sessions);
    void CreateSessionMonitor();
    void StopSessionMonitor();
    void forgetEndedCalls(const SessionPairs& newPairs);
    void remindIfCallLost(const SessionPairs& newPairs);
    void confirmCall(const QString& process);

    const UacStreaming uacStreaming_;
    SessionPairs sessionPairs;
    bool isRemindMeeting = false;
    bool lossTold_ = false;  ///< A call's two sessions may end one after the other.
    /// The capture sessions that have had their reminder, or wait for it.
    QSet<QString> knownMeetingSessions;
    const std::unique_ptr<IAudioSessionMonitor> monitor;  ///< Last, so that its thread ends first.
};

}  // namespace Webcam
