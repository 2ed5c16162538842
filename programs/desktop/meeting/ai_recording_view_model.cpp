#include "desktop/meeting/ai_recording_view_model.h"

#include <QFileInfo>
#include <QUrl>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "platform/devices/microphone_access.h"
#include "platform/system/desktop_shell.h"

namespace Webcam {
namespace {

using MeetingEvents::Control;

Control tagOf(MeetingMark::Kind kind) {
    return kind == MeetingMark::Kind::Audio  ? Control::RecordTag
           : kind == MeetingMark::Kind::Note ? Control::NoteTag
                                             : Control::ScreenshotTag;
}

void openInItsProgram(const QString& path) {
    if (!platform::desktop::open(QUrl::fromLocalFile(path).toEncoded().toStdString()))
        LOG_W() << "failed to open " << path;
}

}  // namespace

AiRecordingViewModel::AiRecordingViewModel(CurrentMeeting& meeting, MeetingStore& store,
                                           const Devices& devices)
    : meeting_(meeting), store_(store), devices_(devices) {
    connect(&meeting, &CurrentMeeting::stateChanged, this, &AiRecordingViewModel::currentStateChanged);
    connect(&meeting, &CurrentMeeting::durationChanged, this, &AiRecordingViewModel::recordingTimeChanged);
    connect(&meeting, &CurrentMeeting::marksChanged, this, &AiRecordingViewModel::marksChanged);
    connect(&meeting, &CurrentMeeting::aboutToStop, this, &AiRecordingViewModel::aboutToStop);
    connect(&meeting, &CurrentMeeting::ended, this, &AiRecordingViewModel::onEnded);
    connect(&meeting.marks(), &MarkTaker::failed, this, &AiRecordingViewModel::markFailed);
    connect(&meeting.marks(), &MarkTaker::taken, this, [this](const MeetingMark& mark) {
        MeetingEvents::ReportClickFloatingMark(meetingId(), mark.position);
    });
    connect(&store, &MeetingStore::meetingsChanged, this, &AiRecordingViewModel::meetingsChanged);
}

// What the views show

QVariantList AiRecordingViewModel::marks() const {
    QVariantList rows;
    for (const MeetingMark& mark : meeting_.record().marks)
        rows +=
            QVariantMap{{"kind", nameOf(mark.kind)}, {"time", clockText(mark.position)}, {"text", mark.text}};
    return rows;
}

QVariantList AiRecordingViewModel::meetings() const {
    QVariantList rows;
    for (const MeetingRecord& meeting : store_.meetings())
        rows +=
            QVariantMap{{"folder", meeting.folder},
                        {"started", meeting.started.toLocalTime().toString("yyyy-MM-dd hh:mm")},
                        {"duration", clockText(std::chrono::round<std::chrono::seconds>(meeting.duration))},
                        {"markCount", int(meeting.marks.size())},
                        {"interrupted", meeting.status == MeetingRecord::Status::Interrupted}};
    return rows;
}

// Start and end

void AiRecordingViewModel::startRecording(bool alllow_muted, bool is_remind_meeting) {
    if (meetingOn()) return;
    fromReminder_ = is_remind_meeting;
    if (AppSettings::instance()->showPrivacyAgreementPrompt())
        return emit aiRecordingNeedReadPrivacyAgreement();
    if (const std::string refusal = platform::microphoneRefusal(); !refusal.empty())
        return emit micRightNotOpened(QString::fromStdString(refusal));
    if (isMicrophoneWithdrawn()) return emit showPrivacyModePopoup();
    if (isMicrophoneMuted() && !alllow_muted) return emit microphoneMutedBeforeRecording();

    switch (meeting_.start()) {
        case CurrentMeeting::Start::Started:
            return onStarted();
        case CurrentMeeting::Start::DiskFull:
            return emit diskSpaceNotEnoughBeforeRecording();
        case CurrentMeeting::Start::NoFolder:
            return emit recordingFailed("airecording.no_folder");
        case CurrentMeeting::Start::RecorderFailed:
            return emit recordingFailed("airecording.start_failed");
    }
}

void AiRecordingViewModel::retryStart(bool allowMuted) {
    startRecording(allowMuted, fromReminder_);
}

/// The microphone belongs to a camera that is in privacy mode.
bool AiRecordingViewModel::isMicrophoneWithdrawn() const {
    const CameraKorva* const camera = devices_.cameras.camera();
    return camera && camera->privacyModeChecked() && devices_.microphones.isSelectedMicrophoneFromCamera();
}

bool AiRecordingViewModel::isMicrophoneMuted() const {
    const bool turnedDown = devices_.microphones.supportAllowHostAdjustVolume() &&
                            AppSettings::instance()->enableHostAdjustMicrophoneVolume() &&
                            devices_.microphones.microphoneVolume() == 0;
    return turnedDown || devices_.previewer.muteRecording();
}

void AiRecordingViewModel::onStarted() {
    const bool muted = isMicrophoneMuted();
    muted ? muted_.start() : muted_.invalidate();
    MeetingEvents::ReportStartTranscription(meetingId(), devices_.cameras.camera(), muted);
    emit startMeetingThroughRemind(fromReminder_);
}

void AiRecordingViewModel::togglePause() {
    if (!meetingOn()) return;
    if (paused()) return meeting_.resume();
    meeting_.pause();
    MeetingEvents::ReportClickFloatingPause(meetingId(), meeting_.duration());
}

void AiRecordingViewModel::stopRecording(bool wait_for_exit) {
    meeting_.stop(wait_for_exit ? CurrentMeeting::Ending::WithProgram : CurrentMeeting::Ending::ByUser);
    if (wait_for_exit) meeting_.waitUntilSaved();
}

void AiRecordingViewModel::cancelRecording() {
    meeting_.cancel();
}

void AiRecordingViewModel::onEnded(CurrentMeeting::Ending ending) {
    const MeetingRecord& record = meeting_.record();
    if (ending != CurrentMeeting::Ending::Cancelled)
        MeetingEvents::ReportClickFloatingEnd(record.id(), record.duration);
    switch (ending) {
        case CurrentMeeting::Ending::ByUser:
            return emit recordingSaved(record.folder);
        case CurrentMeeting::Ending::WithProgram:
            return;
        case CurrentMeeting::Ending::Cancelled:
            return MeetingEvents::ReportClickConfirmDelete(record.id());
        case CurrentMeeting::Ending::TooLong:
            return emit recordingReachedMaxDuration(record.id());
        case CurrentMeeting::Ending::DiskFull:
            return emit diskSpaceNotEnoughDuringRecording(record.id());
        case CurrentMeeting::Ending::RecorderFailed:
            return emit recordingFailed("airecording.broken_off");
        case CurrentMeeting::Ending::FileGone:
            return emit recordingFailed("airecording.file_gone");
    }
}

// Marks

void AiRecordingViewModel::markAudio() {
    if (meetingOn()) meeting_.marks().takeAudio();
}

void AiRecordingViewModel::markPhoto() {
    if (!meetingOn()) return;
    const CameraKorva* const camera = devices_.cameras.camera();
    if (camera && camera->privacyModeChecked()) return emit markFailed("privacy_mode_title");
    const QVideoFrame frame = devices_.previewer.stream().latestFrame();
    if (!devices_.previewer.previewing() || !frame.isValid()) return emit photoNeedsPreview();
    meeting_.marks().takePhoto(frame);
}

void AiRecordingViewModel::markScreen() {
    if (meetingOn()) meeting_.marks().takeScreens();
}

void AiRecordingViewModel::markNote(const QString& text) {
    if (meetingOn() && !text.trimmed().isEmpty()) meeting_.marks().takeNote(text.trimmed());
}

void AiRecordingViewModel::openMark(int index) const {
    const MeetingRecord& record = meeting_.record();
    const MeetingMark mark = record.marks.value(index);
    if (mark.files.isEmpty()) return;
    openInItsProgram(record.folder + "/" + mark.files.first());
    reportClick(tagOf(mark.kind));
}

// The list

void AiRecordingViewModel::playMeeting(int index) const {
    const MeetingRecord& meeting = store_.meetings().at(index);
    const QString sound = meeting.folder + "/" + meeting.mp3;
    openInItsProgram(QFileInfo(sound).isFile() ? sound : meeting.folder);
    store_.refresh();  // The folder may be gone, or on a disk that is.
}

// Reminders

void AiRecordingViewModel::setRemindersOn(bool on) {
    AppSettings::instance()->setEnableMeetingReminder(on);
    if (!on) MeetingEvents::ReportDisableRecordingReminder("settings_page");
}

void AiRecordingViewModel::onRemindStartMeetingSlot() {
    if (!meetingOn()) emit remindStartMeeting();
}

void AiRecordingViewModel::onRemindStopMeetingSlot() {
    if (meetingOn()) emit remindStopMeeting();
}

// Usage events

void AiRecordingViewModel::reportUserClickMenuStartRecordingEvent() const {
    reportClick(Control::MenuStartRecording);
}

void AiRecordingViewModel::reportFreeNoteButtonEvent() const {
    reportClick(Control::FreeNoteButton);
}

void AiRecordingViewModel::reportPreviewExpandEvent() const {
    reportClick(Control::PreviewExpandButton);
}

void AiRecordingViewModel::reportMuteMicrophoneEvent(bool muted) {
    const std::chrono::milliseconds soFar(muted_.isValid() && !muted ? muted_.elapsed() : 0);
    muted ? muted_.start() : muted_.invalidate();
    MeetingEvents::ReportMuteMicrophone(meetingId(), muted, currentState(), soFar);
}

void AiRecordingViewModel::reportExitAppWhileRecordingEvent() const {
    if (meetingOn()) MeetingEvents::ReportClickExitAppWhileRecording(meetingId(), meeting_.duration());
}

void AiRecordingViewModel::reportLogout() const {
    if (meetingOn()) MeetingEvents::ReportClickLogoutWhileRecording(meetingId(), meeting_.duration());
}

void AiRecordingViewModel::reportClick(Control control) const {
    MeetingEvents::ReportUserClick(control, meetingId(),
                                   meetingOn() ? meeting_.duration() : std::chrono::milliseconds::zero());
}

/// Empty while no meeting is on.
QString AiRecordingViewModel::meetingId() const {
    return meetingOn() ? meeting_.record().id() : QString();
}

}  // namespace Webcam

#include "moc_ai_recording_view_model.cpp"
