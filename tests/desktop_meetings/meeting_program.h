#pragma once

#include "support/running_program.h"

/// The program with a microphone that is ready, whose user has read what comes before the first recording.
/// It notes the usage events.
class MeetingProgram : public RunningProgram {
public:
    explicit MeetingProgram(const Options& options = {}) : RunningProgram(options) {
        Webcam::Program& program = *operator->();
        program.settings.setShowPrivacyAgreementPrompt(false);
        program.settings.setEnableReportData(true);
        QObject::connect(
            &program.events, &Webcam::EventTracker::reported, &listener_,
            [this](const QString& name, const QVariantMap& properties) { events[name] = properties; });
        EXPECT_TRUE(eventually([&] { return program.microphones.audioDeviceValid(); }));
    }

    [[nodiscard]] Webcam::AllMeetingManager& meetings() { return operator->()->meetings; }
    [[nodiscard]] bool records() { return meetings().current.isOn(); }
    /// The folders in the place for meetings.
    [[nodiscard]] QStringList folders() {
        return QDir(operator->()->settings.aiRecordingPath()).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    }

    /// Starts a recording, and returns when it has some sound.
    void record() {
        click("meetingButton");
        waitForSound();
    }
    void waitForSound() {
        EXPECT_TRUE(eventually(
            [this] { return records() && meetings().current.duration() > std::chrono::milliseconds(400); }));
    }
    /// Waits until the list has this many meetings.
    [[nodiscard]] bool lists(int count) {
        return eventually([&] { return meetings().store.meetings().size() == count; });
    }

    /// The last of each name.
    QMap<QString, QVariantMap> events;

private:
    QObject listener_;
};
