/*
 * Drives the running program through its preview area with simulated cameras and checks what the
 * user then sees. A test starts its own program, changes the camera with app.set or Camsim::tell,
 * acts through clicks, keys or signals, and then looks for words and items by name or reads what
 * reached the camera. The picture, the camera and the views change in their own time, so many
 * steps that later ones build on are ASSERTs, which end the test early.
 */
#include <QSignalSpy>

#include "camera_views.h"
#include "desktop/common/computations.h"
#include "platform/system/clock.h"
#include "support/full_disk.h"

using namespace Webcam;

namespace {

TEST(PreviewArea, PlaysItsEntranceToTheEndAndSaysThatNoCameraIsThere) {
    RunningProgram app({.cameras = {}, .entrance = true});
    EXPECT_TRUE(eventually([&] { return app.evaluate("previewer.coldStartPlayed").toBool(); }));
    EXPECT_TRUE(app.hides("Entrance"));
    EXPECT_TRUE(app.shows("PreviewMask/No camera connected"));
}

TEST(PreviewArea, LetsTheUserChooseAmongThreePeople) {
    ProgramWithPicture app;
    // Each group is one person as left, top, width and height in fractions of the picture. The
    // third has its centre at 0.75 + 0.125 / 2 = 0.8125 and 0.5 + 0.25 / 2 = 0.625, the numbers
    // expected in the command below.
    app.set("people=0.1,0.3,0.1,0.2;0.4,0.3,0.2,0.3;0.75,0.5,0.125,0.25");
    app.click("trackingButton");
    EXPECT_TRUE(app.shows("Click the person to track"));
    app.click("photoButton");
    const double saved = app.item("savedNotice").mapToScene({}).y();
    EXPECT_LT(saved, app.item("Click the person to track").mapToScene({}).y())
        << "it would move when that goes";

    // A slow click: the camera reports its people anew between press and release.
    QQuickItem& third = app.item("person2");
    const QPoint place = third.mapToScene(third.boundingRect().center()).toPoint();
    // The spy watches from before the press, and wait() runs the event loop until another report
    // comes. Without that report in between this would be a plain quick click. Only the point is
    // used afterwards, not the item, as new rectangles may have changed what stands there.
    QSignalSpy reported(&app.camera(), &CameraKorva::rectsChanged);
    QTest::mousePress(&app.window(), Qt::LeftButton, {}, place);
    ASSERT_TRUE(reported.wait());
    QTest::mouseRelease(&app.window(), Qt::LeftButton, {}, place);

    ASSERT_TRUE(app.entersMode(VideoMode::AutoTracking));
    EXPECT_THAT(app.commands(), testing::HasSubstr("A21 0000503f0000203f")) << "its centre, 0.8125 and 0.625";
    EXPECT_TRUE(app.hides("Click the person to track"));
    EXPECT_TRUE(app.hides("person0"));
}

TEST(PreviewArea, LetsTheUserChooseWithoutAPictureOnADarkGround) {
    ProgramWithPicture app;
    app.set("people=0.1,0.3,0.1,0.2;0.4,0.3,0.2,0.3;0.75,0.5,0.125,0.25");
    app.click("previewButton");
    ASSERT_TRUE(app.shows("The preview is off"));
    Camsim::tell({"busy", app.serial()});
    app.click("trackingButton");
    EXPECT_TRUE(app.shows("person0"));
    EXPECT_TRUE(app.hides("PreviewMask")) << "its words would show through";

    // Backtab goes to the item just before the microphone button in the focus chain, which has to
    // be the last person. Space then picks it, and the command must be the same as for the click
    // in the test above.
    app.item("microphoneButton").forceActiveFocus();
    app.press(Qt::Key_Backtab);
    app.press(Qt::Key_Space);
    ASSERT_TRUE(app.entersMode(VideoMode::AutoTracking));
    EXPECT_THAT(app.commands(), testing::HasSubstr("A21 0000503f0000203f"))
        << "the last one, by the keyboard";
    EXPECT_TRUE(app.hides("person0"));
    // The chosen item is hidden by now, yet the focus must keep its place in the chain: one Tab
    // leads on to the microphone button.
    app.press(Qt::Key_Tab);
    EXPECT_EQ(app.window().activeFocusItem(), &app.item("microphoneButton"));
}

TEST(PreviewArea, SaysThatThePictureHasFailedAndTriesAgain) {
    ProgramWithPicture app;
    {
        const platform::clock::Faster clock(10);
        app.set("hang.stream=1");
        ASSERT_TRUE(app.shows("No picture comes from the camera"));
    }
    app.set("hang.stream=0");
    // The reference is kept while the notice goes, so the button must stay the same object as well
    // as stay in place.
    const QQuickItem& button = app.item("Try again");
    const QPoint place = button.mapToScene({}).toPoint();
    EXPECT_TRUE(app.hides("Notice"));
    EXPECT_EQ(button.mapToScene({}).toPoint(), place)
        << "it must not leave the pointer that is on its way to it";
    app.click("Try again");
    EXPECT_TRUE(app.hasPicture());
    EXPECT_TRUE(app.hides("PreviewMask"));

    app.click("previewButton");
    EXPECT_TRUE(app.shows("The preview is off"));
    EXPECT_FALSE(app.find("Try again"));
}

TEST(PreviewArea, SaysHowThePictureComesBackFromAProgramThatNobodyKnows) {
    ProgramWithPicture app;
    app.click("previewButton");
    ASSERT_TRUE(app.shows("The preview is off"));
    Camsim::tell({"busy", app.serial()});
    app.click("previewButton");
    EXPECT_TRUE(app.shows("The picture comes back when you close that program or turn off its video."));
    Camsim::tell({"free", app.serial()});
    EXPECT_TRUE(app.hasPicture());
}

TEST(PreviewArea, SaysBesideItsNoticesAndOnTheButtonsThatThereIsNoPicture) {
    ProgramWithPicture app;
    app.click("photoButton");
    ASSERT_TRUE(app.shows("savedNotice"));
    app.click("previewButton");
    const auto placeOf = [&](const QString& view) {
        const QQuickItem& item = app.item(view);
        return item.mapRectToScene(item.boundingRect());
    };
    const QRectF words = placeOf("PreviewMask/The preview is off");
    EXPECT_FALSE(words.intersects(placeOf("savedNotice")));
    for (const char* button : {"photoButton", "recordButton", "formatMenu"}) {
        app.hover(button);
        EXPECT_TRUE(app.shows("CustomToolTip/The preview is off")) << button;
        // Moving to another control takes the tooltip away before the next turn. Otherwise the
        // words left from one button could pass for those of the next.
        app.hover("mirrorMenu");
        EXPECT_TRUE(app.hides("CustomToolTip/The preview is off"));
    }
}

TEST(PreviewArea, LetsTheUserLeaveAFormatThatBringsNoPicture) {
    ProgramWithPicture app;
    {
        const platform::clock::Faster clock(10);
        app.set("hang.stream=1");
        ASSERT_TRUE(app.shows("Try again"));
    }
    // The stream may run again from here, but Try again isn't clicked: choosing another format has
    // to bring the picture by itself.
    app.set("hang.stream=0");
    app.click("formatMenu");
    app.click("resolutions/720p");
    EXPECT_TRUE(app.hasPicture());
    EXPECT_TRUE(app.shows("formatMenu/720p30"));
}

TEST(PreviewArea, AsksBeforeTheWheelTakesTheZoomFromTheCamera) {
    ProgramWithPicture app;
    app.set("people=0.4,0.3,0.2,0.3");
    app.camera().setProperty("aiZoomChecked", true);
    app.click("trackingButton");
    ASSERT_TRUE(app.entersMode(VideoMode::AutoTracking));

    app.turnWheel();
    EXPECT_TRUE(app.shows("ExitSmartFramingPop"));
    // Read once the question is up: until it is answered, no zoom may have gone to the camera.
    EXPECT_TRUE(app.writes("zoom").isEmpty());
}

TEST(PreviewArea, TellsOfAFailedPhotoWithoutOfferingAFolder) {
    ProgramWithPicture app;
    const FullDisk full(1000);
    app.click("photoButton");
    EXPECT_TRUE(
        app.shows("The photo couldn't be saved. Check the folder for photos and the free disk space."));
    EXPECT_FALSE(app.find("savedNotice"));
}

TEST(PreviewArea, TellsOfAMicrophoneThatIsGoneOnlyUntilItIsBack) {
    RunningProgram app({.cameras = {"--camera", "4c06", "--camera", "4c05"}});
    const QString notice = app->translator.translateText("microphone_replaced");
    ASSERT_TRUE(eventually([&] { return app->microphones.audioDevices().size() == 2; }));
    app->microphones.setAudioDeviceIndex(0);
    // The test doesn't assume which camera index 0 belongs to. A device's id contains the serial
    // of its camera, so if the first serial isn't in it, the second camera is the one to unplug.
    const bool isFirst = app->microphones.selectedDevice().id.find(app.serial()) != std::string::npos;
    const std::string& itsCamera = app.serial(isFirst ? 0 : 1);
    app.evaluate("Views.softwareSettings.open()");  // The notice waits until it can be read.
    Camsim::tell({"unplug", itsCamera});
    ASSERT_TRUE(app.shows(notice));
    Camsim::tell({"plug", itsCamera});
    EXPECT_TRUE(app.hides(notice));
}

TEST(PreviewArea, TellsInWordsWhatAFormatDoesToTheSound) {
    ProgramWithPicture app;
    emit app->previewer.vertical4k30SupportAudioMode(Helper::Get4K30AudioModeTip(false, true, 1));
    EXPECT_TRUE(app.shows("The video size has changed, back to wide sound"));
}

TEST(PreviewArea, ShowsThePictureOfACameraThatIsStillBeingRead) {
    ProgramWithPicture app;
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.shows("PreviewMask/No camera connected"));
    app.set("delay=100");  // All that is read takes some seconds.
    Camsim::tell({"plug", app.serial()});
    // The mask says Connecting at first, then leaves as the picture comes, and the words move to
    // the notices. cameras.camera() is still null at that point, so nothing that shows the picture
    // may depend on it.
    EXPECT_TRUE(app.shows("PreviewMask/Connecting"));
    EXPECT_TRUE(app.hides("PreviewMask"));
    EXPECT_TRUE(app->previewer.previewing());
    EXPECT_TRUE(app.shows("PreviewNotices/Connecting"));
    EXPECT_FALSE(app->cameras.camera());
    // Made while the picture already runs, so it counts only what happens as the reading ends. A
    // single change would mean that the stream was switched again.
    const QSignalSpy states(&app->previewer, &CameraPreviewer::resolutionSwitchingChanged);
    app.set("delay=0");
    EXPECT_TRUE(app.hides("Connecting"));
    EXPECT_TRUE(app->cameras.camera());
    EXPECT_TRUE(app.hasPicture());
    EXPECT_EQ(states.count(), 0) << "the stream goes on";
}

TEST(PreviewArea, AsksForPatienceWhileTheCameraRestarts) {
    ProgramWithPicture app;
    // The restart has to be announced before the camera goes. A loss without it is shown as no
    // camera, as in the test above.
    emit app->cameras.cameraRestart();
    Camsim::tell({"unplug", app.serial()});
    ASSERT_TRUE(eventually([&] { return !app->cameras.camera(); }));
    EXPECT_TRUE(app.shows("The camera is restarting. Please wait."));
    EXPECT_FALSE(app.find("NoCamera"));

    Camsim::tell({"plug", app.serial()});
    ASSERT_TRUE(app.hasPicture());
    app->cameras.setCameraInitFailed(true);
    app.click("ConnectionAbnormalPop/Got it");
    EXPECT_FALSE(app->cameras.cameraInitFailed());
}

}  // namespace
