/*
 * Feeds scripted audio sessions to the model that detects calls, and compares the reminders it
 * emits. A step either replaces the monitor's sessions and calls the model's callback, or lets
 * time pass, marks a recording, changes the camera or turns the setting off. Each reminder adds a
 * character to a string, so that a whole sequence is compared at once.
 */
#include "desktop/common/app_settings.h"
#include "desktop/meeting/detection/monitor_meeting_list_model.h"
#include "platform/system/clock.h"
#include "support/running_program.h"

using namespace Webcam;

namespace {

class ScriptedMonitor : public IAudioSessionMonitor {
public:
    bool Start() override { return true; }
    void Stop() override {}
    void Pause() override {}
    void Resume() override {}
    void SetTargetProcesses(const std::vector<QString>&, const QString&) override {}
    Sessions GetSessions() const override { return sessions; }
    void SetSessionsChangedCallback(std::function<void(bool)> callback) override { changed = callback; }

    Sessions sessions;
    std::function<void(bool)> changed;
};

/// A word such as "1I 1o" lists sessions: the process, and I or O for input or output, in capitals if active.
IAudioSessionMonitor::Sessions sessionsOf(const QString& words) {
    IAudioSessionMonitor::Sessions sessions;
    // The key is the word in small letters, so "1I" and "1i" are one session that is active or
    // not. A third character, as in "1o2", makes a further session of process 1.
    for (const QString& word : words.split(' ', Qt::SkipEmptyParts))
        sessions[word.toLower()] = {.sessionId = word.toLower(),
                                    .deviceName = {},
                                    .processPath = {},
                                    .windowTitle = {},
                                    .direction = word[1].toLower() == 'o' ? "Render" : "Capture",
                                    .pid = word.left(1).toUInt(),
                                    .active = word[1].isUpper()};
    return sessions;
}

/// Each step is a list of sessions or one of the words below; the answer has "+" for each reminder to start
/// and "-" for each to stop.
QString remindersOf(const QStringList& steps) {
    const ScratchPc pc;
    AppSettings settings;
    settings.setEnableMeetingReminder(true);
    const platform::clock::Faster faster(500);
    // The model owns the monitor. This pointer is kept to script it and is valid as long as the
    // model lives.
    auto* const monitor = new ScriptedMonitor;
    // No value means no camera, otherwise it tells whether the camera is heard. The model's
    // function reads the variable at each call, so a step can change the answer.
    std::optional<bool> listened = true;
    MonitorMeetingListModel model(std::unique_ptr<ScriptedMonitor>(monitor), [&] { return listened; });
    QString reminders;
    QObject::connect(&model, &MonitorMeetingListModel::remindStartMeeeting, [&] { reminders += '+'; });
    QObject::connect(&model, &MonitorMeetingListModel::remindStopMeeeting, [&] { reminders += '-'; });

    for (const QString& step : steps) {
        if (step == "wait") {
            // Thirty milliseconds are enough for a reminder's delay because the clock was sped up
            // above.
            QTest::qWait(30);
            QCoreApplication::processEvents();
        } else if (step == "record") {
            model.setRemindMeeting(true);
        } else if (step == "off") {
            settings.setEnableMeetingReminder(false);
        } else if (step.contains("camera")) {
            listened = step == "no camera" ? std::nullopt : std::optional(step == "camera heard");
            model.onAudioUacInputChanged();
        } else {
            // The list must be in place before the callback, which itself carries no sessions.
            monitor->sessions = sessionsOf(step);
            monitor->changed(true);
            // Delivers what is queued for the model without running the event loop, so that no
            // timer fires between two steps that have no "wait".
            QCoreApplication::sendPostedEvents(&model);
        }
    }
    return reminders;
}

TEST(MeetingDetection, RemindsOnceOfEachCall) {
    // A call needs active input and output of one process: "1I 2O" gives nothing, two such
    // processes give "++". If only the output pauses, the call goes on and isn't announced twice.
    // If both fall silent or the list is empty, the next "1I 1O" is a new call, hence "+++". A "-"
    // needs a recording that was marked after the reminder.
    const std::pair<QStringList, QString> cases[] = {
        {{"1I 1O"}, ""},
        {{"1I 1O", "wait", "1I 1o", "1I 1O", "wait"}, "+"},
        {{"1I 1O 1o2 1o3 1i2 1i3", "wait"}, "+"},
        {{"1I 1O 2I 2O", "wait"}, "++"},
        {{"1I 2O", "wait"}, ""},
        {{"1I 1O", "1I 1o", "wait", "1I 1O", "wait"}, ""},
        {{"1I 1O", "wait", "1i 1o", "1I 1O", "wait", "", "1I 1O", "wait"}, "+++"},
        {{"camera unheard", "1I 1O", "wait"}, ""},
        {{"camera unheard", "1I 1O", "wait", "camera heard", "wait"}, "+"},
        {{"1I 1O", "no camera", "wait"}, ""},
        {{"off", "1I 1O", "wait"}, ""},
        {{"1I 1O", "wait", ""}, "+"},
        {{"1I 1O", "wait", "record", "1i 1O"}, "+"},
        {{"1I 1O", "wait", "record", "no camera", "1i 1o", ""}, "+-"},
        {{"1I 1O", "wait", "record", "1O", ""}, "+-"},
        {{"record", "1I 1O", "wait", ""}, "+"},
    };
    for (const auto& [steps, reminders] : cases)
        EXPECT_EQ(remindersOf(steps), reminders) << steps.join(", ").toStdString();
}

}  // namespace
