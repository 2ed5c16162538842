#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QVariantList>

#include "desktop/meeting/current_meeting.h"
#include "desktop/meeting/meeting_events.h"

namespace Webcam {

class AudioZeruzezera;
class CameraPreviewer;
class CameraZeruzezera;

/// What the views of meetings show and do. It finds out what the user must be asked before a recording, and
/// reports the user's steps. QML knows it as "AiRecordingViewModel".
class AiRecordingViewModel : public QObject {
    Q_OBJECT
    /// A meeting is recording or paused.
    Q_PROPERTY(bool meetingOn READ meetingOn NOTIFY currentStateChanged)
    Q_PROPERTY(bool paused READ paused NOTIFY currentStateChanged)
    Q_PROPERTY(int uploadProcessorCount READ uploadProcessorCount CONSTANT)
    Q_PROPERTY(QString recordingTime READ recordingTime NOTIFY recordingTimeChanged)
    /// Of the current meeting, the oldest first: each with its "kind", "time" and "text".
    Q_PROPERTY(QVariantList marks READ marks NOTIFY marksChanged)
    /// The newest first: each with "folder", "started", "duration", "markCount" and "interrupted".
    Q_PROPERTY(QVariantList meetings READ meetings NOTIFY meetingsChanged)

    // No view reads this; its name is kept.
    Q_PROPERTY(
        Webcam::AiRecordingEnums::MeetingState currentState READ currentState NOTIFY currentStateChanged)

public:
    struct Devices {
        const CameraZeruzezera& cameras;
        const AudioZeruzezera& microphones;
        CameraPreviewer& previewer;
    };
    AiRecordingViewModel(CurrentMeeting& meeting, MeetingStore& store, const Devices& devices);

    [[nodiscard]] MeetingState currentState() const { return meeting_.state(); }
    [[nodiscard]] bool meetingOn() const { return meeting_.isOn(); }
    [[nodiscard]] bool paused() const { return currentState() == MeetingState::Paused; }
    /// Meetings stay on this PC.
    [[nodiscard]] static int uploadProcessorCount() { return 0; }
    [[nodiscard]] QString recordingTime() const { return clockText(meeting_.duration()); }
    [[nodiscard]] QVariantList marks() const;
    [[nodiscard]] QVariantList meetings() const;

    /// Starts a recording, or tells by a signal what stands in its way.
    Q_INVOKABLE void startRecording(bool alllow_muted = false, bool is_remind_meeting = false);
    /// Asks for the same start again, after the user has answered a question about it.
    Q_INVOKABLE void retryStart(bool allowMuted = false);
    Q_INVOKABLE void togglePause();
    /// With `wait_for_exit` it returns when all files are written.
    Q_INVOKABLE void stopRecording(bool wait_for_exit = false);
    /// Deletes what was recorded.
    Q_INVOKABLE void cancelRecording();

    Q_INVOKABLE void markAudio();
    Q_INVOKABLE void markPhoto();
    Q_INVOKABLE void markScreen();
    Q_INVOKABLE void markNote(const QString& text);
    /// Hands the mark's file to the program that the user has for its kind.
    Q_INVOKABLE void openMark(int index) const;

    Q_INVOKABLE void refreshMeetings() { store_.refresh(); }
    /// Hands the sound of this entry of `meetings` to the user's player; where it is gone, shows what is
    /// left.
    Q_INVOKABLE void playMeeting(int index) const;
    Q_INVOKABLE void setRemindersOn(bool on);

    Q_INVOKABLE void reportUserClickMenuStartRecordingEvent() const;
    Q_INVOKABLE void reportFreeNoteButtonEvent() const;
    Q_INVOKABLE void reportPreviewExpandEvent() const;
    Q_INVOKABLE void reportMuteMicrophoneEvent(bool muted);
    Q_INVOKABLE void reportExitAppWhileRecordingEvent() const;
    void reportLogout() const;

public slots:
    void onRemindStartMeetingSlot();
    void onRemindStopMeetingSlot();

signals:
    void currentStateChanged();
    void recordingTimeChanged();
    void marksChanged();
    void meetingsChanged();

    // What keeps a recording from starting. The reasons are translation keys.
    void aiRecordingNeedReadPrivacyAgreement();
    void micRightNotOpened(const QString& err_info);
    void showPrivacyModePopoup();
    void microphoneMutedBeforeRecording();
    void diskSpaceNotEnoughBeforeRecording();
    /// The recording didn't start, or has ended by itself.
    void recordingFailed(const QString& reason);

    /// A recording has started.
    void startMeetingThroughRemind(bool is_remind_meeting);
    /// One of the two sources may be missing while the recording goes on.
    void audioSourceStartFailed(bool microphone_failed, bool speaker_failed);
    void microphoneLost();
    /// What was told of missing sources holds no longer.
    void captureRestarted();
    void photoNeedsPreview();
    void markFailed(const QString& reason);

    /// The last moment for a note that the user is still typing.
    void aboutToStop();

    // How a recording has ended; what was recorded is kept.
    void recordingSaved(const QString& folder);
    void recordingReachedMaxDuration(const QString& meeting_id);
    void diskSpaceNotEnoughDuringRecording(const QString& meeting_id);

    // The objections of a meeting service. The views show them, but nothing emits them without such a
    // service.
    void aiRecordingNotLogin();
    void aiRecordingVersionSlow();
    void aiRecordingNotMember();
    void networkUnavailableOnRecordingStop();

    void remindStartMeeting();
    void remindStopMeeting();

private:
    [[nodiscard]] bool isMicrophoneWithdrawn() const;
    [[nodiscard]] bool isMicrophoneMuted() const;
    void onStarted();
    void onEnded(CurrentMeeting::Ending ending);
    void reportClick(MeetingEvents::Control control) const;
    [[nodiscard]] QString meetingId() const;

    CurrentMeeting& meeting_;
    MeetingStore& store_;
    const Devices devices_;
    bool fromReminder_ = false;
    QElapsedTimer muted_;  ///< Invalid while the microphone is open.
};

}  // namespace Webcam
