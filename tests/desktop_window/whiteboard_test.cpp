/*
 * Drives the running program through its controls and checks how the smart whiteboard finds a
 * board, crops the picture to it and lets go of it again. A test usually paints boards on a wall
 * and hands that image to the simulated camera as its scene. It then chooses the smart kind, which
 * starts a scan, and reads the outcome from the preview, the stored corners or the state the
 * camera reports. The black margins around a cropped board give its proportions, so these tell
 * which board is shown. Scans and pictures arrive later than the clicks that cause them, hence the
 * waiting with eventually before most checks.
 */
#include <QImage>
#include <QSignalSpy>

#include "controls_fixture.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/preview/video_frames.h"
#include "desktop/virtual_camera/backgrounds/builtin_backgrounds.h"
#include "effects/whiteboard/wboard_detector.h"
#include "support/drawn_board.h"
#include "support/video_call.h"
#include "support/virtual_camera.h"
#include "support/watched_call.h"
#include "vcam/whiteboard_file.h"

using namespace Webcam;

namespace {

/// A program with the virtual camera installed, whose preview runs.
class SmartWhiteboard : public testing::Test {
protected:
    explicit SmartWhiteboard(std::vector<std::string> cameras = {"--camera", "4c06"})
        : app(std::move(cameras)) {}

    void SetUp() override {
        // The format can only be chosen once the preview runs, so this wait comes first. A failed
        // assertion here keeps the test body from running.
        ASSERT_TRUE(
            eventually([&] { return app->virtualCamera.hasVirtualCamera() && app->previewer.previewing(); }));
        // The painted walls are 1280 by 720 too, so shares of the wall turn into the same pixels
        // in the picture. The tests begin after the switch, when no picture of the old size is
        // due.
        app->previewer.setCurFormat("1280x720P30");
        ASSERT_TRUE(eventually([&] { return !app->previewer.resolutionSwitching(); }));
    }
    void TearDown() override { endPreview(app); }

    SmartWhiteboardSurface& surface() { return app->whiteboard.surface(); }
    // It is -1 from the start of a scan until its result, then the number of boards found. A 0
    // therefore means that the scan is over and found none.
    int count() { return surface().property("smartWhiteCount").toInt(); }
    void chooseSmartKind() {
        app.click("whiteboardButton/modeMenu");
        app.click("whiteboardKind1");
    }
    /// Lets the camera see a wall with these boards.
    void showBoards(const std::vector<DrawnBoard::Corners>& boards) {
        cv::Mat wall = DrawnBoard::wall({1280, 720});
        for (const auto& shares : boards)
            DrawnBoard().hang(wall, DrawnBoard::scaled(shares, wall.size()));
        const std::string file = app.pc().folder() / "wall.png";
        // QImage borrows the pixels of the matrix, which has to live until the save is done.
        // Without a given line length it expects lines padded to four bytes; 1280 * 3 = 3840 needs
        // no padding. BGR888 is OpenCV's channel order.
        ASSERT_TRUE(QImage(wall.data, wall.cols, wall.rows, QImage::Format_BGR888).save(file.c_str()));
        app.set("scene=" + file);
    }

    cv::Mat previewed() { return convertQVideoFrameToMat(app.previewed()); }
    /// The width over the height of what isn't black in the preview; 0 without a picture.
    double shownProportions() {
        cv::Mat grey = previewed();
        if (grey.empty()) return 0;
        cv::cvtColor(grey, grey, cv::COLOR_BGR2GRAY);
        // Values up to 12 count as black, which leaves room for noise in the margins. A square
        // board fills 720 by 720 pixels of the picture and gives 1; a board of 2:1 fills 1280 by
        // 640 and gives 2.
        const cv::Size2d lit = cv::boundingRect(grey > 12).size();
        return lit.empty() ? 0 : lit.aspectRatio();
    }
    // The tolerance is narrow enough to keep apart the proportions used here: 0.86, 1, 1.6, 1.78
    // and 2.
    [[nodiscard]] bool comesToShow(double proportions) {
        return eventually([&] { return std::abs(shownProportions() - proportions) < 0.04; });
    }
    /// Whether it holds after some more pictures.
    bool aWhileLater(const std::function<bool()>& holds) {
        // The spy counts from its construction, so pictures shown earlier don't help. The
        // condition is looked at once, after at least 31 new pictures, which catches a state that
        // holds at first and is then lost.
        const QSignalSpy pictures(&app->previewer, &CameraPreviewer::updateVideoFrame);
        return eventually([&] { return pictures.size() > 30; }) && holds();
    }
    /// A board is brighter than the wall.
    double shownBrightness() { return cv::mean(previewed())[0]; }
    // Reads the file anew at each call, so the tests see what was saved and not what the window
    // holds.
    korva::vcam::WhiteboardFile stored() {
        const auto* const model = static_cast<SmartWhiteBoard*>(surface().smartWhiteBoardSingleton());
        return korva::vcam::ReadWhiteboardFile(model->GetRectanglesJsonPath().toStdString()).content;
    }
    void screenshot(const QString& name) { app.screenshot(name, app.item("useBoard").window()); }

    static constexpr double kPlain = 16.0 / 9;
    // Corners are shares of the picture, clockwise from the top left, so index 2 is the bottom
    // right. The width is 0.3375 * 1280 = 432 pixels and the height 0.6 * 720 = 432, a square.
    static inline const DrawnBoard::Corners kSquare{
        {0.05f, 0.2f}, {0.3875f, 0.2f}, {0.3875f, 0.8f}, {0.05f, 0.8f}};
    // 0.45 * 1280 = 576 by 0.4 * 720 = 288 pixels, twice as wide as high. It doesn't overlap the
    // square, so both can hang on one wall.
    static inline const DrawnBoard::Corners kWide{{0.5f, 0.3f}, {0.95f, 0.3f}, {0.95f, 0.7f}, {0.5f, 0.7f}};

    ControlledProgram app;
};

TEST_F(SmartWhiteboard, TheRoomsBoardIsOfferedScannedAgainAndUsed) {
    app.camera().setZoom(2.5);
    // The reported zoom is in hundredths, so 2.5 becomes 250. Choosing the smart kind has to bring
    // it back to 100.
    ASSERT_TRUE(eventually([&] { return app.number("zoom") == 250; }));
    chooseSmartKind();
    ASSERT_TRUE(app.shows("ScannedBoards/pin"));
    EXPECT_EQ(count(), 1);
    EXPECT_EQ(app.number("zoom"), 100);
    EXPECT_TRUE(eventually([&] { return app.camera().modes().mode() == VideoMode::SmartWhiteBoard; }));
    // The room's board is wider than high but narrower than the picture, so margins are left at
    // its sides.
    EXPECT_TRUE(eventually([&] { return shownProportions() > 1 && shownProportions() < kPlain - 0.05; }));
    screenshot("whiteboard_found");

    app->settings.setEnableGlobalHotkey(true);
    app->hotkeys.setHotkeyEnabled(Hotkey::Whiteboard, true);
    app->hotkeys.onHotkeyTriggered(Hotkey::Whiteboard);
    EXPECT_TRUE(app.camera().smartWhiteMode()) << "hotkeys rest while the window is open";

    app.click("rescan");
    EXPECT_EQ(count(), -1);
    ASSERT_TRUE(eventually([&] { return count() == 1; }));
    // The board hangs in the left half of the room. Had the cropped picture been scanned, the
    // board would lie in its middle and its right edge beyond 0.5: with proportions of 1.5, at 0.5
    // + 1.5 / 1.78 / 2 = 0.92.
    EXPECT_LT(stored().rectangles.at(0).at(2).x, 0.5)
        << "it has scanned the room, not the board that was shown";

    app.click("useBoard");
    EXPECT_TRUE(app.hides("useBoard"));
    EXPECT_TRUE(app.camera().smartWhiteMode());
    // Using the board brings up this notice, which is dismissed before the button is clicked again
    // to end the mode.
    app.click("FirstBacngroundVirPop/Got it");
    app.click("whiteboardButton");
    EXPECT_TRUE(comesToShow(kPlain));
    EXPECT_TRUE(eventually([&] { return !app.camera().smartWhiteMode(); }));
}

TEST_F(SmartWhiteboard, TheUserPicksAnotherBoardAndMovesItsCorners) {
    showBoards({kSquare, kWide});
    chooseSmartKind();
    ASSERT_TRUE(eventually([&] { return count() == 2; }));
    // The order in which the boards are found isn't fixed. The left edges are at 0.05 and 0.5, so
    // 0.3 tells which came first, and all later expectations depend on it.
    const bool squareFirst = stored().rectangles.at(0).at(0).x < 0.3;
    ASSERT_TRUE(comesToShow(squareFirst ? 1 : 2));

    app.hover("ScannedBoards");
    QQuickItem& thumbnail = app.item("ScannedBoards");
    // At 320 pixels the thumbnail is a quarter of the picture. The square's middle is then at
    // 0.21875 * 320 = 70 and the wide board's at 0.725 * 320 = 232, which gives the places to
    // click; 90 is half the height.
    ASSERT_EQ(thumbnail.width(), 320);
    QTest::mouseClick(thumbnail.window(), Qt::LeftButton, {},
                      thumbnail.mapToScene({squareFirst ? 230.0 : 70.0, 90}).toPoint());
    EXPECT_EQ(stored().select, 1);
    EXPECT_TRUE(comesToShow(squareFirst ? 2 : 1));
    screenshot("whiteboard_two");

    const auto before = stored();
    app.click("adjustCorners");
    EXPECT_TRUE(comesToShow(kPlain));
    // Corners 2 and 3 are the lower ones. The picture in the window is 360 pixels high, so 36
    // pixels move them by 0.1.
    app.drag("corner2", {0, 36});
    app.drag("corner3", {0, 36});
    app.click("useBoard");
    EXPECT_NEAR(stored().rectangles.at(1).at(2).y, before.rectangles.at(1).at(2).y + 0.1, 0.004);
    EXPECT_EQ(stored().rectangles.at(0).at(2).y, before.rectangles.at(0).at(2).y);
    // The chosen board has become 0.1 higher. The wide one now measures 576 by 360 pixels, which
    // is 1.6; the square one 432 by 504, which is 0.857.
    EXPECT_TRUE(comesToShow(squareFirst ? 2 * 0.4 / 0.5 : 0.6 / 0.7));
}

TEST_F(SmartWhiteboard, TheCornersArePlacedInThePlainPictureAndTheBoardOutlastsADeletedBackground) {
    Look room;
    // The leading colons reach the support function, which the fixture's member of the same name
    // would hide. The look of the untouched room is taken before any effect is on, as the later
    // comparisons need it.
    ASSERT_TRUE(eventually([&] { return (room = ::previewed(app)).detail > 0; }));
    VirtualCameraZeruzezera& effects = app->virtualCamera;
    effects.appendFiles({QUrl::fromLocalFile(builtinThumbnailFile(4))});
    app->previewer.setVirtual(true);
    chooseSmartKind();
    ASSERT_TRUE(app.shows("ScannedBoards/pin"));
    app.click("adjustCorners");
    // While corners are placed the user needs the sharp room, although a background is set. An
    // application that uses the virtual camera must not get that sharp room meanwhile.
    EXPECT_TRUE(eventually([&] { return ::previewed(app).isSharp(room); }));
    screenshot("whiteboard_corners");
    EXPECT_FALSE(lookOf(seenByAnApplication(app)).isSharp(room)) << "others see the background";

    app.click("useBoard");
    const auto showsBoard = [&] { return shownProportions() < kPlain - 0.05; };
    ASSERT_TRUE(eventually([&] { return showsBoard() && effects.pauseBackRed(); }));
    // The background is deleted while the board has it paused. The board has to stay for further
    // pictures, and the room must not come back sharp when the mode ends.
    effects.removeCustomReplace(effects.currentBackgroundId());
    EXPECT_TRUE(aWhileLater(showsBoard));
    app.click("whiteboardButton");
    EXPECT_TRUE(eventually([&] { return ::previewed(app).isBlurred(room); }));
}

TEST_F(SmartWhiteboard, AnOverlayIsNoBoard) {
    showBoards({});
    app->previewer.setVirtual(true);
    cv::Mat3b picture(800, 1200);
    // The board covers the whole picture, which also sets every pixel of the matrix; its
    // constructor leaves them undefined.
    DrawnBoard().withTags().hang(picture,
                                 DrawnBoard::scaled({{0, 0}, {1, 0}, {1, 1}, {0, 1}}, picture.size()));
    const std::string file = app.pc().folder() / "overlay.png";
    ASSERT_TRUE(QImage(picture.data, 1200, 800, QImage::Format_BGR888).save(file.c_str()));
    ASSERT_TRUE(comesToShow(kPlain));
    const double wall = shownBrightness();
    app->overlays.controller.setEnabled(true);
    app->overlays.controller.addImageOverlayToCanvas(QString::fromStdString(file), 0.5, 0.5, 0, 0);
    // The brighter preview proves that the overlay with its tagged board is being drawn. Without
    // this wait, a count of 0 might only mean that the overlay came after the scan.
    ASSERT_TRUE(eventually([&] { return shownBrightness() > wall + 3; }));
    chooseSmartKind();
    // Waits for any result and compares afterwards, so a wrongly found board fails at once as a
    // wrong count and not as a timeout.
    ASSERT_TRUE(eventually([&] { return count() >= 0; }));
    EXPECT_EQ(count(), 0);
}

TEST_F(SmartWhiteboard, TheBoardInUseIsMirroredWithThePicture) {
    showBoards({kSquare});
    chooseSmartKind();
    ASSERT_TRUE(comesToShow(1));
    app.click("useBoard");
    ASSERT_TRUE(eventually([&] { return app.camera().modes().mode() == VideoMode::SmartWhiteBoard; }));
    const double board = shownBrightness();
    for (const char* const turn : {"mirrorChecked", "verticallyMirrorChecked"}) {
        // setProperty returns false for a name that isn't a declared property, so a misspelled one
        // can't pass unnoticed. The first mirror stays on during the second round.
        ASSERT_TRUE(app.camera().setProperty(turn, true));
        // The square hangs on the left, from 0.05 to 0.3875. Mirrored, it spans 0.6125 to 0.95, so
        // corners that weren't mirrored too would cut out bare wall, which is darker.
        EXPECT_TRUE(aWhileLater([&] { return std::abs(shownBrightness() - board) < 5; })) << turn;
    }
}

struct SmartWhiteboardOfOneOfTwoCameras : SmartWhiteboard {
    SmartWhiteboardOfOneOfTwoCameras()
        : SmartWhiteboard({"--camera", "4c06:A", "--camera", "4c06:B", "delay=50", "settling=500"}) {}
};

TEST_F(SmartWhiteboardOfOneOfTwoCameras, ComesBackWithItsCamera) {
    // Mirroring is on before the scan, so the crop that comes back has to fit a mirrored picture.
    app.camera().setMirrorChecked(true);
    showBoards({kSquare});
    chooseSmartKind();
    ASSERT_TRUE(comesToShow(1));
    app.click("useBoard");
    ASSERT_TRUE(eventually([&] { return app.camera().modes().mode() == VideoMode::SmartWhiteBoard; }));
    app->cameras.setCameraIdx(1);
    ASSERT_TRUE(comesToShow(kPlain));
    app->cameras.setCameraIdx(0);
    EXPECT_TRUE(comesToShow(1));
}

TEST_F(SmartWhiteboardOfOneOfTwoCameras, IsNotLookedForWithoutItsWindow) {
    app.set("scene=green");
    // Each entry is a way to end the mode while the window is closed. The loop starts the mode
    // afresh for each one.
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"the camera's own stream", [&] { app->previewer.setVirtual(false); }},
        {"a reset", [&] { app->cameras.resetCameraSettings(0); }},
        {"another camera",
         [&] {
             app->cameras.setCameraIdx(1);
             // Going back before camera B is really in use could leave the switch undone, and
             // nothing would have ended the mode.
             ASSERT_TRUE(eventually([&] { return app.camera().serialNum() == "B"; }));
             app->cameras.setCameraIdx(0);
         }},
        {"the program's end", [&] { app.restart(); }}};
    for (const auto& [name, end] : ends) {
        // An earlier round may have left a reset running or the camera still changing. The camera
        // is tested first because the second half uses it.
        ASSERT_TRUE(eventually([&] { return app->cameras.camera() && !app.camera().reset().running(); }))
            << name;
        surface().setIsSmartboard(true);
        ASSERT_TRUE(eventually([&] { return app.number("mode") == 10; })) << name;
        end();
        EXPECT_TRUE(eventually([&] { return app.number("mode") == 0; })) << name;
        EXPECT_FALSE(surface().isSmartboard()) << name;
    }
}

TEST_F(SmartWhiteboard, WithoutABoardTheUserPlacesTheCornersAndTheCameraGetsThem) {
    showBoards({});
    chooseSmartKind();
    app.item("adjustCorners");
    // The hint may appear only once there is a result; while the count is still -1 it has to be
    // absent.
    EXPECT_TRUE(count() >= 0 || !app.find("noBoardHint")) << "the picture wasn't looked at yet";
    ASSERT_TRUE(eventually([&] { return count() == 0; }));
    EXPECT_TRUE(app.shows("noBoardHint"));
    EXPECT_FALSE(app.item("useBoard").isEnabled());
    screenshot("whiteboard_none");

    app.click("adjustCorners");
    // Leaves the adjustment without using it. With no found board to return to, the program has to
    // scan again, and the count comes back to 0.
    surface().setProperty("adjustSmartWhite", false);
    EXPECT_TRUE(surface().enableScanLine()) << "there is none to choose";
    ASSERT_TRUE(eventually([&] { return count() == 0; }));
    app.click("adjustCorners");
    // The picture in the window is 640 pixels wide. Moving one corner 450 pixels to the left
    // spoils the shape, so the board can't be used until the reset.
    app.drag("corner1", {-450, 20});
    EXPECT_TRUE(app.shows("misshapenNotice"));
    EXPECT_FALSE(app.item("useBoard").isEnabled());
    screenshot("whiteboard_misshapen");
    app.click("misshapenNotice/Reset");
    QQuickItem& corner = app.item("corner1");
    const double before = corner.x();
    // Key presses go to the item with the focus. The step to the left is undone by the one to the
    // right, so the corners sent at the end are not affected.
    corner.forceActiveFocus();
    app.press(Qt::Key_Left);
    EXPECT_LT(corner.x(), before);
    app.press(Qt::Key_Right);
    QWindow* const window = app.item("SmartWhiteBoardBox").window();
    // An angle of 120 is one notch of a usual mouse wheel, and it raises the zoom from 100 to 110.
    // sendEvent delivers it before it returns.
    QWheelEvent notch({320, 200}, window->mapToGlobal(QPointF(320, 200)), {}, {0, 120}, {}, {},
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(window, &notch);
    EXPECT_TRUE(eventually([&] { return app.number("zoom") == 110; }));
    // The box measures 400 by 200 pixels, from (120, 80) to (520, 280) in the picture of 640 by
    // 360. The drag moves it to (160, 90) and (560, 290), and its proportions of 2 are what the
    // preview shows next.
    app.drag("SmartWhiteBoardBox", {40, 10});
    app.click("useBoard");
    EXPECT_TRUE(comesToShow(2));

    // 160 / 640 = 0.25, 560 / 640 = 0.875 and 90 / 360 = 0.25. The camera gets the corners from
    // the top left by way of the bottom left, the other way round than the stored ones.
    const float anticlockwise[] = {0.25f, 0.25f, 0.25f, 290.0f / 360, 0.875f, 290.0f / 360, 0.875f, 0.25f};
    // The eight floats are compared as raw bytes in memory order, 32 bytes or 64 hex digits.
    const QByteArray corners(reinterpret_cast<const char*>(anticlockwise), sizeof anticlockwise);
    EXPECT_THAT(app.writes("A2").last().toStdString(),
                testing::HasSubstr("0800" + corners.toHex().toStdString()));
}

TEST_F(SmartWhiteboard, LeavingBringsBackTheZoomAndThePausedBlur) {
    app.camera().setZoom(2.5);
    app->virtualCamera.setEnableBlurred(true);
    app->previewer.setVirtual(true);
    showBoards({kSquare});
    chooseSmartKind();
    ASSERT_TRUE(comesToShow(1));
    // The blur is paused and not switched off, as the end of the test shows when it returns by
    // itself.
    EXPECT_FALSE(app->virtualCamera.isBlurred());

    app.click("closeWhiteboard");
    EXPECT_TRUE(app.hides("useBoard"));
    EXPECT_TRUE(eventually([&] { return app.number("mode") == 0 && app.number("zoom") == 250; }));
    EXPECT_TRUE(comesToShow(kPlain));
    EXPECT_TRUE(eventually([&] { return app->virtualCamera.isBlurred(); }));
}

TEST_F(SmartWhiteboard, TheBoardInUseOutlastsTheService) {
    showBoards({kSquare});
    chooseSmartKind();
    ASSERT_TRUE(comesToShow(1));
    app.click("useBoard");

    // The spy has to exist before the preview closes, or the signal could be missed. Waiting for
    // it makes sure that the service has ended and the board is restored in a new run.
    const QSignalSpy ended(&app->virtualCamera.client(), &VcamClient::notifyVirtualNoRunning);
    app->previewer.closePreviewByUser();
    ASSERT_TRUE(eventually([&] { return !ended.isEmpty(); }));
    app->previewer.openPreviewByUser();
    ASSERT_TRUE(comesToShow(1));
}

TEST_F(SmartWhiteboard, PrivacyEndsASetUpButNotTheBoardInUse) {
    app.set("scene=green");
    chooseSmartKind();
    ASSERT_TRUE(app.shows("noBoardHint"));
    app.set("privacy=1");
    ASSERT_TRUE(app.hides("useBoard"));
    app.set("privacy=0");
    // The set-up is gone for good: the end of privacy doesn't bring the mode back.
    ASSERT_TRUE(eventually([&] { return !app.camera().smartWhiteMode(); }));

    showBoards({kSquare});
    surface().setIsSmartboard(true);
    surface().smartWhiteBoardClicked(true);
    ASSERT_TRUE(comesToShow(1));
    app.click("useBoard");
    app.set("privacy=1");
    // The proportions have to leave 1 first. Otherwise the last check could be met by a picture
    // from before privacy.
    ASSERT_TRUE(eventually(
        [&] { return app.camera().privacyModeChecked() && std::abs(shownProportions() - 1) > 0.1; }));
    app.set("privacy=0");
    EXPECT_TRUE(comesToShow(1));
}

TEST_F(SmartWhiteboard, WhatTakesTheCameraAwayClosesTheWindow) {
    // Unplugging comes last, since the other rounds need the camera.
    const std::pair<const char*, std::function<void()>> causes[] = {
        {"another mode", [&] { app.camera().deskViewClicked(CameraKorva::App); }},
        {"the camera's own stream", [&] { app->previewer.setVirtual(false); }},
        {"privacy", [&] { app.set("privacy=1"); }},
        {"unplugging", [&] {
             Camsim::tell({"unplug", app.serial()});
         }}};
    for (const auto& [name, cause] : causes) {
        // The round before may have left privacy on, which would keep the window from opening.
        if (app.camera().privacyModeChecked()) app.camera().setPrivacyModeChecked(false);
        surface().setIsSmartboard(true);
        surface().smartWhiteBoardClicked(true);
        ASSERT_TRUE(app.shows("useBoard")) << name;
        cause();
        EXPECT_TRUE(app.hides("useBoard")) << name;
        EXPECT_FALSE(surface().property("startScan").toBool()) << name;
    }
}

TEST_F(SmartWhiteboard, ItAsksForThePreviewAndForTheEndOfPrivacy) {
    app->previewer.closePreviewByUser();
    chooseSmartKind();
    app.click("PreviewopenPop/Got it");
    EXPECT_FALSE(app.camera().smartWhiteMode());

    app->previewer.openPreviewByUser();
    app.set("privacy=1");
    ASSERT_TRUE(eventually([&] { return app.camera().privacyModeChecked(); }));
    chooseSmartKind();
    // Leaving privacy carries on with the set-up that was asked for, without a second choice in
    // the menu.
    app.click("ExitprivacyPop/Leave");
    EXPECT_TRUE(app.shows("ScannedBoards"));
}

TEST_F(SmartWhiteboard, TheToolbarStartsItUnlessAnotherProgramHasTheCamera) {
    app->cameras.ShowToolbar();
    Camsim::tell({"busy", app.serial()});
    app.click("toolbarWhiteboard/expand");
    app.click("whiteboardKind1");
    app.screenshot("whiteboard_occupied", app.item("CustomMessageBoxComponent").window());
    app.click("CustomMessageBoxComponent/Got it");
    EXPECT_FALSE(app->settings.enableWhiteboardGuide());

    Camsim::tell({"free", app.serial()});
    // The camera has to be dark first, so that the click below is what starts it.
    ASSERT_TRUE(eventually([&] { return !app.state()["streaming"].toBool(); }));
    app.click("toolbarWhiteboard");
    ASSERT_TRUE(app.shows("ScannedBoards"));
    app.click("useBoard");
    const auto isDark = [&] { return !app.state()["streaming"].toBool(); };
    EXPECT_TRUE(eventually(isDark)) << "nobody sees the picture";
    // With the service gone, the call that follows has to start everything anew. This is where
    // pictures of the room could slip in before the board.
    ASSERT_TRUE(eventually([] { return !serviceRuns(); }));
    {
        // The call lasts until the end of this block. After it nobody watches, and the camera has
        // to go dark again.
        const WatchedCall call(app.pc());
        EXPECT_TRUE(eventually([&] {
            return call.soFar().all > 150 && call.soFar().fresh > 1 && app.state()["streaming"].toBool();
        }));
        EXPECT_EQ(call.soFar().withWall, 0) << "a call that begins now has the board, not the room";
    }
    EXPECT_TRUE(eventually(isDark));
    app.click("toolbarWhiteboard");
    EXPECT_TRUE(eventually([&] { return app.number("mode") == 0; }));
    // Ending the mode must not have woken the camera.
    EXPECT_TRUE(isDark());
}

TEST_F(SmartWhiteboard, TheTagsOfTheSimulatedBoardAreFoundWhereTheyArePainted) {
    // The outer corners of the tags on the board, carried into the picture as the painter does.
    DrawnBoard::Corners truth;
    // Top left, bottom left, bottom right, top right: the detector's order, as the corners are
    // compared index by index.
    for (const cv::Point2f side : {cv::Point2f(-1, -1), {-1, 1}, {1, 1}, {1, -1}}) {
        // The slanted board in units of half the width. At the top left, along is -0.758 and x is
        // -0.758 / 0.932 = -0.8135, so the corner lies at 640 - 520.6 = 119.4 across and 360 - 640
        // * 0.388 * 1.073 = 93.5 down.
        const float along = side.x * 0.718f - 0.04f;
        const float x = along / (1 + 0.09f * along);
        truth.emplace_back(640 + 640 * x, 360 + 640 * side.y * 0.388f * (1 - 0.09f * x));
    }
    app.set("scene=board");
    DrawnBoard::Corners corners;
    EXPECT_TRUE(eventually([&] {
        cv::Mat grey = previewed();
        if (grey.empty()) return false;
        cv::cvtColor(grey, grey, cv::COLOR_BGR2GRAY);
        float aspectRatio = 0;
        return vexa::WBoardDetector().Detect(grey, corners, aspectRatio);
    }));
    // The largest error in a single coordinate counts; it has to stay below 1.44 pixels.
    EXPECT_LT(cv::norm(corners, truth, cv::NORM_INF), 0.002 * 720);
}

}  // namespace
