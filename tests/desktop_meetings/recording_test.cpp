/*
 * Runs the whole program with a simulated camera and computer, and records meetings through its
 * windows. The tests click and type as a user does, write facts such as free disk space or
 * monitors to a file, and check what is shown, which events are reported and what the meeting's
 * folder holds. Recording goes on beside the test, so a test waits for sound before it continues
 * and for the saved meeting before it reads the list. The last two tests cover the guide that
 * points at the meeting button.
 */
#include <QMenu>

#include "desktop/shell/system_tray_icon.h"
#include "desktop_meetings/meeting_program.h"
#include "support/caller.h"
#include "support/full_disk.h"
#include "support/sound_server.h"

using namespace Webcam;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;

namespace {

void hasFreeMebibytes(const MeetingProgram& app, int number) {
    // The shift turns mebibytes into bytes: 500 becomes 524288000. The number must stay below 2048
    // to fit an int.
    app.pc().write("pc/facts.json", "{\"freeDiskBytes\": " + std::to_string(number << 20) + "}");
}

QAction& trayEntry(MeetingProgram& app, const QString& text) {
    const auto entries = app.window().findChild<SystemTrayIcon*>()->contextMenu()->actions();
    // The entry must exist, since the result of the search is dereferenced at once. The action
    // belongs to the menu, so the reference outlives the local list.
    return **std::ranges::find(entries, text, &QAction::text);
}

TEST(Meeting, IsRecordedWithItsMarksAndListedAfterARestart) {
    MeetingProgram app;
    app.record();
    EXPECT_FALSE(app.item("formatMenu").isEnabled()) << "another format would interrupt the microphone";
    // The photo mark below needs a running preview.
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    app.click("meetingPreviewButton");
    app.click("markAudio");
    app.click("markPhoto");
    app.click("markNote");
    // The text looks like markup on purpose: the list must show it exactly as typed, or the click
    // on it below finds nothing.
    app.type("<b>budget");
    app.press(Qt::Key_Return);
    app.click("markList/<b>budget");
    // The note is the third mark, after the sound and the photo, and its file begins with 003.
    EXPECT_TRUE(app.desktopRequests().contains("markscache/003_00-0"));
    // With no monitors the capture fails, and the attempt leaves no mark: the stored list below
    // has one "screen", from the second click.
    app.pc().write("pc/facts.json", R"({"screens": {"monitors": []}})");
    app.click("markScreen");
    ASSERT_TRUE(
        app.shows("The screen couldn't be captured. Perhaps your desktop doesn't allow it. See \"Help\"."));
    // The areas are given by their corners: two monitors of 32 by 24 side by side fill the desktop
    // of 64 by 24. The one mark therefore gets two files, which is checked after the restart.
    app.pc().write("pc/facts.json", R"({"screens": {"desktop": [0, 0, 64, 24],
        "monitors": [{"area": [0, 0, 32, 24]}, {"area": [32, 0, 64, 24]}]}})");
    app.click("markScreen");
    ASSERT_TRUE(app.shows("markList/Screenshot"));
    app.click("meetingMicrophone");

    app.click("pauseMeeting");
    ASSERT_TRUE(app.shows("Paused"));
    app.click("hideRecorder");
    // While a meeting runs, this button brings the hidden recorder back instead of starting a
    // second meeting. The next click resumes the recording.
    app.click("meetingButton");
    app.click("pauseMeeting");
    app.click("markNote");
    // Return isn't pressed, yet stopping must keep the note. It is the last "note" in the stored
    // marks.
    app.type("not confirmed");
    app.click("stopMeeting");
    EXPECT_TRUE(app.hides("stopMeeting"));
    app.click("Open folder");
    EXPECT_THAT(app.events.keys(),
                IsSupersetOf({"start_transcription", "click_floating_mark", "click_floating_pause",
                              "click_floating_end", "user_click_free_note_button", "user_click_note_tag",
                              "user_click_preview_expand_button"}));
    EXPECT_EQ(app.events["mute_microphone"]["mute_status"], "mute");
    // Nobody is signed in, so the event must carry no user at all, not even an empty one.
    EXPECT_FALSE(app.events["click_floating_end"].contains("user_id"));

    app.restart();
    ASSERT_TRUE(app.lists(1));
    const MeetingRecord meeting = app.meetings().store.meetings().first();
    EXPECT_EQ(meeting.status, MeetingRecord::Status::Finished);
    EXPECT_EQ(meeting.id(), app.events["click_floating_end"]["meeting_id"]);
    EXPECT_GT(meeting.duration, 400ms);
    EXPECT_EQ(meeting.mp3, "audio_paly_0.mp3");
    EXPECT_THAT(meeting.slices, ElementsAre("audio_media_0.opus"));
    QStringList kinds;
    for (const MeetingMark& mark : meeting.marks) {
        kinds += nameOf(mark.kind);
        // A mark without files would give the folder's own path here, so the size alone isn't the
        // whole check; the kinds and the number of screenshots follow.
        EXPECT_GT(QFileInfo(meeting.folder + "/" + mark.files.value(0)).size(), 0);
    }
    EXPECT_THAT(kinds, ElementsAre("audio", "photo", "note", "screen", "note"));
    EXPECT_EQ(meeting.marks.value(3).files.size(), 2);

    app.click("meetingButton/modeMenu");
    app.click("My meetings");
    app.click("meetingRow/5 marks");
    EXPECT_TRUE(app.desktopRequests().endsWith("open file://" + meeting.folder + "/audio_paly_0.mp3\n"));
    app.click("meetingRow/Open folder");
    EXPECT_TRUE(app.desktopRequests().endsWith("open file://" + meeting.folder + "\n"));
    app.meetings().store.flush();  // That click has begun a look at the list, which would take the row away.
    // The folder vanishes behind the list's back, so the row is still there to be clicked. The
    // click has to notice the loss and empty the list.
    ASSERT_TRUE(QDir(meeting.folder).removeRecursively());
    app.click("meetingRow/5 marks");
    ASSERT_TRUE(app.shows("No meetings yet")) << "what is gone can't be played";
    app.press(Qt::Key_Tab);
    app.press(Qt::Key_Escape);
    EXPECT_TRUE(app.hides("No meetings yet"));
}

TEST(Meeting, LeavesWhatTheUserDoesInOtherWindowsAsItIsAtAMarkOfTheScreen) {
    MeetingProgram app;
    app.pc().write("pc/facts.json", R"({"screens": {"desktop": [0, 0, 32, 24],
        "monitors": [{"area": [0, 0, 32, 24]}]}})");
    app.record();
    app->areas.trackingArea().setEnterSettingPage(true);
    ASSERT_TRUE(app.shows("TrackingAngleSetting"));
    app->teleprompter.store.createScript({}, "one line");
    app->teleprompter.player.startPaused(1);
    app.click("maximizePlayer");
    // This pointer becomes null when the window is destroyed, which lets the test tell a hidden
    // player from a closed one.
    const QPointer<QWindow> player = app.item("TeleprompterScrollingText").window();
    const QRect place = player->geometry();
    ASSERT_EQ(place.size(), player->screen()->availableSize());

    app.click("markScreen");
    // The program's own windows leave the screen while it is captured. Afterwards the player must
    // be the same window at the same place, and the settings page must still be open.
    ASSERT_TRUE(app.hides("TeleprompterScrollingText"));
    ASSERT_TRUE(app.shows("markList/Screenshot"));
    ASSERT_TRUE(player);
    EXPECT_TRUE(player->isVisible());
    EXPECT_EQ(player->geometry(), place);
    EXPECT_TRUE(app->areas.trackingArea().enterSettingPage());

    app.click("markScreen");
    ASSERT_TRUE(app.hides("TeleprompterScrollingText"));
    app->teleprompter.player.closePlayer();
    // The recorder's return shows that the capture is over. Looking at the player earlier would
    // prove nothing, as it might still come back.
    ASSERT_TRUE(app.shows("markScreen"));
    EXPECT_FALSE(player) << "what is closed meanwhile doesn't come back";
}

TEST(Meeting, AsksWhatMustBeKnownBeforeItStarts) {
    MeetingProgram app;
    app->settings.setShowPrivacyAgreementPrompt(true);
    app->previewer.setMuteRecording(true);
    Camsim::tell({"set", app.serial(), "privacy=1"});
    ASSERT_TRUE(eventually([&] { return app.camera().privacyModeChecked(); }));

    app.window().hide();
    trayEntry(app, "Record meeting").trigger();
    // Three questions come one after another: the agreement, the camera's privacy mode and the
    // muted microphone. The folder is created after the last answer, so that leaving at a question
    // would leave nothing behind.
    app.click("QuestionPop/Record meeting");
    app.click("ExitprivacyPop/Leave");
    ASSERT_TRUE(app.shows("Your microphone is muted"));
    EXPECT_THAT(app.folders(), IsEmpty());
    app.click("Unmute and record");
    app.waitForSound();
    EXPECT_FALSE(app->previewer.muteRecording());
    EXPECT_FALSE(app->settings.showPrivacyAgreementPrompt());
    EXPECT_TRUE(app.events.contains("user_click_menu_start_recording"));

    Camsim::tell({"set", app.serial(), "privacy=1"});
    ASSERT_TRUE(eventually([&] { return app.camera().privacyModeChecked(); }));
    app.click("markPhoto");
    EXPECT_TRUE(app.shows("RecorderNotice/The camera is in privacy mode")) << "a photo would be black";
    Camsim::tell({"set", app.serial(), "privacy=0"});

    // The hidden recorder can be fetched back from the tray while the camera is there. When the
    // camera is unplugged, that entry disappears and the recorder must show itself.
    app.click("hideRecorder");
    ASSERT_TRUE(app.hides("stopMeeting"));
    trayEntry(app, "Show meeting recording").trigger();
    EXPECT_TRUE(app.shows("stopMeeting"));
    app.click("hideRecorder");
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.shows("stopMeeting")) << "there is no other way left to stop it";
    EXPECT_FALSE(trayEntry(app, "Show meeting recording").isVisible());
    const QString warning =
        "Neither the microphone nor the loudspeaker could be opened, so no sound is recorded.";
    EXPECT_TRUE(app.shows(warning)) << "the camera's microphone has gone with it";
    Camsim::tell({"plug", app.serial()});
    // The recording has gone on all the time and takes up the microphone again without a new
    // start.
    EXPECT_TRUE(app.hides(warning));
}

TEST(Meeting, LeavesNothingWhenDiscardedOrRefused) {
    MeetingProgram app;
    app.record();
    app.click("markAudio");
    app.click("discardMeeting");
    // The first answer keeps the meeting, which shows that the button alone deletes nothing.
    app.click("Keep recording");
    EXPECT_TRUE(app.records());
    app.click("discardMeeting");
    app.click("MessageBoxBody/Discard");
    EXPECT_TRUE(app.hides("stopMeeting"));
    EXPECT_TRUE(app.events.contains("click_confirm_delete"));

    // This is just below the limit for a start; 500 is enough, as the endings in the next test
    // show.
    hasFreeMebibytes(app, 499);
    app.click("meetingButton");
    EXPECT_TRUE(app.shows("The disk is almost full"));
    app.click("Got it");
    hasFreeMebibytes(app, 500);
    // The folder of the discarded meeting may go a little later, and the refused start must not
    // have added one.
    EXPECT_TRUE(eventually([&] { return app.folders().isEmpty(); }));

    app.pc().write("a file", "");
    // No folder can be created below a file, so the start fails at its first step on the disk.
    app->settings.setAiRecordingPath(QString::fromStdString(app.pc().folder() / "a file"));
    app.click("meetingButton");
    EXPECT_TRUE(app.shows("The recording has failed"));
    app.click("Got it");

    // The place for meetings is still the file, yet the refused microphone is what the user is
    // told about.
    app.pc().write("pc/facts.json",
                   R"({"microphoneRefusal": "record_failed_tip_because_audio_device_right_win11"})");
    app.click("meetingButton");
    EXPECT_TRUE(app.shows("RecordingErrPop"));
    EXPECT_FALSE(app.records());
}

TEST(Meeting, EndsByItselfAtItsLimitsAndKeepsWhatWasRecorded) {
    MeetingProgram app;
    AllMeetingManager& meetings = app.meetings();
    // Declared outside the rows because the last cause fills the disk and the loop frees it again.
    std::optional<FullDisk> disk;
    const std::pair<const char*, std::function<void()>> endings[] = {
        {"Five hours are recorded", [&] { meetings.current.setLongest(1s); }},
        {"The disk is almost full",
         [&] {
             hasFreeMebibytes(app, 199);
             // The signal is emitted by hand so that the test needn't wait for a slice. A running
             // meeting ends at 199 MiB, whereas a new one is already refused at 499.
             emit meetings.recorder.oggSliceReady({}, {}, {}, 0, true);
         }},
        {"The recording has failed", [&] { emit meetings.recorder.captureError({}); }},
        {"The recording has failed",
         [&] {
             // Some sound has to be on the disk before it fills up, or there would be no meeting
             // to keep. A failed assertion here leaves this function, not the test.
             ASSERT_TRUE(eventually([&] { return meetings.current.duration() > 1500ms; }));
             disk.emplace();
         }},
    };
    int count = 0;
    for (const auto& [message, cause] : endings) {
        // Undoes the causes of the earlier rows: a limit of one second or 199 free MiB would end
        // the next recording too.
        meetings.current.setLongest(5h);
        hasFreeMebibytes(app, 500);
        app.record();
        cause();
        EXPECT_TRUE(app.shows(message)) << message;
        EXPECT_FALSE(app.records());
        app.click("Got it");
        ASSERT_TRUE(app.lists(++count)) << message;
        // The disk must stay full until the meeting is listed, and must be free again before the
        // next row records.
        disk.reset();
        EXPECT_GT(meetings.store.meetings().first().duration, 400ms);
    }
    // The newest meeting comes first, so this is the one that the full disk ended.
    EXPECT_EQ(meetings.store.meetings().first().status, MeetingRecord::Status::Interrupted);
}

TEST(Meeting, IsNotCalledSavedWhenItsFolderWasDeleted) {
    MeetingProgram app;
    // One ending comes from the user and one from the recorder, as both must notice that the
    // folder is gone.
    const std::function<void()> endings[] = {
        [&] { app.click("stopMeeting"); },
        [&] { emit app.meetings().recorder.oggSliceReady({}, {}, {}, 0, true); }};
    for (const auto& end : endings) {
        app.record();
        ASSERT_TRUE(QDir(app.meetings().current.record().folder).removeRecursively());
        end();
        EXPECT_TRUE(app.shows("The recording has failed"));
        app.click("Got it");
        // Saving may still be under way. Without this wait, a folder that it creates again would
        // be missed.
        app.meetings().current.waitUntilSaved();
        EXPECT_THAT(app.folders(), IsEmpty());
    }
}

TEST(Meeting, StartsFromTheToolbarAndIsSavedWhenTheUserLeaves) {
    MeetingProgram app;
    app.click("TopBarWin/Toolbar");
    app.click("toolbarMeeting");
    app.waitForSound();
    app.click("markPhoto");
    EXPECT_TRUE(app.shows("Turn on the preview in the main window to take a photo."));
    app.click("pauseMeeting");
    // The meeting is paused, and quitting must still ask.
    EXPECT_EQ(app->shell.helper.appExitRecordingConfirmType(), 2);

    trayEntry(app, "Quit the program").trigger();
    ASSERT_TRUE(app.shows("Quit the program and end the meeting's recording?"));
    // The click has to happen inside the event loop, because quitting before exec has no effect
    // and the call below would then never return.
    QTimer::singleShot(0, [&] { app.click("ExitRecordingApplicationPop/Quit the program"); });
    EXPECT_EQ(QCoreApplication::exec(), 0);
    // Reads the record from the disk, which proves that saving was complete when the event loop
    // ended.
    const auto saved = readMeetingRecord(app.meetings().current.record().folder);
    ASSERT_TRUE(saved);
    EXPECT_EQ(saved->status, MeetingRecord::Status::Finished);
    EXPECT_THAT(saved->slices, ElementsAre("audio_media_0.opus"));
    EXPECT_TRUE(app.events.contains("click_exit_app_while_recording"));
}

TEST(Meeting, LeavesTheTeleprompterInSight) {
    MeetingProgram app;
    app.click("teleprompterButton");
    app.click("addScript");
    app.click("scriptText");
    app.type("Good morning");
    app.click("startTeleprompter");
    const QRect script = app.item("playScript").window()->geometry();
    app.record();
    // Both windows are compared in the coordinates of the screen, and they mustn't share a single
    // pixel.
    EXPECT_FALSE(app.item("stopMeeting").window()->geometry().intersects(script));
}

TEST(Meeting, IsSavedWhenTheProgramEndsWithoutAsking) {
    MeetingProgram app;
    app.record();
    app.click("markNote");
    // The note is still being typed when the program ends, and its text must be stored
    // nevertheless.
    app.type("half a thought");
    QTimer::singleShot(0, [&] { app->shell.helper.restartApp(); });
    EXPECT_EQ(app->run(), 711);
    const MeetingRecord saved = readMeetingRecord(app.meetings().current.record().folder).value();
    EXPECT_EQ(saved.status, MeetingRecord::Status::Finished);
    EXPECT_EQ(saved.marks.value(0).text, "half a thought");
}

TEST(Meeting, TellsOfAMissingLoudspeakerUntilOneIsHeard) {
    // Declared before the program so that it is destroyed after it. It is filled during the
    // preparation, because the server needs the folder of the scratch computer.
    std::optional<SoundServer> server;
    MeetingProgram app({.prepare = [&](const ScratchPc& pc, AppSettings&) {
        server.emplace(pc);
        // Removes the sound server's virtual loudspeaker before the program looks for one.
        SoundServer::control("unload-module module-null-sink");
    }});
    const char* const notice = "The loudspeaker couldn't be opened, so the others aren't recorded.";
    app.record();
    ASSERT_TRUE(app.shows(notice));
    const QQuickItem& button = app.item("markAudio");
    // The position on the screen is the reference for all that follows: neither the preview, nor
    // six marks, nor the vanishing notice may move the button.
    const QPointF place = button.mapToGlobal(QPointF());
    app.click("meetingPreviewButton");
    EXPECT_EQ(button.mapToGlobal(QPointF()), place) << "there is room for the picture";
    app.click("meetingPreviewButton");
    for (int mark = 0; mark < 6; ++mark)
        app.click("markAudio");
    EXPECT_EQ(button.mapToGlobal(QPointF()), place) << "the next mark must hit it";
    // A loudspeaker that appears during the recording must be taken up without a new start.
    SoundServer::addLoudspeaker("headphones", 48000);
    EXPECT_TRUE(app.hides(notice));
    EXPECT_EQ(button.mapToGlobal(QPointF()), place);
}

TEST(Meeting, HearsAnotherMicrophoneWhenItsOnlyCameraIsUnplugged) {
    std::optional<SoundServer> server;
    MeetingProgram app({.prepare = [&](const ScratchPc& pc, AppSettings&) { server.emplace(pc); }});
    app.record();
    ASSERT_TRUE(app->microphones.isSelectedMicrophoneFromCamera());
    // The server still offers another microphone, and the selection must move to it while the
    // meeting is recorded.
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(eventually([&] { return !app->microphones.isSelectedMicrophoneFromCamera(); }));
}

TEST(Meeting, FollowsTheRemindersOfACall) {
    std::optional<SoundServer> server;
    MeetingProgram app({.prepare = [&](const ScratchPc& pc, AppSettings&) { server.emplace(pc); }});
    app.click("meetingButton/modeMenu");
    app.click("Meeting settings");
    app.click("meetingReminder/KorMultiCheckBox");
    app->previewer.setMuteRecording(true);
    app.window().hide();  // As it is in the tray.
    {
        // The sound server doesn't know the simulated camera's microphone, so the test listens to it.
        platform::AudioFailure failure;
        const auto listener = platform::AudioCapture::open(platform::AudioSource::Microphone,
                                                           app->microphones.selectedDevice().id, failure);
        // Runs ffmpeg under the name of a browser. It captures from the sound server and plays to
        // it at once, so one process has both input and output, the sign of a call.
        const Caller call(app.pc().folder() / "firefox",
                          {"-nostdin", "-v", "error", "-f", "pulse", "-i", "default", "-f", "pulse", "call"},
                          "/usr/bin/ffmpeg");
        app.click("MessageBoxBody/Record meeting");
        app.click("Record muted");
        app.waitForSound();
        EXPECT_EQ(app.events["start_transcription"]["microphone_muted"], "true");
        // During a recording, a reminder to start must show nothing. The same holds below for a
        // reminder to stop when nothing is recorded.
        emit app.meetings().calls.remindStartMeeeting();
        EXPECT_EQ(app.find("Are you in a meeting?"), nullptr);
    }
    app.click("MessageBoxBody/Stop and save");
    EXPECT_TRUE(app.lists(1));
    emit app.meetings().calls.remindStopMeeeting();
    EXPECT_EQ(app.find("Is the meeting over?"), nullptr);

    app.window().show();
    app.click("meetingReminder/KorMultiCheckBox");
    EXPECT_FALSE(app->settings.enableMeetingReminder());
    EXPECT_EQ(app.events["disable_recording_reminder"]["disable_source"], "settings_page");
}

TEST(Meeting, IsNotPointedOutOverAMenu) {
    RunningProgram app;
    app.click("trackingButton/modeMenu");
    ASSERT_TRUE(app.shows("AI zoom"));
    app->settings.setShowFeatureGuide(true);
    // Asks for the guide while the menu is open. The request must not be lost: the guide appears
    // once Escape has closed the menu.
    ASSERT_TRUE(QMetaObject::invokeMethod(&app.item("MeetingFeature"), "offerFeatureGuide"));
    EXPECT_TRUE(app.hides("meetingFeatureGuide"));
    app.press(Qt::Key_Escape);
    EXPECT_TRUE(app.shows("meetingFeatureGuide"));
}

TEST(Meeting, IsPointedOutOnce) {
    RunningProgram app(
        {.prepare = [](const ScratchPc&, AppSettings& settings) { settings.setShowFeatureGuide(true); }});
    const auto middleOf = [&](const char* name) {
        const QQuickItem& item = app.item(name);
        return item.mapToScene(item.boundingRect().center()).x();
    };
    ASSERT_TRUE(app.shows("meetingFeatureGuide"));
    // The guide must follow its button when the window's layout changes, so the middles are
    // compared after the resize, to within one pixel.
    app.window().resize(1500, 800);
    EXPECT_NEAR(middleOf("meetingFeatureGuide"), middleOf("meetingButton"), 1);
    // A click elsewhere dismisses the guide, and the setting is turned off so that it doesn't come
    // again.
    app.click("TopBarWin");
    EXPECT_TRUE(eventually([&] { return !app->settings.showFeatureGuide(); }));
}

}  // namespace
