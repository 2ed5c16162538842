#pragma once

#include <QString>
#include <chrono>

#include "desktop/meeting/ai_recording_enums.h"

namespace Webcam {

class CameraKorva;
class CameraZeruzezera;

/// The usage events of meetings and of the user's account. All carry the user's id, where one is known.
namespace MeetingEvents {

/// Events tell times in seconds.
using Seconds = std::chrono::duration<double>;

/// Empty when nobody is signed in.
void provideUserId(const QString& userId);

void ReportUserLogin(const CameraZeruzezera& cameras, bool firstLogin);
void ReportDisableRecordingReminder(const QString& source);

/// Nothing without an active camera.
void ReportStartTranscription(const QString& meetingId, const CameraKorva* camera, bool microphoneMuted);
void ReportClickFloatingPause(const QString& meetingId, Seconds duration);
void ReportClickFloatingMark(const QString& meetingId, Seconds position);
void ReportClickFloatingEnd(const QString& meetingId, Seconds duration);
void ReportClickConfirmDelete(const QString& meetingId);
void ReportClickExitAppWhileRecording(const QString& meetingId, Seconds duration);
void ReportClickLogoutWhileRecording(const QString& meetingId, Seconds duration);
/// `muteDuration` is how long the microphone had been muted.
void ReportMuteMicrophone(const QString& meetingId, bool muted, MeetingState state, Seconds muteDuration);

enum class Control {
    MenuStartRecording,
    FreeNoteButton,
    NoteTag,
    RecordTag,
    ScreenshotTag,
    PreviewExpandButton
};
void ReportUserClick(Control control, const QString& meetingId, Seconds duration);

}  // namespace MeetingEvents
}  // namespace Webcam
