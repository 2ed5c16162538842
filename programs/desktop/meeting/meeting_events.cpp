/*
 * Builds the usage events of meetings and sign-ins and hands them to the EventTracker. Events that
 * belong to a meeting pass through report, which adds the meeting's id; the sign-in and the
 * disabled reminder have none and go to the tracker directly. The user's id is not a parameter
 * anywhere but in provideUserId, which stores it with the tracker, and the events merely ask for
 * it by name.
 */
#include "desktop/meeting/meeting_events.h"

#include <array>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_properties.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"

namespace Webcam::MeetingEvents {
namespace {

// The same name serves to store the id and to ask for it, so both uses must stay alike.
constexpr char kUserId[] = "user_id";
const QStringList kCameraPair{"camera_serial_number", "camera_model"};

void report(const QString& event, const QString& meetingId, EventProperties properties = {},
            QStringList others = {}) {
    // Set last, so it replaces a meeting_id that a caller has put among the properties.
    properties["meeting_id"] = meetingId;
    EventTracker::instance()->Report(event, std::move(properties), others << kUserId);
}

QString trueOrFalse(bool value) {
    // Flags that pass through here are sent as words, while camera_opened in ReportUserLogin goes
    // out as a bool.
    return value ? "true" : "false";
}

QString audioModeOf(const CameraKorva& camera) {
    // Cameras with a sound wall have a direction mode, the others a capture mode. A direction mode
    // without a name counts as standard.
    if (camera.can(Capability::SoundWall))
        return audioModeName(camera.audioDirectionMode()).value_or("standard");
    // 0 gives near and 1 gives far; any other number, 2 or a negative one, lies outside the list
    // and gives live_broadcast.
    return QStringList{"near", "far"}.value(camera.audioCaptureMode(), "live_broadcast");
}

QString nameOf(MeetingState state) {
    return state == MeetingState::Recording ? "recording" : state == MeetingState::Paused ? "paused" : "none";
}

}  // namespace

void provideUserId(const QString& userId) {
    // With nobody signed in, an invalid QVariant replaces the former user's id, rather than an
    // empty text.
    EventTracker::instance()->Provide(kUserId, userId.isEmpty() ? QVariant() : QVariant(userId));
}

void ReportUserLogin(const CameraZeruzezera& cameras, bool firstLogin) {
    // Checked first, so that no system properties are gathered in vain.
    if (!EventTracker::isOn()) return;
    EventTracker& events = *EventTracker::instance();
    // Nothing is known of memberships, so every user has the normal one.
    EventProperties properties{{"camera_opened", cameras.IsCameraOpened()},
                               {"status", "main_window"},
                               {"is_first_login", trueOrFalse(firstLogin)},
                               {"subscription_type", "normal"},
                               {"current_plan", "normal"}};
    events.AddSystemContextProperties(properties);
    QStringList others{kUserId};
    // A camera property is asked for only if it has a value: with just a model known, the event
    // names user_id and camera_model. ReportUserClick names both in any case.
    std::ranges::copy_if(kCameraPair, std::back_inserter(others), [&events](const QString& name) {
        return !events.provided(name).toString().isEmpty();
    });
    events.Report("user_login", properties, others);
}

void ReportDisableRecordingReminder(const QString& source) {
    EventTracker::instance()->Report("disable_recording_reminder", {{"disable_source", source}}, {kUserId});
}

void ReportStartTranscription(const QString& meetingId, const CameraKorva* camera, bool microphoneMuted) {
    // The audio mode is read from the camera, so the event can't be built without one.
    if (!camera) return;
    const AppSettings& settings = *AppSettings::instance();
    report("start_transcription", meetingId,
           {{"auto_summary_enabled", trueOrFalse(settings.enableAutoSummary())},
            {"microphone_muted", trueOrFalse(microphoneMuted)},
            {"transcription_language", settings.transcriptionLanguage()},
            {"audio_mode_str", audioModeOf(*camera)}});
}

void ReportClickFloatingPause(const QString& meetingId, Seconds duration) {
    // Seconds is a duration of doubles, so fractions are kept: 90500 ms passed by a caller arrive
    // as 90.5.
    report("click_floating_pause", meetingId, {{"transcription_duration", duration.count()}});
}

void ReportClickFloatingMark(const QString& meetingId, Seconds position) {
    report("click_floating_mark", meetingId, {{"mark_position", position.count()}});
}

void ReportClickFloatingEnd(const QString& meetingId, Seconds duration) {
    report("click_floating_end", meetingId, {{"meeting_duration", duration.count()}});
}

void ReportClickConfirmDelete(const QString& meetingId) {
    report("click_confirm_delete", meetingId);
}

void ReportClickExitAppWhileRecording(const QString& meetingId, Seconds duration) {
    report("click_exit_app_while_recording", meetingId, {{"transcription_duration", duration.count()}});
}

void ReportClickLogoutWhileRecording(const QString& meetingId, Seconds duration) {
    report("click_logout_while_recording", meetingId, {{"transcription_duration", duration.count()}});
}

void ReportMuteMicrophone(const QString& meetingId, bool muted, MeetingState state, Seconds muteDuration) {
    report("mute_microphone", meetingId,
           {{"mute_status", muted ? "mute" : "unmute"},
            {"transcription_status", nameOf(state)},
            {"mute_duration", muteDuration.count()}});
}

void ReportUserClick(Control control, const QString& meetingId, Seconds duration) {
    // The order must be that of Control, whose value is the index: ScreenshotTag is 4 and gives
    // user_click_screenshot_tag. A new control needs its name at the same place, since the index
    // isn't checked.
    constexpr std::array kEvents{
        "user_click_menu_start_recording", "user_click_free_note_button", "user_click_note_tag",
        "user_click_record_tag",           "user_click_screenshot_tag",   "user_click_preview_expand_button"};
    // Here the duration is cut to whole seconds, so 90.5 is sent as 90.
    report(kEvents[std::size_t(control)], meetingId, {{"transcription_duration", int(duration.count())}},
           kCameraPair);
}

}  // namespace Webcam::MeetingEvents
