/*
 * Turns the audio sessions of meeting programs into two signals, one for a call that has begun and
 * one for a call that was lost. The monitor's callback only queues a refresh, which groups the
 * sessions by process, compares them with the previous grouping in sessionPairs, and then replaces
 * it. After that a new call starts a timer, and confirmCall looks at the state once more when it
 * fires.
 */
#include "desktop/meeting/detection/monitor_meeting_list_model.h"

#include <QTimer>
#include <array>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

const std::vector<QString> MeetingAppProcessNames{"firefox.exe",         "Feishu.exe",   "Zoom.exe",
                                                  "WeMeetApp.exe",       "ms-teams.exe", "Slack.exe",
                                                  "CiscoCollabHost.exe", "tblive.exe",   "Lark.exe"};

/// A shorter use of microphone and loudspeaker is no meeting.
constexpr auto kConfirmation = 5s;

/// A snapshot in the log has these lines too, though the monitor measures none of their values.
constexpr std::array kUnmeasuredLines{"Input Active: false",
                                      "Output Active: false",
                                      "Current Input Device: ",
                                      "Current Output Device: ",
                                      "CPU Usage: 0%",
                                      "TCP Count: 0",
                                      "UDP Count: 0"};

bool isEnabled() {
    return AppSettings::instance()->enableMeetingReminder();
}

/// For the developers, in their language.
void logSnapshot(const IAudioSessionMonitor::Sessions& sessions) {
    const std::string line(35, '-');
    LOG_I() << "========== 当前快照信息 ==========";
    LOG_I() << "sessions size: " << sessions.size();
    LOG_I() << line;
    int index = 0;
    for (const auto& [id, session] : sessions.asKeyValueRange()) {
        LOG_I() << "[" << index++ << "] Session ID: " << id;
        LOG_I() << "    - PID: " << session.pid;
        LOG_I() << "    - Device Name: " << session.deviceName;
        LOG_I() << "    - Process Path: " << session.processPath;
        LOG_I() << "    - Window Title: " << session.windowTitle;
        LOG_I() << "    - Direction: " << session.direction;
        LOG_I() << "    - Active: " << (session.active ? "true" : "false");
        for (const char* unmeasured : kUnmeasuredLines)
            LOG_I() << "    - " << unmeasured;
        LOG_I() << line;
    }
    LOG_I() << "========== 快照信息结束 ==========";
}

}  // namespace

bool MonitorMeetingListModel::MeetingSessionPair::isComplete() const {
    return !input.sessionId.isEmpty() && !output.sessionId.isEmpty();
}

MonitorMeetingListModel::MonitorMeetingListModel(std::unique_ptr<IAudioSessionMonitor> sessionMonitor,
                                                 UacStreaming uacStreaming)
    : uacStreaming_(std::move(uacStreaming)), monitor(std::move(sessionMonitor)) {
    // The monitor is started whatever the setting says, and paused right afterwards if reminders
    // are off.
    CreateSessionMonitor();
    onUseAutoSessionChanged();
}

void MonitorMeetingListModel::CreateSessionMonitor() {
    monitor->SetTargetProcesses(MeetingAppProcessNames, {});
    // The refresh reads the session list itself when it runs on this object's thread, so it sees
    // the newest state even when several refreshes were queued.
    monitor->SetSessionsChangedCallback([this](bool anyActive) {
        LOG_I() << "update session call back";
        LOG_I() << "has_active_session: " << anyActive;
        QMetaObject::invokeMethod(this, &MonitorMeetingListModel::onRefreshSessions, Qt::QueuedConnection);
    });
    monitor->Start();
}

// Reads the setting afresh, so call it after the setting has changed.
void MonitorMeetingListModel::onUseAutoSessionChanged() {
    if (!isEnabled()) return StopSessionMonitor();
    LOG_I() << "monitor resume";
    monitor->Resume();
}

void MonitorMeetingListModel::StopSessionMonitor() {
    LOG_I() << "monitor pause";
    monitor->Pause();
}

void MonitorMeetingListModel::onRefreshSessions() {
    // A refresh queued before reminders were switched off can still arrive.
    if (!isEnabled()) return;
    const IAudioSessionMonitor::Sessions sessions = monitor->GetSessions();
    if (AppSettings::instance()->enableDevelop()) logSnapshot(sessions);
    const SessionPairs newPairs = pairsOf(sessions);
    // Both steps compare with the former sessionPairs, so they must come before it is replaced.
    forgetEndedCalls(newPairs);
    remindIfCallLost(newPairs);
    sessionPairs = newPairs;
    onAudioUacInputChanged();
}

/// Of several sessions in one direction, an active one counts.
MonitorMeetingListModel::SessionPairs MonitorMeetingListModel::pairsOf(
    const IAudioSessionMonitor::Sessions& sessions) {
    SessionPairs pairs;
    for (const AudioSessionInfo& session : sessions) {
        MeetingSessionPair& pair = pairs[QString::number(session.pid)];
        AudioSessionInfo& side = session.direction == AudioSessionInfo::kRender ? pair.output : pair.input;
        // The first session fills the empty side, and a later one replaces it only when active.
        // With a resting A and then an active B, B counts; with B first, A is passed over.
        if (side.sessionId.isEmpty() || session.active) side = session;
    }
    return pairs;
}

/// A call stays known until its process is gone or both its sessions rest.
void MonitorMeetingListModel::forgetEndedCalls(const SessionPairs& newPairs) {
    QSet<QString> lasting;
    // The id comes from the previous pairs, since the new ones may lack the capture session. A
    // call whose microphone rests while sound still plays keeps its id, and so brings no second
    // reminder when the microphone wakes.
    for (const auto& [process, pair] : newPairs.asKeyValueRange())
        if (!pair.isComplete() || pair.isActive()) lasting += sessionPairs.value(process).input.sessionId;
    knownMeetingSessions.intersect(lasting);
}

void MonitorMeetingListModel::remindIfCallLost(const SessionPairs& newPairs) {
    const bool sessionActive = std::ranges::any_of(
        newPairs, [](const MeetingSessionPair& pair) { return pair.isComplete() && pair.isActive(); });
    const bool wasActive = std::ranges::any_of(std::as_const(sessionPairs), &MeetingSessionPair::isActive);
    LOG_I() << "session active: " << sessionActive << " " << wasActive << " " << isRemindMeeting;
    if (sessionActive) lossTold_ = false;
    // The exchange stands last, so the flag is set only when the signal goes out. If the playback
    // session vanishes first, the pair is incomplete and the loss is told; when the capture
    // session follows, wasActive is true once more, but lossTold_ keeps it silent.
    if (sessionActive || !wasActive || !isRemindMeeting || std::exchange(lossTold_, true)) return;
    LOG_I() << "sessionPairLost";
    emit remindStopMeeeting();
}

void MonitorMeetingListModel::onAudioUacInputChanged() {
    if (!isEnabled()) return;
    const std::optional<bool> uac = uacStreaming_();
    if (!uac) return;
    for (const auto& [process, pair] : std::as_const(sessionPairs).asKeyValueRange()) {
        const QString& id = pair.input.sessionId;
        const bool isNew = !knownMeetingSessions.contains(id);
        LOG_I() << "session id: " << id << " input active: " << pair.input.active
                << " output active: " << pair.output.active << " is new session: " << isNew
                << " uac input active: " << *uac;
        if (!pair.isInCall() || !isNew || !*uac) continue;
        LOG_I() << "New meeting session detected, wait time 5s to " << process;
        // Noted before the wait, so that a refresh within the five seconds starts no second timer.
        knownMeetingSessions += id;
        // The process key is copied because the pairs may be replaced during the wait. With this
        // object as context, the timer does nothing once the object is gone.
        QTimer::singleShot(
            std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(kConfirmation)),
            Qt::PreciseTimer, this, [this, process = process] { confirmCall(process); });
    }
}

void MonitorMeetingListModel::confirmCall(const QString& process) {
    // Only the state at the end of the wait is looked at. A camera that has gone counts as not
    // listening.
    if (!uacStreaming_().value_or(false) || !sessionPairs.value(process).isInCall()) return;
    LOG_I() << "remind start meeting";
    emit remindStartMeeeting();
    // Directly connected slots have already run here, so setRemindMeeting(true) lasts only if it
    // is called after them.
    isRemindMeeting = false;
}

}  // namespace Webcam

#include "moc_monitor_meeting_list_model.cpp"
