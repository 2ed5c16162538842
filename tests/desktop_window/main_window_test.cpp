/*
 * Drives the whole program against simulated cameras and checks how its main window, toolbar, tray
 * menu and question pop-ups work together. Each test starts a RunningProgram of its own, acts
 * through clicks, keys, tray entries, emitted signals or messages to the simulator, and mostly
 * waits for the outcome, because much of it arrives through the event loop. Exact positions rest
 * on a primary screen of 1920 by 1080, and some tests need a second and a small third screen.
 * Helpers pick a tray entry, start a recording, and tell whether an action ends the program.
 */
#include <QMenu>
#include <QScreen>
#include <QSignalSpy>

#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/path_helper.h"
#include "desktop/shell/system_tray_icon.h"
#include "foundation/files.h"
#include "support/running_program.h"

using namespace Webcam;

namespace {

/// Runs the event loop as the program does; true when the action has ended it with 0.
bool endsProgram(const std::function<void()>& action) {
    // The program's own end is queued, and of two in one turn of the loop the last one counts.
    QTimer goesOn;
    // Exit code 1 means that the program was still running when the time was up. The timer is
    // local, so if the action ends the loop first, it is destroyed on return and can't end a later
    // loop.
    goesOn.callOnTimeout([] { QCoreApplication::exit(1); });
    QTimer::singleShot(0, [&] {
        action();
        // Started after the action, so that the time the action itself takes isn't counted in the
        // 200 ms.
        goesOn.start(std::chrono::milliseconds(200));
    });
    return QCoreApplication::exec() == 0;
}

SystemTrayIcon& trayOf(RunningProgram& app) {
    return *app->engine.rootObjects().first()->findChild<SystemTrayIcon*>();
}

void chooseInTray(RunningProgram& app, const QString& text) {
    const QList<QAction*> entries = trayOf(app).contextMenu()->actions();
    // Entries are found by their shown text, so a caller must use the language the program runs
    // in. The action is triggered directly, without opening the menu.
    const auto entry = std::ranges::find(entries, text, &QAction::text);
    ASSERT_NE(entry, entries.end()) << text.toStdString();
    (*entry)->trigger();
}

void record(RunningProgram& app) {
    // Waiting for an idle recorder lets a test record twice in a row: the first recording must be
    // finished before the next starts. A failed ASSERT leaves just this helper, and the calling
    // test goes on.
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing() && app->previewer.recorderIdle(); }));
    app->previewer.startRecording();
    ASSERT_TRUE(eventually([&] { return app->previewer.recorderState() == RecorderState::Recording; }));
}

TEST(MainWindow, UnfoldsForACameraAndFoldsWithoutOne) {
    RunningProgram app;
    // This is the middle of a 1920 by 1080 screen: (1920 - 1320) / 2 = 300 and (1080 - 724) / 2 =
    // 178.
    EXPECT_EQ(app.window().geometry(), QRect(300, 178, 1320, 724));
    EXPECT_EQ(app.window().minimumSize(), QSize(1240, 696));
    EXPECT_EQ(app.item("bottomBar").height(), 128);
    EXPECT_EQ(app.item("rightPanel").width(), 280);
    EXPECT_TRUE(app.shows("TopBarWin/Toolbar"));

    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.hides("bottomBar"));
    EXPECT_TRUE(app.hides("rightPanel"));
    EXPECT_TRUE(app.hides("TopBarWin/Toolbar"));
}

TEST(MainWindow, ComesBackAsItWasLeft) {
    RunningProgram app({.cameras = {}});
    app.window().resize(1400, 800);
    app.click("Maximize");
    ASSERT_TRUE(app.shows("Restore"));
    // Minimizing a maximized window must not lose that state: the tray brings it back maximized,
    // not at its normal size.
    app.click("TopBarWin/Minimize");
    EXPECT_EQ(app.window().visibility(), QWindow::Minimized);
    chooseInTray(app, "Show main window");
    EXPECT_EQ(app.window().visibility(), QWindow::Maximized);
    app.restart();
    EXPECT_EQ(app.window().visibility(), QWindow::Maximized);
    // The normal size set before maximizing has to survive both the maximizing and the restart.
    app.click("Restore");
    EXPECT_TRUE(eventually([&] { return app.window().size() == QSize(1400, 800); }));

    // One value is too large and one too small, so both limits are tried in one start: 5000 is cut
    // to the screen's 1920, and 10 is raised to the minimum height of 696.
    app->settings.setMainWindowWidth(5000);
    app->settings.setMainWindowHeight(10);
    app.restart();
    EXPECT_EQ(app.window().visibility(), QWindow::Windowed);
    EXPECT_EQ(app.window().size(), QSize(1920, 696)) << "within the screen and the least size";
}

TEST(MainWindow, ClosesAsTheSettingsSayAndAsksWhileRecording) {
    RunningProgram app;
    EXPECT_FALSE(endsProgram([&] { app.window().close(); })) << "the system's request only puts it away";
    const auto isMinimized = [&] { return app.window().visibility() == QWindow::Minimized; };
    EXPECT_TRUE(eventually(isMinimized)) << "no tray here would bring it back";
    trayOf(app).onActivated(QSystemTrayIcon::Trigger);
    EXPECT_TRUE(eventually([&] { return !isMinimized(); })) << "a panel of Linux tells of a click only so";

    // With close type 0 the window's own button puts it away; with type 1, set below, it quits,
    // unless a recording makes it ask first.
    app->settings.setCloseWindowType(0);
    EXPECT_FALSE(endsProgram([&] { app.click("TopBarWin/Close"); }));
    EXPECT_TRUE(eventually(isMinimized));
    chooseInTray(app, "Show main window");

    app->settings.setCloseWindowType(1);
    record(app);
    EXPECT_FALSE(endsProgram([&] { app.click("TopBarWin/Close"); }));
    app.screenshot("exit");
    // The question is still open here. Once the recording ends by other means it has to withdraw
    // by itself.
    app->previewer.stopRecording();
    EXPECT_TRUE(app.hides("ExitRecordingApplicationPop/Quit the program")) << "nothing is left to ask about";
    record(app);
    // The window is hidden first, so the question can be seen only if asking also shows the window
    // again.
    app.window().hide();
    EXPECT_FALSE(endsProgram([&] { chooseInTray(app, "Quit the program"); }))
        << "asks, in the window that it brings back";
    EXPECT_EQ(app->previewer.recorderState(), RecorderState::Recording);
    EXPECT_TRUE(endsProgram([&] { app.click("ExitRecordingApplicationPop/Quit the program"); }));
    // endsProgram ends just the event loop; the program object still lives, so the test can wait
    // for the recorder to come to rest and go on using the program.
    EXPECT_TRUE(eventually([&] { return app->previewer.recorderState() == RecorderState::Idle; }));

    EXPECT_TRUE(endsProgram([&] { chooseInTray(app, "Quit the program"); }));
    EXPECT_FALSE(trayOf(app).isVisible());
    // The close button can be clicked only in a shown window. With no recording, close type 1 now
    // quits without a question.
    chooseInTray(app, "Show main window");
    EXPECT_TRUE(endsProgram([&] { app.click("TopBarWin/Close"); }));
}

TEST(MainWindow, ClosedItLeavesTheCameraDarkUnlessItRecords) {
    RunningProgram app;
    app->settings.setCloseWindowType(0);
    // Asks the simulator instead of the program, so it tells whether the camera really streams and
    // not what the program believes.
    const auto films = [&] {
        return Camsim::tell({"state", app.serial()}).find("\"streaming\": true") != std::string::npos;
    };
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    app.click("TopBarWin/Close");
    EXPECT_TRUE(eventually([&] { return !films(); }));
    EXPECT_FALSE(trayOf(app).recording());
    chooseInTray(app, "Show main window");

    record(app);
    app.click("TopBarWin/Close");
    // Same close button and same setting as before, but a running recording needs the picture, so
    // the stream goes on and the tray shows that it records.
    EXPECT_TRUE(trayOf(app).recording());
    // The time is compared as text, which relies on its zero-padded digits.
    ASSERT_TRUE(eventually([&] { return app->previewer.recordingTime() >= "00:02"; }));
    // The spy is made before the recording is stopped, so that a quick end can't be missed.
    QSignalSpy saved(&app->previewer, &CameraPreviewer::recordFinished);
    chooseInTray(app, "Stop video recording");
    chooseInTray(app, "Show toolbar");
    EXPECT_TRUE(app.toolbar().isVisible()) << "the recording has ended, and is only being saved";
    QObject& notice = *app.window().findChild<QObject*>("savedNotice");
    // With one millisecond the notice would be gone almost at once if its time ran while the main
    // window is away.
    notice.setProperty("timeoutMs", 1);
    EXPECT_TRUE(eventually([&] { return saved.size() == 1 && !films(); }));
    // A second notice of the same length serves as a clock: when it has gone, the first would have
    // gone too, had its time been running.
    app.evaluate("Views.notify('green', { milliseconds: 1 })");
    EXPECT_TRUE(eventually([&] { return app.evaluate("Views.notices.count") == 0; }));
    EXPECT_EQ(notice.property("show"), true) << "nobody has seen it yet";
    EXPECT_FALSE(trayOf(app).recording());
}

TEST(MainWindow, SaysWhereTheRecordingIsThatTheLastRunCouldNotEnd) {
    // The preparation runs before the program starts and leaves what an interrupted run leaves: a
    // film and a recording.txt that holds its path.
    RunningProgram app({.prepare = [](const ScratchPc& pc, AppSettings&) {
        pc.write("cut.mp4", std::string(100'000, ' '));
        files::replace((PathHelper::GetAppLocalDataDir() + "/recording.txt").toStdString(),
                       (pc.folder() / "cut.mp4").string());
    }});
    EXPECT_TRUE(app.shows("NoticePop/The last recording was cut off"));
    app.screenshot("cut_off");
    app.click("NoticePop/Got it");
    // The notice is for one start only; a second start must not report the same film again.
    app.restart();
    EXPECT_FALSE(app.find("NoticePop"));
}

TEST(MainWindow, AsksBeforeAnythingEndsARecording) {
    RunningProgram app({.cameras = {"--camera", "4c06", "--camera", "4c05"}});
    record(app);
    app->cameras.SwitchUIMode();  // As the hotkey does.
    app.click("ExitRecordingToolbarPop/Cancel");
    app.click("DefCameraCombo");
    // Rows count from 0, so this asks for the second camera. After Cancel the index must still be
    // 0 and the recording must go on.
    app.click("cameraRow1");
    app.click("exitRecordingCamera/Cancel");
    EXPECT_EQ(app->cameras.cameraIdx(), 0);
    EXPECT_EQ(app->previewer.recorderState(), RecorderState::Recording);
    // The same request as a click on the row, sent as a signal. This time it is confirmed, and the
    // camera changes.
    emit app->cameras.cameraRequested(1);
    app.click("exitRecordingCamera/OK");
    EXPECT_EQ(app->cameras.cameraIdx(), 1);

    // The chosen camera is unplugged, so the remaining one takes over and records. When the chosen
    // one returns it must not be switched to, since that would end the recording without a
    // question.
    const std::string chosen = app.camera().serialNum().toStdString();
    Camsim::tell({"unplug", chosen});
    ASSERT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
    record(app);
    Camsim::tell({"plug", chosen});
    ASSERT_TRUE(eventually([&] { return app->cameras.cameraSize() == 2; }));
    EXPECT_NE(app.camera().serialNum().toStdString(), chosen) << "the one that records is in use now";

    // With two cameras, 1 minus the current index is the other one, whichever place the returned
    // camera got in the list.
    emit app->cameras.cameraRequested(1 - app->cameras.cameraIdx());
    ASSERT_TRUE(app.shows("exitRecordingCamera"));
    // The question is about changing to this very camera, so it loses its point and closes when
    // the camera goes.
    Camsim::tell({"unplug", chosen});
    EXPECT_TRUE(app.hides("exitRecordingCamera"));
}

TEST(MainWindow, AnswersTheMenuAlsoWhenItIsClickedBeforeAllIsLoaded) {
    QTimer hand;
    bool clicked = false;
    // The timer has an interval of 0 and is started before the program is made, so it fires in
    // each turn of the event loop during the start and clicks as soon as the button exists in an
    // exposed window.
    hand.callOnTimeout([&] {
        for (QWindow* window : QGuiApplication::topLevelWindows()) {
            if (clicked || window->objectName() != "mainWin" || !window->isExposed()) continue;
            for (const QQuickItem* button : window->findChildren<QQuickItem*>()) {
                if (clicked || button->property("text") != "Menu") continue;
                // Set before the click, because mouseClick processes events and this callback
                // could otherwise run again inside it and click twice.
                clicked = true;
                const QPoint middle = button->mapToScene(button->boundingRect().center()).toPoint();
                QTest::mouseClick(window, Qt::LeftButton, {}, middle);
            }
        }
    });
    hand.start(0);
    const RunningProgram app({.cameras = {}});
    EXPECT_TRUE(clicked);
    EXPECT_TRUE(app.shows("DefSoftwareSettingList"));
}

TEST(MainWindow, HelpOpensThePageOfTheCamera) {
    RunningProgram app({.cameras = {"--camera", "4c06"}, .prepare = [](const ScratchPc& pc, AppSettings&) {
                            pc.write("pc/services.ini",
                                     "[all]\nhelp=https://h\nproduct_code_vzt3_gimbal=g3\n");
                        }});
    const auto askForHelp = [&] {
        app.click("TopBarWin/Menu");
        app.screenshot("menu");
        app.click("DefSoftwareSettingList/Help");
    };
    askForHelp();
    Camsim::tell({"unplug", app.serial()});
    // The hidden panel is the sign that the program has noticed the unplugging; asking for help
    // sooner could still open the camera's page.
    ASSERT_TRUE(app.hides("rightPanel"));
    app->settings.setCurLanguage("Chinese-Simplified");
    askForHelp();
    // With the camera the page carries g3, the code from services.ini. Without one the general
    // support page opens, and the Chinese language adds the cn part.
    EXPECT_EQ(app.desktopRequests().toStdString(),
              "open https://h/support/supportdetail?name=g3\nopen https://h/cn/support/product-support\n");
}

TEST(MainWindow, TellsTheCameraOfEachPress) {
    RunningProgram app;
    QSignalSpy presses(&app.camera(), &CameraKorva::handleGlobalMouseChanged);
    app.click("TopBarWin");
    app.press(Qt::Key_A);
    app.click("TopBarWin/Menu");
    // Two clicks and one key press give two signals: a key doesn't count as a press here.
    EXPECT_EQ(presses.size(), 2);
}

TEST(MainWindow, GivesTheKeyboardBackToTheButtonWhoseMenuCloses) {
    RunningProgram app;
    for (const char* view : {"mirrorMenu", "trackingButton/modeMenu"}) {
        QQuickItem& button = app.item(view);
        // The focus comes with the reason that Tab gives, as for a user without a mouse. After
        // Escape it must be on this button again, or that user would lose their place.
        button.forceActiveFocus(Qt::TabFocusReason);
        app.press(Qt::Key_Return);
        ASSERT_TRUE(app.shows("BarPopup"));
        app.press(Qt::Key_Escape);
        EXPECT_TRUE(eventually([&] { return button.hasActiveFocus(); })) << view;
    }
}

TEST(MainWindow, ShowsAHighSheetWholeOnASmallScreen) {
    RunningProgram app;
    app.window().setPosition(QGuiApplication::screens().at(2)->geometry().topLeft());
    // On the primary screen the minimum height is 696, so a height below 500 shows that the window
    // has been fitted to the small screen, minimum included.
    ASSERT_TRUE(eventually([&] { return app.window().height() < 500; }));
    app.click("ptzPane/Set pause areas");
    // If the lowest control ends above the window's lower edge, the whole sheet can be reached.
    const QQuickItem& lowest = app.item("Click to take a panorama");
    EXPECT_LT(lowest.mapRectToScene(lowest.boundingRect()).bottom(), app.window().height());
}

TEST(MainWindow, AClickBesideAMenuOnlyClosesIt) {
    RunningProgram app;
    for (const char* menu :
         {"mirrorMenu", "formatMenu", "trackingButton/modeMenu", "TopBarWin/Menu", "remoteButton"}) {
        app.click(menu);
        ASSERT_TRUE(app.shows("CustomPopup")) << menu;
        // The microphone button lies beside the open menu. The click must close the menu and go no
        // further, so the sound stays unmuted.
        app.click("microphoneButton");
        EXPECT_TRUE(app.hides("CustomPopup")) << menu;
        EXPECT_FALSE(app->previewer.muteRecording()) << menu;
    }
    app.click("formatMenu");
    // The opposite case: a click on a row inside the menu keeps it open.
    app.click("FormatPop/Frame rate");
    EXPECT_TRUE(app.find("FormatPop"));
}

TEST(MainWindow, EscapeOrAClickBesideThePictureEndsThePickingOfAColour) {
    RunningProgram app;
    VirtualCameraZeruzezera& effects = app->virtualCamera;
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));  // Its start ends a picking too.
    effects.setEnableManualColorPicking(true);
    // An ordinary key must leave the picking on; only then does the Escape below prove anything.
    app.press(Qt::Key_A);
    EXPECT_TRUE(effects.enableManualColorPicking());
    app.press(Qt::Key_Escape);
    EXPECT_TRUE(eventually([&] { return !effects.enableManualColorPicking(); }));

    effects.setEnableManualColorPicking(true);
    app.click("TopBarWin");
    EXPECT_FALSE(effects.enableManualColorPicking());
}

TEST(MainWindow, ScrollsToWhatTheKeyboardReaches) {
    RunningProgram app;
    app.click("Effects");
    app.item("noEffectTile").forceActiveFocus(Qt::TabFocusReason);
    // Both rectangles are in scene coordinates, so the item can be compared with the panel however
    // far the content is scrolled.
    const auto shown = [](const QQuickItem& item) { return item.mapRectToScene(item.boundingRect()); };
    const QRectF panel = shown(app.item("rightPanel"));
    for (int presses = 0; presses < 25; ++presses) {
        app.press(Qt::Key_Tab);
        // The focused item is read anew at each try, and waiting allows for scrolling that takes a
        // moment.
        EXPECT_TRUE(eventually([&] { return panel.contains(shown(*app.window().activeFocusItem())); }));
    }
}

TEST(MainWindow, AsksOneQuestionAfterTheOther) {
    RunningProgram app;
    record(app);
    chooseInTray(app, "Quit the program");
    ASSERT_TRUE(app.shows("ExitRecordingApplicationPop"));
    chooseInTray(app, "Settings");  // They open under the question.
    // Opened behind another question and closed again before its turn, this one has to drop out of
    // the queue and not appear later.
    app.evaluate("Views.exitSmartFramingPop.open()");
    emit app.camera().ptzCheckResultFailedToast();
    emit app->previewer.promptFPSToLow();
    app.evaluate("Views.exitSmartFramingPop.close()");
    EXPECT_FALSE(app.find("PTZSelfCheckFailedPop") || app.find("FPSToLowPop"));
    app.click("ExitRecordingApplicationPop/Cancel");
    // The waiting notices come in the order they were raised: first the failed self-check, then
    // the low frame rate.
    EXPECT_TRUE(app.shows("PTZSelfCheckFailedPop"));
    EXPECT_FALSE(app.find("FPSToLowPop") || app.find("ExitSmartFramingPop"));
    app.click("PTZSelfCheckFailedPop/Got it");
    EXPECT_TRUE(app.shows("FPSToLowPop"));
    // This question waits behind the open notice. The recording ends before its turn comes, so it
    // must be dropped.
    chooseInTray(app, "Quit the program");
    app->previewer.stopRecording();
    ASSERT_TRUE(eventually([&] { return app->previewer.recorderState() == RecorderState::Idle; }));
    app.click("FPSToLowPop/Got it");
    EXPECT_TRUE(app.hides("FPSToLowPop"));
    EXPECT_FALSE(app.find("ExitRecordingApplicationPop")) << "nothing is left to ask about";

    // Three reports with two different reasons: the repeated one is shown once, so two clicks on
    // "Got it" empty the queue.
    for (const char* reason : {"video_record_error", "recording_is_gone", "recording_is_gone"})
        emit app->previewer.recordErrorOccurred(reason);
    for (const char* reason : {"video_record_error", "recording_is_gone"}) {
        EXPECT_TRUE(app.shows("RecordingErrPop/" + app->translator.translateText(reason)));
        app.click("RecordingErrPop/Got it");
    }
    EXPECT_TRUE(app.hides("RecordingErrPop"));

    // These have windows of their own, in the middle of the screen.
    emit app->meetings.viewModel.recordingSaved("/tmp");
    emit app->meetings.viewModel.networkUnavailableOnRecordingStop();
    emit app->meetings.viewModel.recordingReachedMaxDuration({});
    // Three notices are raised at once, and each waits until the one before it is answered, with
    // whichever button.
    ASSERT_TRUE(app.shows("The meeting is saved"));
    EXPECT_FALSE(app.find("There is no network"));
    app.click("Open folder");
    EXPECT_TRUE(app.shows("There is no network"));
    app.click("Got it");
    EXPECT_TRUE(app.shows(app->translator.translateText("airecording.too_long")));
}

TEST(MainWindow, ComesToSayWhatHasFailed) {
    RunningProgram app;
    const std::pair<std::function<void()>, const char*> failures[] = {
        {[&] { emit app->previewer.recordErrorOccurred("video_record_error"); }, "RecordingErrPop"},
        {[&] { emit app.camera().enterVideoModeFailed(VideoModes::WhiteBoardFailed); },
         "WhiteboardModeErrPop"},
        {[&] { emit app.camera().enterVideoModeFailed(VideoModes::DeskViewFailed); }, "DeskviewModeErrPop"},
        {[&] { emit app.camera().trackingAreaExceeded(); }, "NoticePop"}};
    for (const auto& [fail, notice] : failures) {
        // Each round begins with the toolbar, so the main window is away when the failure arrives
        // and has to come back to show the notice.
        app->cameras.ShowToolbar();
        fail();
        EXPECT_TRUE(app.shows(notice)) << notice;
        app.click("MessageBoxBody/Got it");
    }
}

TEST(MainWindow, BackdropFallsBackWhereTheSystemHasNone) {
    RunningProgram app({.cameras = {}});
    QObject& frame = *app.window().findChild<QObject*>("frame");
    // The requested effect isn't kept where it can't be had: reading the property back gives
    // "normal".
    frame.setProperty("effect", "mica");
    EXPECT_EQ(frame.property("effect"), "normal");
    EXPECT_EQ(frame.property("effective"), false);
    EXPECT_EQ(frame.property("useSystemEffect"), false);
}

TEST(Toolbar, TakesTheWindowsPlaceAndGivesItBack) {
    RunningProgram app;
    // Maximized at the start, so that the end of the test can check that the state survives the
    // way through toolbar and tray.
    app.click("Maximize");
    record(app);
    app.click("TopBarWin/Toolbar");
    app.screenshot("ask_toolbar");
    app.click("ExitRecordingToolbarPop/Cancel");
    EXPECT_EQ(app->previewer.recorderState(), RecorderState::Recording);

    int firstWidth = 0;
    // Notes the width at the moment the toolbar first becomes visible. The single shot keeps later
    // showing and hiding from overwriting it.
    QObject::connect(
        &app.toolbar(), &QWindow::visibleChanged, &app.toolbar(), [&] { firstWidth = app.toolbar().width(); },
        Qt::SingleShotConnection);
    app.click("TopBarWin/Toolbar");
    app.click("ExitRecordingToolbarPop/OK");
    EXPECT_EQ(firstWidth, app.toolbar().width()) << "some desktops don't show what grows then";
    EXPECT_EQ(app->cameras.curUIMode(), UserInterface::Toolbar);
    EXPECT_TRUE(app->cameras.showToolWin() && !app.window().isVisible());
    EXPECT_TRUE(eventually([&] { return app->previewer.state() == PreviewState::PreviewClosed; }));
    EXPECT_NEAR(app.toolbar().geometry().center().x(), 960, 2);
    // QRect::bottom() is the last row inside the rectangle, so 1079 is the lower edge of a screen
    // 1080 high.
    EXPECT_EQ(app.toolbar().geometry().bottom(), 1079);

    // Without a camera the toolbar gives way to the main window; when the camera returns, the
    // toolbar takes its place again.
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(eventually([&] { return app.window().isVisible() && !app.toolbar().isVisible(); }));
    Camsim::tell({"plug", app.serial()});
    EXPECT_TRUE(eventually([&] { return !app.window().isVisible() && app.toolbar().isVisible(); }));

    app.click("ToolbarSections/Close");
    EXPECT_EQ(app->cameras.curUIMode(), UserInterface::SystemTray);
    EXPECT_FALSE(app->cameras.showToolWin() || app.toolbar().isVisible());
    EXPECT_TRUE(eventually([&] { return app.window().visibility() == QWindow::Minimized; }))
        << "no tray here would bring a window back";
    // The window is shown here by the window system and not through the program's own commands;
    // the mode has to follow it.
    app.window().showMaximized();
    EXPECT_TRUE(eventually([&] { return app->cameras.curUIMode() == UserInterface::MainWindow; }));
    chooseInTray(app, "Show toolbar");
    app.click("ToolbarSections/Show main window");
    EXPECT_EQ(app.window().visibility(), QWindow::Maximized);
    EXPECT_TRUE(eventually([&] { return app->previewer.state() == PreviewState::Previewing; }));
}

TEST(Toolbar, OpensOnePopupAtATimeWhereTheScreenHasRoom) {
    RunningProgram app;
    app->cameras.SwitchUIMode();
    app.click("toolbarMoreSettings");
    // Looked up at each call, since the pop-up has a window of its own that may differ after it is
    // reopened.
    const auto picture = [&] { return app.item("PictureSettingComponent").window(); };
    // The toolbar is at the bottom of the screen, so the pop-up opens above it.
    EXPECT_LT(picture()->geometry().bottom(), app.toolbar().y());

    app.click("ToolbarSections/Gesture control");
    EXPECT_TRUE(app.hides("PictureSettingComponent"));
    EXPECT_TRUE(app.shows("GestureOptions"));
    // A second click on the same button closes its pop-up and doesn't reopen it.
    app.click("ToolbarSections/Gesture control");
    EXPECT_TRUE(app.hides("GestureOptions"));
    app.item("ToolbarSections/Gesture control").forceActiveFocus();
    QTest::keyClick(&app.toolbar(), Qt::Key_Return);
    QWindow* const gestures = app.item("GestureOptions").window();
    // The key goes to the pop-up's own window, which must handle Escape itself.
    QTest::keyClick(gestures, Qt::Key_Escape);
    EXPECT_TRUE(app.hides("GestureOptions"));

    // Ten pixels from the top there is no room above, so the pop-up goes below and its arrow moves
    // to its upper half.
    app.toolbar().setY(10);
    app.click("toolbarMoreSettings");
    EXPECT_GT(picture()->y(), app.toolbar().geometry().bottom());
    EXPECT_EQ(picture()->property("arrowOnTopHalf"), true);

    // Closes the open pop-up, so that the next click works out its place anew for the toolbar in
    // mid-screen.
    app.click("toolbarMoreSettings");
    app.toolbar().setY(510);
    app.click("toolbarMoreSettings");
    EXPECT_FALSE(picture()->geometry().intersects(app.toolbar().geometry())) << "neither side had room";
}

TEST(Toolbar, NumbersThePresetsAndUsesThem) {
    RunningProgram app;
    for (int i = 0; i < 4; ++i)
        app.evaluate("Webcam.PresetSceneManager.add()");
    app->cameras.ShowToolbar();
    // The newest preset stands on the left: 04 before 01.
    EXPECT_LT(app.item("PresetRow/04").mapToScene({}).x(), app.item("PresetRow/01").mapToScene({}).x());
    app.click("PresetRow/02");
    EXPECT_TRUE(eventually([&] { return app.item("PresetRow/02").property("checked").toBool(); }));
    EXPECT_EQ(app.item("PresetRow/04").property("checked"), false);

    const QPointF arrow = app.item("Show fewer presets").mapToGlobal(QPointF());
    app.click("Show fewer presets");
    // Of four presets the short row drops 01, the oldest, and keeps 02.
    EXPECT_TRUE(app.hides("PresetRow/01"));
    EXPECT_TRUE(app.shows("PresetRow/02"));
    // The toolbar gets narrower, but the arrow must stay where it is on the screen, so that a
    // second click undoes the first.
    EXPECT_EQ(app.item("Show all presets").mapToGlobal(QPointF()), arrow) << "the pointer is still there";

    Camsim::tell({"set", app.serial(), "privacy=1"});
    ASSERT_TRUE(eventually([&] { return app.camera().privacyModeChecked(); }));
    app.click("PresetRow/03");
    EXPECT_TRUE(app.window().isVisible()) << "where the user is asked about privacy mode";
}

TEST(Toolbar, MovesTheViewOfACameraWithoutAGimbal) {
    RunningProgram app({.cameras = {"--camera", "4c05"}});
    app->cameras.setShowToolWin(true);
    EXPECT_TRUE(app.toolbar().isVisible());
    app->cameras.ShowToolbar();

    app->controls.ptz().setZoom(2);
    const QRect place = app.toolbar().geometry();
    // Hovering opens the panel but must not move or resize the toolbar.
    app.hover("PTZZeruzezera/" + app->translator.translateText("ptz_joystick"));
    app.screenshot("view_panel", app.item("hostView").window());
    EXPECT_EQ(app.toolbar().geometry(), place) << "the pointer only passed by";
    app.drag("hostView", {28, 0});
    // A drag of 28 pixels over a width of 224 is 0.125, so the position goes from 0.5 to about
    // 0.625. Writing 28.0 keeps the division from being done in whole numbers, which would give 0.
    EXPECT_NEAR(app.evaluate("Webcam.PtzZeruzezera.hostPTZX").toDouble(), 0.5 + 28.0 / 224, 0.02);
}

TEST(MainWindow, ComesIntoViewWhenTheProgramIsStartedOnceMore) {
    RunningProgram app;
    // Leaves just a corner of 20 by 20 pixels on a 1920 by 1080 screen.
    app.window().setPosition(1900, 1060);
    app->onOtherStart({});
    EXPECT_TRUE(app.window().screen()->geometry().contains(app.window().geometry()));
}

TEST(Toolbar, AndMainWindowFollowEachOtherToAnotherScreen) {
    RunningProgram app;
    const QRect second = QGuiApplication::screens().at(1)->geometry();
    app->cameras.ShowToolbar();
    // Dragged by its divider, the toolbar lands on the second screen, and the main window must
    // then open there too.
    app.drag("ToolbarSections/divider", {1500, -600});
    ASSERT_TRUE(second.contains(app.toolbar().geometry().center()));
    app->cameras.ShowMainWindow();
    EXPECT_TRUE(second.contains(app.window().geometry())) << "also on a small screen";
    ASSERT_EQ(app.toolbar().screen()->geometry(), second);
    // The recording is needed for the pause button, which then shares the narrow bar with the
    // meeting button; the two must not overlap.
    record(app);
    const auto placeOf = [&](const char* name) {
        const QQuickItem& button = app.item(name);
        return button.mapRectToScene(button.boundingRect());
    };
    EXPECT_LE(placeOf("meetingButton").right(), placeOf("pauseButton").left());
    app.screenshot("small_screen");
    const QRect smallest = QGuiApplication::screens().at(2)->geometry();
    app.window().setPosition(smallest.topLeft());
    EXPECT_TRUE(eventually([&] { return smallest.contains(app.window().geometry()); }));
    EXPECT_LE(placeOf("meetingButton").right(), placeOf("pauseButton").left());
    app.screenshot("smallest_screen");

    app.window().setPosition(100, 100);
    // Now the main window leads: the toolbar must have followed it back to the primary screen
    // before it is shown there.
    ASSERT_TRUE(eventually([&] { return app.toolbar().screen() == QGuiApplication::primaryScreen(); }));
    app->cameras.ShowToolbar();
    EXPECT_EQ(app.toolbar().geometry().bottom(), 1079);
}

}  // namespace
