/*
 * Drives the program's window against simulated cameras and checks what the bottom bar, its menus
 * and popups, and the toolbar's mode buttons do. Each test starts its own program, brings the
 * simulated camera into a state with set, works the controls by item name and then checks the
 * program, the camera or both. The camera answers with a delay, so most outcomes are waited for.
 * An ASSERT guards a step on which later clicks rely, since many buttons are toggles. To judge
 * only what a click sent, a test keeps the command log as it was before and compares or cuts it
 * off.
 */
#include <QDir>
#include <QJsonArray>

#include "camera_views.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "foundation/files.h"
#include "recorder/recorded_file.h"

using namespace Webcam;
using testing::HasSubstr;

namespace {

struct Model {
    const char* product;
    std::vector<std::pair<QString, VideoMode>> buttons;
};

// GoogleTest finds this function by the argument's namespace and prints the parameter with it.
// Without it a failure would show the raw bytes of the struct.
void PrintTo(const Model& model, std::ostream* out) {
    *out << model.product;
}

class ModeButtonsOf : public testing::TestWithParam<Model> {};

TEST_P(ModeButtonsOf, AreItsOwnAndSwitchItsModes) {
    ProgramWithPicture app(GetParam().product);
    // Tracking has to see a person before it starts, so the modes below need somebody in the
    // picture.
    app.set("people=0.4,0.3,0.2,0.3");
    // The loop below visits only the expected buttons. The count is what catches a visible one
    // that this model shouldn't have.
    const auto shown = std::ranges::count_if(app.item("modeButtons").childItems(), &QQuickItem::isVisible);
    EXPECT_EQ(shown, std::ssize(GetParam().buttons));
    for (const auto& [button, mode] : GetParam().buttons) {
        SCOPED_TRACE(button.toStdString());
        app.click(button);
        // The same button starts and ends the mode. If the first click had not worked, the second
        // would start the mode instead of ending it, so the test stops here.
        ASSERT_TRUE(app.entersMode(mode));
        EXPECT_TRUE(app.item(button).property("isWorking").toBool());
        app.click(button);
        ASSERT_TRUE(app.entersMode(VideoMode::Normal));
        EXPECT_FALSE(app.item(button).property("isWorking").toBool());
    }
}

// The first half is the item name that gets clicked, the second the mode that the program and the
// camera must both report afterwards.
const std::pair<QString, VideoMode> kTracking{"trackingButton", VideoMode::AutoTracking},
    kFraming{"autoFramingButton", VideoMode::AutoFraming},
    kWhiteboard{"whiteboardButton", VideoMode::WhiteBoard},
    kOverhead{"overheadButton", VideoMode::OverheadShot}, kDeskView{"deskViewButton", VideoMode::DeskView};

// The last argument names each case by its product id, for example
// Cameras/ModeButtonsOf.AreItsOwnAndSwitchItsModes/4c01. GoogleTest needs these names to be
// unique, so a model can be listed only once.
INSTANTIATE_TEST_SUITE_P(Cameras, ModeButtonsOf,
                         testing::Values(Model{"4c01", {kTracking, kWhiteboard, kOverhead, kDeskView}},
                                         Model{"4c03", {kFraming, kWhiteboard, kDeskView}},
                                         Model{"4c04", {kTracking, kWhiteboard, kDeskView}},
                                         Model{"4c05", {kFraming, kWhiteboard, kDeskView}},
                                         Model{"4c06", {kTracking, kWhiteboard, kDeskView}}),
                         [](const auto& model) { return model.param.product; });

TEST(BottomBar, CallsMicrophonesOfOneModelAfterTheirCameras) {
    // Both cameras have the same product id, so the model alone can't tell their microphones
    // apart. Each entry is looked up by the display name of its camera.
    ControlledProgram app({"--camera", "4c06", "--camera", "4c06"});
    app.click("microphoneMenu");
    for (const CameraKorva* camera : app->cameras.cameraList())
        EXPECT_TRUE(app.shows("MicrophonePop/" + camera->displayName()));
}

TEST(BottomBar, AsksFirstInPrivacyModeAndActsOnlyAfterLeavingIt) {
    ProgramWithPicture app;
    ASSERT_TRUE(app.entersPrivacy());
    // The log holds all that the camera has received so far. If it is equal after the loop, no
    // button sent anything.
    const std::string before = app.commands();
    for (const char* button :
         {"trackingButton", "whiteboardButton", "deskViewButton", "photoButton", "recordButton"}) {
        app.click(button);
        // Cancel has to close the question before the next button is clicked, and each button must
        // bring it up anew.
        app.click("ExitprivacyPop/Cancel");
    }
    EXPECT_EQ(app.commands(), before);
    EXPECT_TRUE(app->previewer.recorderIdle());

    // The camera now refuses B15, the command with which the program ends privacy mode. The mode
    // command A2 must not follow such a refusal.
    app.set("fail.B15=1");
    app.click("deskViewButton");
    app.click("ExitprivacyPop/Leave");
    EXPECT_THAT(app.commands().substr(before.size()), testing::Not(HasSubstr("A2 "))) << "it stayed private";

    app.set("fail.B15=0");
    app.click("whiteboardButton");
    app.click("ExitprivacyPop/Leave");
    ASSERT_TRUE(app.entersMode(VideoMode::WhiteBoard));
    // The order counts: B15 00 ends privacy mode, and only after it may A2 04 start the
    // whiteboard.
    EXPECT_THAT(app.commands().substr(before.size()), testing::ContainsRegex("B15 00.*A2 04"));
}

TEST(BottomBar, AsksAlsoForAPresetAndForATapOnTheCameraInPrivacyMode) {
    ProgramWithPicture app;
    app.set("people=0.4,0.3,0.2,0.3");
    app.set("pan=30");
    app.addPreset();
    // The second preset is saved at another place, so that using the first one makes the camera
    // move.
    app.set("pan=0");
    app.addPreset();
    ASSERT_TRUE(app.entersPrivacy());
    app->controls.presets().use(0);
    app.click("ExitprivacyPop/Leave");
    // The preset saved at pan 30 comes back as yaw 300, which is ten units for one of pan. Only
    // the consent to leave privacy mode lets the movement happen.
    EXPECT_TRUE(eventually([&] { return app.number("yaw") == 300; }));

    ASSERT_TRUE(app.entersPrivacy());
    // This stands for a tap on the camera itself. The tracking that it asks for waits for the same
    // consent as a click in the window.
    app.set("click=1");
    app.click("ExitprivacyPop/Leave");
    EXPECT_TRUE(app.entersMode(VideoMode::AutoTracking));
}

TEST(BottomBar, LeavesTheCoverOfAHostCameraToTheUser) {
    ProgramWithPicture app("4c05");
    ASSERT_TRUE(app.entersPrivacy());
    app.click("photoButton");
    ASSERT_TRUE(app.shows("ExitprivacyPop/If privacy mode stays on, turn it off on the camera."));
    // The user turns privacy mode off on the camera. The question must then close by itself,
    // without a click.
    app.set("privacy=0");
    EXPECT_TRUE(app.hides("ExitprivacyPop")) << "nothing is left to ask about";
    ASSERT_TRUE(app.entersPrivacy());
    const std::string before = app.commands();
    app.click("autoFramingButton");
    EXPECT_TRUE(app.shows("HostexitprivacyPop/Turn off privacy mode on the camera to start auto framing"));
    // The popup is still open from the click on auto framing, so the signal has to replace its
    // text with the new reason.
    emit app->meetings.viewModel.showPrivacyModePopoup();
    EXPECT_TRUE(app.shows("HostexitprivacyPop/Turn off privacy mode on the camera to record the meeting"));
    app.set("privacy=0");
    EXPECT_TRUE(app.hides("HostexitprivacyPop"));
    // The click is not made up for later: after privacy mode has ended, no command for framing has
    // gone to the camera, nor has one to end privacy mode.
    EXPECT_EQ(app.commands(), before);
}

TEST(BottomBar, SwitchesRunningTrackingToAGroupWhichHasNoWholeBody) {
    ProgramWithPicture app;
    app.set("people=0.4,0.3,0.2,0.3");
    app.click("trackingButton/modeMenu");
    app.click("AiTrackPop/AI zoom");
    app.click("AiTrackPop/Whole body");
    // The whole body is composition 3 and is already set while tracking is still off. Choosing one
    // person then starts it.
    EXPECT_EQ(app.camera().compositionType(), 3);
    app.click("AiTrackPop/One person");
    ASSERT_TRUE(app.entersMode(VideoMode::AutoTracking));

    app.click("trackingButton/modeMenu");
    const QQuickItem& group = app.item("AiTrackPop/Group");
    // Each attempt presses Tab once more, so the waiting itself moves the focus on until it
    // reaches the group option. The keyboard path is tested along with the switch.
    ASSERT_TRUE(eventually([&] {
        app.press(Qt::Key_Tab);
        return group.hasActiveFocus();
    }));
    app.press(Qt::Key_Return);
    ASSERT_TRUE(app.entersMode(VideoMode::AutoFraming));
    // Composition 3 isn't offered for a group, so the change of mode has to bring the composition
    // to 2 as well.
    EXPECT_EQ(app.camera().compositionType(), 2);
}

TEST(BottomBar, ExplainsTheFirstDeskViewOfAHostCameraAndOffersItsCorrection) {
    ProgramWithPicture app("4c05");
    // The fixture has turned this introduction off, so the test turns it on again. Starting the
    // desk view from the popup must clear the setting, or it would come back every time.
    app->settings.setHostDeckViewPop(true);
    app.click("deskViewButton");
    app.click("FirstHostDeskViewPopup/Start desk view");
    EXPECT_FALSE(app->settings.enableHostDeckViewPop());
    app.typeInto("DeskViewPop", "5");
    // The number isn't passed on as typed: 5 in the popup has to arrive as pitch 10.
    EXPECT_TRUE(eventually([&] { return app.camera().ptz().pitch() == 10; }));
}

TEST(BottomBar, LeavesTheFirstDeskViewWithTheClickThatItsTipAsksFor) {
    ProgramWithPicture app;
    app->settings.setPTZDeckViewPop(true);
    app.click("deskViewButton");
    ASSERT_TRUE(app.shows("FirstPTZDeskViewTip"));
    ASSERT_TRUE(app.entersMode(VideoMode::DeskView));
    // The tip is open during this click. If it swallowed the click, the desk view would go on.
    app.click("deskViewButton");
    EXPECT_TRUE(app.entersMode(VideoMode::Normal));
}

TEST(BottomBar, LeavesADeskViewThatFailsAndRefusesItToATurnedCamera) {
    ProgramWithPicture app;
    // With this status the desk view fails after its start. Closing the message must leave the
    // camera in normal mode.
    app.set("status=17");
    app.click("deskViewButton");
    app.click("DeskviewModeErrPop/Got it");
    EXPECT_TRUE(app.entersMode(VideoMode::Normal));

    app.set("rotation=1");
    // The rotation reaches the program with a delay. The button must be disabled first, and even
    // then it has to explain itself when hovered.
    EXPECT_TRUE(eventually([&] { return !app.item("deskViewButton").isEnabled(); }));
    app.hover("deskViewButton");
    EXPECT_TRUE(app.shows("Desk view needs a landscape picture and a camera that stands upright"));
}

TEST(FormatMenu, SetsSizeRateAndOrientation) {
    ProgramWithPicture app;
    // Waits until the preview runs and no switch is under way, then compares width, height and
    // rate with what the camera itself reports.
    const auto streams = [&](const QJsonArray& format) {
        return app.hasPicture() && app.state()["format"] == format;
    };
    app.click("formatMenu");
    EXPECT_FALSE(app.find("FormatPop/9:16"));
    app.click("resolutions/720p");
    ASSERT_TRUE(streams({1280, 720, 30}));
    app.click("frameRates/60");
    ASSERT_TRUE(streams({1280, 720, 60}));
    EXPECT_TRUE(app.shows("formatMenu/720p60"));

    app.click("FormatPop/Portrait video");
    app.click("VerticalResolutionPop/OK");
    // The old stream may still run just after OK, so the whole check is repeated until the new one
    // is there. Portrait 720p is 736 pixels wide, not 720, and the rate of 60 is kept.
    ASSERT_TRUE(eventually([&] { return streams({736, 1280, 60}); }));
    app.click("formatMenu");
    app.click("FormatPop/9:16");
    // 9:16 is the shape that already runs, so choosing it must change neither size nor rate.
    EXPECT_TRUE(streams({736, 1280, 60}));
}

TEST(FormatMenu, BringsTheFirstModelHighRatesWithPortraitFormatsButNoHdr) {
    ProgramWithPicture app("4c01");
    app.click("formatMenu");
    // This model has one option for portrait formats and high frame rates together, and the
    // question must name both.
    app.click("FormatPop/Portrait and high frame rate video");
    EXPECT_TRUE(app.shows("VerticalResolutionPop/Turn on portrait and high frame rate video?"));
    app.click("VerticalResolutionPop/OK");
    ASSERT_TRUE(app.hasPicture());

    app.click("deskViewButton");
    ASSERT_TRUE(app.entersMode(VideoMode::DeskView));
    app.click("formatMenu");
    app.hover("FormatPop/9:16");
    EXPECT_TRUE(app.shows("Leave desk view to choose a portrait picture"));
    app.click("frameRates/60");
    EXPECT_TRUE(app.shows("HDR isn't available at 1080p with 60 frames a second"));
}

TEST(FormatMenu, ClosesForTheWhiteboardAndStaysClosedForASharedCamera) {
    ProgramWithPicture app;
    app.click("formatMenu");
    ASSERT_TRUE(app.shows("FormatPop"));
    // The mode starts by a direct call, because a click beside the open menu could close it and
    // hide what is tested here.
    app.camera().whiteBoardClicked(CameraKorva::App);
    ASSERT_TRUE(app.entersMode(VideoMode::WhiteBoard));
    EXPECT_TRUE(app.hides("FormatPop"));
    app.hover("formatMenu");
    EXPECT_TRUE(app.shows("Resolution and frame rate can't be changed in whiteboard mode"));
    app.click("whiteboardButton");
    ASSERT_TRUE(app.entersMode(VideoMode::Normal));

    app.click("previewButton");
    app.set("one_format=1");
    // The preview stays closed until the program has noticed that the camera is limited to one
    // format. Only then does opening the menu bring the question about shared access in place of
    // the formats.
    ASSERT_TRUE(eventually([&] { return app.camera().property("allowMultiAppAccess").toBool(); }));
    app.click("previewButton");
    ASSERT_TRUE(app.hasPicture());
    app.click("formatMenu");
    EXPECT_TRUE(app.shows("AllowMultiAppAccessPop"));
    EXPECT_FALSE(app.find("FormatPop"));
}

TEST(ToolbarModes, StartTheChosenKindOfTrackingAndTheWhiteboard) {
    ProgramWithPicture app;
    app.set("people=0.4,0.3,0.2,0.3");
    app->cameras.ShowToolbar();
    Camsim::tell({"busy", app.serial()});  // A call has the picture.
    app.click("toolbarTracking/expand");
    app.screenshot("toolbar_tracking", app.item("TrackingOptions").window());
    app.click("TrackingOptions/Group");
    ASSERT_TRUE(app.entersMode(VideoMode::AutoFraming));
    EXPECT_TRUE(app.hides("TrackingOptions"));
    // The main button ends the mode even though it was started as a group from the options.
    app.click("toolbarTracking");
    ASSERT_TRUE(app.entersMode(VideoMode::Normal));
    app.click("toolbarWhiteboard");
    EXPECT_TRUE(app.entersMode(VideoMode::WhiteBoard));
}

TEST(ToolbarModes, SayAtTheirButtonsWhatTheyWaitFor) {
    ProgramWithPicture app;
    app.turnPortraitVideoOn();
    app->previewer.setCurFormat("1088x1920P30");
    ASSERT_TRUE(eventually([&] { return app->previewer.isVerticalResolution(); }));
    app->cameras.ShowToolbar();
    app.hover("toolbarDeskView");
    EXPECT_TRUE(app.shows("Desk view needs a landscape picture and a camera that stands upright"));
    // No people were set here, so tracking can't start, and the button has to say what it waits
    // for.
    app.click("toolbarTracking");
    EXPECT_TRUE(app.shows("Tracking starts when the camera is in use and sees a person"));
}

TEST(ToolbarModes, OfferTheCorrectionOfAHostCamerasDeskView) {
    ProgramWithPicture app("4c05");
    app->cameras.ShowToolbar();
    Camsim::tell({"busy", app.serial()});
    app.click("toolbarDeskView");
    ASSERT_TRUE(app.entersMode(VideoMode::DeskView));
    app.click("toolbarDeskView/expand");
    // The pointer is used again after the correction closes, so this window has to be hidden then
    // and not destroyed.
    QQuickWindow* const correction = app.item("DeskViewCorrection").window();
    app.screenshot("toolbar_desk_view", correction);
    app.screenshot("toolbar_modes", &app.toolbar());
    EXPECT_NE(correction, &app.window());
    // The camera leaves the desk view without a click in the program, and the correction must
    // close with it.
    app.set("mode=0");
    EXPECT_TRUE(eventually([&] { return !correction->isVisible(); }));
}

TEST(BottomBar, RecordsPausesAndNamesAFileThatPlays) {
    ProgramWithPicture app;
    const QDir folder(app->settings.recordingPath() + "/" + QString(90, 'v'));  // It takes two lines.
    ASSERT_TRUE(folder.mkpath("."));
    app->settings.setRecordingPath(folder.path());
    const auto reaches = [&](RecorderState state) {
        return eventually([&] { return app->previewer.recorderState() == state; });
    };
    const QPoint photo = app.item("photoButton").mapToScene({}).toPoint();
    app.click("recordButton");
    // A time other than 00:00 shows that recording really runs before it is paused.
    ASSERT_TRUE(eventually([&] { return app->previewer.recordingTime() != "00:00"; }));
    EXPECT_EQ(app.item("photoButton").mapToScene({}).toPoint(), photo) << "the hand knows where it is";
    EXPECT_FALSE(app.item("formatMenu").isEnabled());
    app.hover("formatMenu");
    EXPECT_TRUE(app.shows("Resolution and frame rate can't be changed while you record"));
    app.click("previewButton");
    // Closing the preview would end the recording, so the program asks. Cancel must keep it
    // running, as the pause below needs it.
    app.click("ExitRecordingClosePreviewer/Cancel");
    app.click("pauseButton");
    ASSERT_TRUE(reaches(RecorderState::Paused));
    app.click("pauseButton");
    ASSERT_TRUE(reaches(RecorderState::Recording));
    app.click("stopButton");

    app.click("savedNotice");
    EXPECT_THAT(app.item("savedNotice").property("text").toString().toStdString(),
                HasSubstr(folder.path().toStdString()));
    // The simulated computer logs what it is asked to open. A log that can't be read counts as
    // empty and fails the match.
    EXPECT_THAT(files::read(app.pc().folder() / "pc/desktop.log").value_or(""),
                HasSubstr("open file://" + folder.path().toStdString()));
    const QFileInfoList recordings = folder.entryInfoList({"*.mp4"});
    ASSERT_EQ(recordings.size(), 1);
    // The file is read back. One picture could be a mere still, so at least two are required.
    EXPECT_GE(RecordedFile(recordings[0].filesystemFilePath()).pictures.size(), 2U);
}

TEST(BottomBar, StartsNoRecordingForWhichTheDiskHasNoRoom) {
    ProgramWithPicture app;
    // 524288000 bytes are 500 * 1024 * 1024, exactly the 500 MB of the message. Free space equal
    // to the limit must already be refused.
    app.pc().write("pc/facts.json", R"({"freeDiskBytes": 524288000})");
    app.click("recordButton");
    EXPECT_TRUE(app.shows("A recording needs 500 MB. Make room, or choose another folder in the settings."));
    EXPECT_TRUE(app->previewer.recorderIdle());
    app.screenshot("recording_without_room");
}

TEST(BottomBar, ADoubleClickThatStartsARecordingDoesNotStopItAgain) {
    ProgramWithPicture app;
    const QQuickItem& button = app.item("recordButton");
    // The place is taken before the click, since the stop button then appears where the record
    // button was.
    const QPoint place = button.mapToScene(button.boundingRect().center()).toPoint();
    app.click("recordButton");
    ASSERT_TRUE(app.shows("stopButton"));
    // After a click QTest moves its clock on by the double-click interval, to keep clicks in a row
    // single. Taking back all but 100 ms makes the next click the second half of a double click.
    QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval - 100;
    QTest::mouseClick(&app.window(), Qt::LeftButton, {}, place);
    EXPECT_TRUE(eventually([&] { return app->previewer.recordingTime() != "00:00"; }));
    QTest::mouseClick(&app.window(), Qt::LeftButton, {}, place);
    EXPECT_TRUE(eventually([&] { return app->previewer.recorderIdle(); })) << "this click is meant";
}

TEST(BottomBar, AHeldKeyPressesOnlyTheButtonAndNotTheQuestionThatItBrings) {
    ProgramWithPicture app;
    ASSERT_TRUE(app.entersPrivacy());
    for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return}) {
        app.item("trackingButton").forceActiveFocus();
        QTest::simulateEvent(&app.window(), true, key, {}, " ", false);
        app.item("ExitprivacyPop/Cancel");
        // This replays a held key: two rounds of a repeated release and press, then the real
        // release. None of them may press a button of the question that has opened meanwhile.
        for (const bool repeats : {true, true, false}) {
            QTest::simulateEvent(&app.window(), false, key, {}, " ", repeats);
            if (repeats) QTest::simulateEvent(&app.window(), true, key, {}, " ", true);
        }
        app.click("ExitprivacyPop/Cancel");
        EXPECT_TRUE(app.hides("ExitprivacyPop"));
        // Privacy mode is still on, so no repeat has reached the button that leaves it.
        EXPECT_TRUE(app.camera().privacyModeChecked());
    }
}

TEST(BottomBar, MutesAndMirrors) {
    ProgramWithPicture app;
    app.click("microphoneButton");
    EXPECT_TRUE(app->previewer.muteRecording());
    // Once muted, the button is found by the action that it offers next.
    app.item("Unmute the microphone in recordings").forceActiveFocus();
    app.press(Qt::Key_Return);
    EXPECT_FALSE(app->previewer.muteRecording());
    ASSERT_TRUE(app.entersPrivacy());
    app.click("Leave privacy mode");
    EXPECT_TRUE(eventually([&] { return !app.camera().privacyModeChecked(); }));

    app.click("mirrorMenu");
    app.click("MirrorPop/Flip");
    EXPECT_TRUE(app.camera().verticallyMirrorChecked());
    EXPECT_FALSE(app.camera().mirrorChecked());
    app.click("mirrorMenu");
    // A second click on the menu's button must close the popup and not open it again.
    EXPECT_TRUE(app.hides("MirrorPop"));

    app.click("microphoneMenu");
    app.item("microphones").setProperty("model", QVariant());  // As on a computer without any.
    EXPECT_TRUE(app.shows("MicrophonePop/None"));
    app.click("MicrophonePop/Audio settings");
    EXPECT_TRUE(app.shows("AudioSettings"));
}

}  // namespace
