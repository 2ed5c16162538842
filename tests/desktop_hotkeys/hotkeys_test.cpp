/*
 * Checks the global hotkeys from the key press to the camera, and the page on which the user sets
 * them. Each test runs the whole program in a Desk, with simulated cameras and an X screen of its
 * own. Keys come either through that screen, as from the desktop, or by trigger(), which skips the
 * keyboard. The result is read from the reported usage events, the program's state, or the
 * commands that the camera received. A second Keyboard plays another program that competes for the
 * same keys.
 */
#include <QTest>

#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/motion/video_modes.h"
#include "support/running_program.h"
#include "support/x_screen.h"

using namespace Webcam;

namespace {

// Reporting must be on as well, since Desk learns from the reported events which hotkey acted.
void enableAll(const ScratchPc&, AppSettings& settings) {
    settings.setEnableGlobalHotkey(true);
    settings.setEnableReportData(true);
}

/// The whole program, whose windows are not on the screen that gets the keys.
struct Desk {
    // The manager is the connection's context, so a restart of the program, which destroys it,
    // ends the connection too.
    explicit Desk(const RunningProgram::Options& options) : app(options) {
        QObject::connect(&app->events, &EventTracker::reported, &hotkeys(),
                         [this](const QString& event, const QVariantMap& properties) {
                             if (event == "hotkey") functions += properties["function"].toString();
                         });
    }

    HotkeyManager& hotkeys() { return app->hotkeys; }
    /// Returns whether the hotkey acted.
    bool trigger(Hotkey::Type type) {
        // Cleared first, so the answer concerns this hotkey alone. An event with an empty function
        // name also makes the list non-empty.
        functions.clear();
        hotkeys().onHotkeyTriggered(type);
        return !functions.isEmpty();
    }
    /// The gimbal's speeds that the camera was last told.
    QString lastSpeeds() const {
        // The simulator lists the commands one per line. The last with "A22 " counts, and mid(4)
        // cuts off that prefix of four characters. The text is empty if no speed was sent yet.
        const QString all = QString::fromStdString(Camsim::tell({"commands", app.serial()}));
        const QStringList speeds = all.split('\n').filter("A22 ");
        return speeds.isEmpty() ? QString() : speeds.last().mid(4);
    }
    uvc::VideoModeAuxiliaryData position() { return app.camera().link().readMode().value().data; }

    void openPage() {
        app.evaluate("Views.softwareSettings.open()");
        app.click("Hotkeys");
    }
    // A click on the row's field starts the recording, and the key comes with Alt. The recording
    // goes on afterwards, so a test can press more keys.
    void record(int row, Qt::Key key) {
        app.click(QString("hotkey%1/DefHotKeyEditor").arg(row));
        app.press(key, Qt::AltModifier);
    }
    QString shown(int row) {
        return app.item(QString("hotkey%1/DefHotKeyEditor").arg(row)).property("text").toString();
    }

    // The screen is declared before the program, so it is there when the program opens its
    // keyboard and outlives it.
    XScreen screen;
    RunningProgram app;
    QStringList functions;
};

// The speeds that the camera is told when the gimbal has to stop.
const QString kStandsStill = "00010001";
const QString kUnderWayland =
    "Under Wayland, hotkeys work only while this program is in front. "
    "In an Xorg session they always work.";

TEST(Hotkeys, TurnTheGimbalToTheirSideWhileTheyAreHeld) {
    Desk desk({.prepare = enableAll});
    // Presses Alt and the key, waits for the turn, then releases one of the two. Whichever goes up
    // first must stop the gimbal, so the stop is awaited before the other is released.
    const auto hold = [&](const char* key, const std::function<bool()>& turned, bool modifierFirst) {
        desk.screen.down("Alt_L");
        desk.screen.down(key);
        EXPECT_TRUE(eventually(turned)) << key;
        desk.screen.up(modifierFirst ? "Alt_L" : key);
        EXPECT_TRUE(eventually([&] { return desk.lastSpeeds() == kStandsStill; })) << key;
        desk.screen.up(modifierFirst ? key : "Alt_L");
    };
    // The wait for more than 20 proves a lasting movement, not just a first step. The Left key
    // later has to bring the yaw from there to below 0.
    hold(
        "Up", [&] { return desk.position().pitch > 20; }, false);
    hold(
        "Right", [&] { return desk.position().yaw > 20; }, false);

    // A hotkey without keys must not be taken for the empty text, which comes with the last modifier.
    desk.hotkeys().updateHotKey(Hotkey::Whiteboard, "");
    desk.hotkeys().setHotkeyEnabled(Hotkey::Whiteboard, false);
    hold(
        "Left", [&] { return desk.position().yaw < 0; }, true);
    // With the picture mirrored, Left has to turn the other way for the user to see it go left, so
    // the yaw now rises above 20.
    desk.app.camera().setMirrorChecked(true);
    hold(
        "Left", [&] { return desk.position().yaw > 20; }, false);

    desk.screen.down("Alt_L");
    desk.screen.down("Down");
    ASSERT_TRUE(eventually([&] { return desk.lastSpeeds() != kStandsStill; }));
    // Shift changes the combination while the arrow is still down. The release then no longer
    // matches "Alt + Down" and must stop the gimbal nevertheless.
    desk.screen.down("Shift_L");
    desk.screen.up("Down");
    EXPECT_TRUE(eventually([&] { return desk.lastSpeeds() == kStandsStill; }))
        << "the arrow was released with other modifiers";
    desk.screen.up("Shift_L");

    // Alt is still down from before, so the arrow alone completes the hotkey.
    desk.screen.down("Down");
    ASSERT_TRUE(eventually([&] { return desk.lastSpeeds() != kStandsStill; }));
    // Editing gives the keys back, so the program would miss the release and the gimbal would turn
    // on. It has to be stopped at this point.
    desk.hotkeys().setHotkeyEditing(true);
    EXPECT_TRUE(eventually([&] { return desk.lastSpeeds() == kStandsStill; }))
        << "the release won't be heard";
}

TEST(Hotkeys, LeaveNoGimbalTurningAtTheProgramsEnd) {
    Desk desk({.prepare = enableAll});
    // trigger() gives a press without a release, like a key still held when the program ends.
    ASSERT_TRUE(desk.trigger(Hotkey::GimbalLeft));
    ASSERT_TRUE(eventually([&] { return desk.position().yaw < 0; }));
    desk.app->saveAll();
    // Checked without waiting: the stop must have been sent by the time saveAll() returns.
    EXPECT_EQ(desk.lastSpeeds(), kStandsStill);
}

TEST(Hotkeys, FollowTheActiveCamera) {
    // Three models with different sets of hotkeys: 25 for the first, 20 for the second, which
    // lacks the gimbal's, and 26 for the third.
    Desk desk({.cameras = {"--camera", "4c06:A1", "--camera", "4c05:B2", "--camera", "4c01:C3"},
               .prepare = enableAll});
    HotkeyManager& hotkeys = desk.hotkeys();
    const auto otherProgram = platform::Keyboard::open();
    EXPECT_EQ(hotkeys.hotkeySize(), 25);
    // The program holds Alt + Up while its active camera can use it, so the other program is
    // refused.
    EXPECT_FALSE(otherProgram->registerHotkey(0, {.alt = true}, platform::Key::Up));

    // A digit of the number pad switches the camera like the one in the main row, which is used
    // further below.
    desk.screen.tap({"Control_L", "Alt_L", "KP_2"});
    ASSERT_TRUE(eventually([&] { return desk.app.camera().serialNum() == "B2"; }));
    EXPECT_EQ(hotkeys.hotkeySize(), 20);
    // The rows close up when hotkeys are missing, so a row's index is not the type's number: Zoom
    // in moves to 7 here.
    EXPECT_EQ(hotkeys.hotkeyNames().value(7), "Zoom in");
    EXPECT_EQ(hotkeys.hotkeyNames().value(18), "Preset 10");
    EXPECT_EQ(hotkeys.getHotkeyDefault(18), "Alt + 0");
    EXPECT_FALSE(desk.trigger(Hotkey::GimbalUp));
    EXPECT_TRUE(otherProgram->registerHotkey(0, {.alt = true}, platform::Key::Up))
        << "this camera doesn't need it";

    // The third camera needs Alt + Up again, but the other program took it in the meantime. Only
    // this one fails; Alt + Down is still free.
    desk.screen.tap({"Control_L", "Alt_L", "3"});
    ASSERT_TRUE(eventually([&] { return hotkeys.hotkeySize() == 26; }));
    EXPECT_TRUE(hotkeys.isHotkeyRegistrationFailed(Hotkey::GimbalUp));
    EXPECT_FALSE(hotkeys.isHotkeyRegistrationFailed(Hotkey::GimbalDown));
    // The list is cleared before the tap for the fourth device, so the final comparison also shows
    // that Up without Alt did nothing.
    desk.functions.clear();
    desk.screen.tap({"Control_L", "Alt_L", "4"});
    desk.screen.tap({"Up"});  // No modifier is left over from the switches.
    desk.screen.tap({"Alt_L", "Up"});
    EXPECT_TRUE(eventually([&] { return desk.functions.contains("Gimbal Up"); }))
        << "it is heard all the same";
    EXPECT_EQ(desk.functions, QStringList({"Device 4", "Gimbal Up"}));
}

TEST(Hotkeys, ActUnlessTheModeForbidsIt) {
    Desk desk({.cameras = {"--camera", "4c01"}, .prepare = enableAll});
    CameraKorva& camera = desk.app.camera();
    using enum Hotkey::Type;
    // For each mode, the hotkeys that must do nothing. Those of the loop below that are not listed
    // must act, so an empty list means that all eight do.
    const std::pair<VideoMode, QList<Hotkey::Type>> blocked[] = {
        {VideoMode::Normal, {}},
        {VideoMode::WhiteBoard, {AutoTracking, Overhead, Deskview, GimbalLeft, GimbalReset}},
        {VideoMode::OverheadShot, {AutoTracking, Whiteboard, Deskview, GimbalLeft}},
        {VideoMode::SmartWhiteBoard, {GimbalLeft, GimbalReset, ZoomIn, ZoomOut}},
    };
    for (const auto& [mode, types] : blocked) {
        for (const auto type :
             {AutoTracking, Whiteboard, Overhead, Deskview, GimbalLeft, GimbalReset, ZoomIn, ZoomOut}) {
            // Set anew for each hotkey, since the one before may have changed the mode.
            camera.modes().assume(mode);
            EXPECT_EQ(desk.trigger(type), !types.contains(type))
                << type << " in mode " << static_cast<int>(mode);
        }
    }
}

TEST(Hotkeys, RestWhileAnEditorOfAreasIsOpen) {
    Desk desk({.prepare = enableAll});
    AreasFeature& areas = desk.app->areas;
    // Both editors are set by their property's name, so that one loop serves two types.
    for (QObject* editor : QObjectList{&areas.trackingArea(), &areas.forbiddenAreas()}) {
        editor->setProperty("enterSettingPage", true);
        // The result is not used: the event is still reported, with an empty function, and
        // trigger() would take that for an action.
        desk.trigger(Hotkey::Whiteboard);
        EXPECT_EQ(desk.functions.last(), "");
        EXPECT_FALSE(desk.app.camera().whiteBoardMode());
        // Left again, so that the second editor is tested on its own.
        editor->setProperty("enterSettingPage", false);
    }
}

TEST(Hotkeys, LeavePrivacyModeOnlyForWhatNeedsThePicture) {
    Desk desk({.prepare = enableAll});
    CameraKorva& camera = desk.app.camera();
    camera.setPrivacyModeChecked(true);
    EXPECT_TRUE(desk.trigger(Hotkey::PresetPos0));
    // The key 0 stands for the tenth preset, as on the keyboard it follows 9.
    EXPECT_EQ(desk.functions, QStringList("Preset Position 10"));
    // The interface is switched twice, so the test goes on with the one it started with.
    for (const Hotkey::Type type : {Hotkey::Device1, Hotkey::UiModeSwitch, Hotkey::UiModeSwitch})
        EXPECT_TRUE(desk.trigger(type));
    EXPECT_TRUE(camera.privacyModeChecked());

    // Zooming is of no use without the picture, so this hotkey ends privacy mode and then acts as
    // well.
    EXPECT_TRUE(desk.trigger(Hotkey::ZoomIn));
    EXPECT_FALSE(camera.privacyModeChecked());
    EXPECT_TRUE(eventually([&] { return desk.position().zoom == 110; }));
    EXPECT_TRUE(desk.trigger(Hotkey::Whiteboard));
    EXPECT_TRUE(eventually([&] { return camera.whiteBoardMode(); }));
    EXPECT_TRUE(desk.trigger(Hotkey::UiModeSwitch));
    EXPECT_EQ(desk.app->cameras.curUIMode(), UserInterface::Toolbar);

    // The hotkeys are switched off and the program is not in front; a trigger that still comes
    // through must not act.
    desk.app->settings.setEnableGlobalHotkey(false);
    desk.app->settings.setApplicationActive(false);
    EXPECT_FALSE(desk.trigger(Hotkey::Whiteboard));
}

TEST(Hotkeys, FollowTheLargestPersonWhileNobodySeesTheMainWindow) {
    Desk desk({.prepare = enableAll});
    RunningProgram& app = desk.app;
    CameraKorva& camera = app.camera();
    // Without a running preview, the first press would not offer a choice of persons.
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    EXPECT_TRUE(desk.trigger(Hotkey::AutoTracking));
    ASSERT_TRUE(eventually([&] { return camera.selectingPerson(); }));
    // The user can no longer click on a person in a minimized window, so the pending choice has to
    // end by itself and tracking begins.
    app.window().showMinimized();
    EXPECT_TRUE(eventually([&] { return camera.autoTrackingMode(); })) << "minimized before the click";
    // The same hotkey ends tracking, which gives the closed window a fresh start.
    EXPECT_TRUE(desk.trigger(Hotkey::AutoTracking));
    ASSERT_TRUE(eventually([&] { return !camera.autoTrackingMode(); }));

    app.window().close();
    // Waits for the preview to stop, so that the picture below is in use by the other program
    // alone.
    ASSERT_TRUE(eventually([&] { return !app->previewer.previewing(); }));
    Camsim::tell({"set", app.serial(), "streaming=1"});  // A call has the picture.
    // With the window closed there is nobody to choose, so tracking starts at once without the
    // selection.
    EXPECT_TRUE(desk.trigger(Hotkey::AutoTracking));
    EXPECT_TRUE(eventually([&] { return camera.autoTrackingMode(); })) << "closed";
}

TEST(Hotkeys, OfPresetsBringTheWindowThatAsksAboutPrivacyMode) {
    Desk desk({.prepare = enableAll});
    RunningProgram& app = desk.app;
    app.evaluate("Webcam.PresetSceneManager.add()");
    // The preset must be valid before its hotkey is used, as PresetPos1 belongs to the item with
    // id 0.
    ASSERT_TRUE(eventually([&] { return app->controls.presets().itemById(0).valid; }));
    app->cameras.ShowToolbar();
    Camsim::tell({"set", app.serial(), "privacy=1"});
    // The privacy mode comes from the camera's side, and the program has to learn of it before the
    // key is pressed.
    ASSERT_TRUE(eventually([&] { return app.camera().privacyModeChecked(); }));
    EXPECT_TRUE(desk.trigger(Hotkey::PresetPos1));
    EXPECT_TRUE(app.shows("ExitprivacyPop"));
    // The question is shown in the main window, so that one must replace the toolbar.
    EXPECT_TRUE(app.window().isVisible() && !app.toolbar().isVisible());
}

TEST(Hotkeys, MendWhatIsStoredAndKeepWhatTheUserSets) {
    // Has to begin before the program starts, as the stored hotkeys are read and warned about
    // then.
    testing::internal::CaptureStderr();
    // "option + y" is another way to write Alt + Y and is rewritten. "W" has no modifier, so it
    // ends as Alt + W, which is also the default, with the one warning. An empty text is a valid
    // choice and stays.
    Desk desk({.prepare = [](const ScratchPc&, AppSettings& settings) {
        settings.setHotkey(Hotkey::AutoTracking, "option + y");
        settings.setHotkey(Hotkey::Whiteboard, "W");
        settings.setHotkey(Hotkey::Deskview, "");
    }});
    // Of other ways to write valid keys, as the defaults have them, nobody needs to be warned.
    EXPECT_EQ(QString::fromStdString(testing::internal::GetCapturedStderr()).count("Invalid hotkey"), 1);
    const auto keys = [&](int index) { return desk.hotkeys().hotkeyGroup()[index]->key().toStdString(); };
    EXPECT_EQ(desk.app->settings.getHotkey(Hotkey::Device1), "Ctrl + Alt + 1");
    EXPECT_EQ(keys(4), "Alt + Y");
    EXPECT_EQ(keys(5), "Alt + W");
    EXPECT_EQ(keys(6), "");

    constexpr int kGimbalUp = 7;  // This camera has no overhead shot.
    // Modifiers may come in any order and case and are stored in a fixed one, here as "Ctrl +
    // Shift + Up". The unreadable keys and the row 99 that follow must change nothing.
    desk.hotkeys().updateHotKey(kGimbalUp, "shift + ctrl + up");
    desk.hotkeys().updateHotKey(kGimbalUp, "nonsense");
    desk.hotkeys().updateHotKey(99, "Alt + Q");
    desk.hotkeys().setHotkeyEnabled(kGimbalUp, true);
    // Spaces around a name are cut off. Refused below are a name that another camera has, a blank
    // one, and one for row 4, which is no camera's.
    EXPECT_TRUE(desk.hotkeys().updateHotkeyName(0, " Desk "));
    EXPECT_EQ(desk.app.camera().displayName(), "Desk");
    EXPECT_FALSE(desk.hotkeys().updateHotkeyName(1, "Desk") || desk.hotkeys().updateHotkeyName(1, " ") ||
                 desk.hotkeys().updateHotkeyName(4, "Other"));

    // Everything below is read by a new run, so it shows what was stored and not what was kept in
    // memory.
    desk.app.restart();
    EXPECT_EQ(desk.app->settings.getHotkey(Hotkey::GimbalUp), "Ctrl + Shift + Up");
    EXPECT_EQ(desk.hotkeys().hotkeyNames().first(), "Desk");
    EXPECT_EQ(std::ranges::count_if(desk.hotkeys().hotkeyGroup(), &Hotkey::enabled), 1);
    EXPECT_TRUE(desk.app->settings.enableGlobalHotkey());
    // This was the last enabled hotkey, and without any the global switch goes off too.
    desk.hotkeys().setHotkeyEnabled(kGimbalUp, false);
    EXPECT_FALSE(desk.app->settings.enableGlobalHotkey());
}

TEST(Hotkeys, AreEnabledOneByOneAlsoForTheNextCamera) {
    Desk desk({.cameras = {"--camera", "4c05:A1", "--camera", "4c06:B2"}});
    HotkeyManager& hotkeys = desk.hotkeys();
    const auto enabled = [&] { return std::ranges::count_if(hotkeys.hotkeyGroup(), &Hotkey::enabled); };
    // The size tells the two cameras apart, 20 rows against 25, so the wait ends only when the
    // rows have been replaced.
    const auto use = [&](int camera, int size) {
        desk.app->cameras.setCameraIdx(camera);
        return eventually([&] { return hotkeys.hotkeySize() == size; });
    };
    ASSERT_EQ(hotkeys.hotkeySize(), 20);
    hotkeys.setHotkeyEnabled(Hotkey::Device1, true);
    ASSERT_TRUE(use(1, 25));
    // Only Device1 is enabled, also for the second camera. The rows that are new with it must not
    // come on by themselves.
    EXPECT_EQ(enabled(), 1) << "the gimbal's keys stay with other programs";

    constexpr int kGimbalUp = 7;
    // This hotkey exists only for the second camera. It is out of sight when the first one's last
    // hotkey is disabled, and must still keep the global switch on.
    hotkeys.setHotkeyEnabled(kGimbalUp, true);
    ASSERT_TRUE(use(0, 20));
    hotkeys.setHotkeyEnabled(Hotkey::Device1, false);
    EXPECT_TRUE(desk.app->settings.enableGlobalHotkey()) << "the other camera still has one";
}

TEST(HotkeyPage, RecordsKeysAndShowsThoseThatAreTaken) {
    Desk desk({});
    RunningProgram& app = desk.app;
    const auto otherProgram = platform::Keyboard::open();
    // Alt + Z is taken before the page opens, which the program can only find out when it tries to
    // register it.
    ASSERT_TRUE(otherProgram->registerHotkey(0, {.alt = true}, platform::Key::Z));
    desk.openPage();
    // Alt + W belongs to row 5, so row 4 shows the conflict and nothing is stored yet.
    desk.record(4, Qt::Key_W);
    EXPECT_TRUE(app.shows("hotkey4/Already used: Whiteboard mode"));
    EXPECT_FALSE(app.find(kUnderWayland));
    // The click on another row leaves the field while the conflict is open.
    app.click("hotkey5/KorMultiCheckBox");
    EXPECT_EQ(desk.shown(4), "Alt + W") << "it stays until the user has settled it";
    EXPECT_EQ(app->settings.getHotkey(Hotkey::AutoTracking), "Alt + T");
    EXPECT_FALSE(app->settings.isHotkeyEnabled(Hotkey::AutoTracking));

    // No row uses Alt + Z, so it is stored at once. That another program has it comes out only
    // after the recording.
    desk.record(4, Qt::Key_Z);
    EXPECT_EQ(app->settings.getHotkey(Hotkey::AutoTracking), "Alt + Z");
    // 'W' - 'A' is 22, the distance of W from A among the letter keys.
    const platform::Key w = platform::keyAfter(platform::Key::A, 'W' - 'A');
    EXPECT_TRUE(otherProgram->registerHotkey(1, {.alt = true}, w)) << "no key is reserved during a recording";
    // Given back, so that the program can take Alt + W again when the recording ends.
    otherProgram->unregisterHotkey(1);
    app.press(Qt::Key_X);
    EXPECT_EQ(desk.shown(4), "Alt + Z") << "a hotkey needs a modifier";
    EXPECT_TRUE(app->settings.isHotkeyEnabled(Hotkey::AutoTracking)) << "who types keys wants to use them";
    // Tab leaves the field and ends the recording. The program registers its keys again, fails
    // with Alt + Z, and holds Alt + W once more.
    app.press(Qt::Key_Tab);
    EXPECT_TRUE(app.shows("hotkey4/Another program uses this hotkey"));
    EXPECT_FALSE(otherProgram->registerHotkey(1, {.alt = true}, w));

    app.click("hotkey3/DefHotKeyEditor");
    // Single events instead of press(), because the order of the releases matters: Alt goes up
    // while K is still down, and the recorded keys must not lose it.
    QTest::simulateEvent(&app.window(), true, Qt::Key_Alt, Qt::AltModifier, {}, false);
    QTest::simulateEvent(&app.window(), true, Qt::Key_K, Qt::AltModifier, {}, false);
    QTest::simulateEvent(&app.window(), false, Qt::Key_Alt, {}, {}, false);
    QTest::simulateEvent(&app.window(), false, Qt::Key_K, {}, {}, false);
    EXPECT_EQ(desk.shown(3), "Alt + K") << "the modifier was released first";
    // Escape during a recording removes the hotkey's keys, which are stored as an empty text.
    app.press(Qt::Key_Escape);
    EXPECT_EQ(app->settings.getHotkey(Hotkey::Device4), "");
    app.hover("hotkey3/DefHotKeyEditor");
    app.click("hotkey3/Reset to default");
    EXPECT_EQ(app->settings.getHotkey(Hotkey::Device4), "Ctrl + Alt + 4");

    // Recording again frees all keys. Closing the preferences without leaving the field first must
    // reserve them again.
    app.click("hotkey3/DefHotKeyEditor");
    app.evaluate("Views.softwareSettings.close()");
    EXPECT_TRUE(eventually([&] {
        // The probe gives the key back at once each time; if it kept it, the program could never
        // register it and the wait would fail.
        const bool free = otherProgram->registerHotkey(1, {.alt = true}, w);
        otherProgram->unregisterHotkey(1);
        return !free;
    })) << "a recording ends with the preferences";
}

TEST(HotkeyPage, ResetsAllAfterAQuestion) {
    Desk desk({.prepare = enableAll});
    RunningProgram& app = desk.app;
    desk.hotkeys().updateHotkeyName(0, "Desk");
    // Set only while the page opens, to get the hint without a Wayland session, and removed again
    // so that nothing later sees it.
    qputenv("WAYLAND_DISPLAY", "wayland-test");
    desk.openPage();
    EXPECT_TRUE(app.shows(kUnderWayland));
    qunsetenv("WAYLAND_DISPLAY");
    // Alt + W is taken from row 5, so there is a conflict until row 5 gets Alt + Q in the next
    // step.
    desk.record(4, Qt::Key_W);
    desk.record(5, Qt::Key_Q);
    QQuickItem& page = app.item("HotKeySettings");
    // Scrolls to the end, because the button lies below the rows and a click needs it in view.
    // Further down, the page goes back to 0 for the same reason.
    page.setProperty("contentY", page.property("contentHeight").toReal() - page.height());
    app.click("Reset all");
    app.click("QuestionPop/Reset");
    EXPECT_FALSE(desk.hotkeys().hasHotkeyChanges());
    EXPECT_FALSE(app.item("Reset all").isEnabled());
    // The camera's name is set on this page too, so the reset takes it back along with the keys.
    EXPECT_NE(app.camera().displayName(), "Desk");
    page.setProperty("contentY", 0);
    EXPECT_EQ(desk.shown(4), "Alt + T");
    EXPECT_EQ(desk.shown(5), "Alt + W");
    // All were enabled at the start, so the reset also returns the check marks to off.
    EXPECT_FALSE(app.item("hotkey4/KorMultiCheckBox").property("checked").toBool());

    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.shows("No camera connected"));
}

}  // namespace
