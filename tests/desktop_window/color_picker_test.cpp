/*
 * Tests how the green screen effect gets its key color, by itself or with the pipette, and how the
 * preview follows a change of camera during a call. The fixture shows a green scene and puts a
 * background behind the person. The tests then judge the effect by the pixels of the preview: much
 * green means that the plain screen shows, almost none that the background covers it. Picking
 * needs the plain picture, so the pipette brings the screen back into view, and however picking
 * ends, the background must return. The frames come from a service with a delay, so nearly every
 * change is waited for.
 */
#include <QDeadlineTimer>
#include <QSignalSpy>

#include <opencv2/core.hpp>

#include "controls_fixture.h"
#include "desktop/preview/video_frames.h"
#include "support/tool_process.h"
#include "support/video_call.h"

using namespace Webcam;

namespace {

/// The simulated camera's screen in the light of the upper left corner, and on average.
const QColor kScreenInTheCorner(17, 156, 61), kScreen(19, 173, 67);

// The largest difference in one channel. The two colors above differ by 2, 17 and 6, which gives
// 17, more than the tolerances of 10 and 12 used below. A pick of the average can't pass for the
// corner, nor the other way round.
int farthestChannel(const QColor& a, const QColor& b) {
    return std::max(
        {std::abs(a.red() - b.red()), std::abs(a.green() - b.green()), std::abs(a.blue() - b.blue())});
}

/// The program shows the virtual camera: a person before a green screen, with a background chosen.
class GreenScreenWindow : public testing::Test {
protected:
    void SetUp() override {
        Camsim::tell({"set", app.serial(), "scene=green"});
        ASSERT_TRUE(eventually([&] { return effects().hasVirtualCamera() && app->previewer.previewing(); }));
        app->previewer.setCurFormat("1280x720P30");
        // The green screen must be seen before the background is chosen. Otherwise a picture
        // without green from before the scene changed could pass for the background.
        ASSERT_TRUE(eventually([&] { return !app->previewer.resolutionSwitching() && showsScreen(); }));
        app.scrollTo("backgroundPanel", "Effects");
        app.click("background4");
        app.click("FirstBacngroundVirPop/Got it");
        ASSERT_TRUE(eventually([&] { return showsBackground(); }));
    }
    // Runs even if SetUp failed, and before the program, a member of the fixture, is destroyed.
    void TearDown() override { endPreview(app); }

    VirtualCameraZeruzezera& effects() { return app->virtualCamera; }
    ColorPicker& picker() { return app->virtualCameraFeature.colorPicker(); }

    cv::Mat3b previewed() { return convertQVideoFrameToMat(app.previewed()); }
    /// The share of the preview that is green; negative without a picture that has some light.
    double greenShare() {
        const cv::Mat3b picture = previewed();
        // OpenCV keeps blue, green and red in this order, so index 1 is green. A black picture has
        // no green either and would pass for the background, so it gets -1, which meets neither
        // check below.
        if (picture.empty() || cv::mean(picture)[1] < 60) return -1;
        // Green must exceed both other channels by more than 60. The screen's average has 173
        // against 67 and counts, a beige of 200, 180, 150 doesn't.
        const auto isGreen = [](const cv::Vec3b& bgr) { return bgr[1] > std::max(bgr[0], bgr[2]) + 60; };
        return static_cast<double>(std::count_if(picture.begin(), picture.end(), isGreen)) /
               static_cast<double>(picture.total());
    }
    bool showsScreen() { return greenShare() > 0.4; }
    // Shares from 0.05 to 0.4 count as neither screen nor background, so a half-finished change
    // keeps the tests waiting.
    bool showsBackground() {
        const double share = greenShare();
        return share >= 0 && share < 0.05;
    }

    /// With lower values a jagged rim of the screen would stay around the person, with higher ones skin
    /// fades.
    void expectSoftEdges() {
        // The similarity of 77 that is there before a pick lies outside this range, so the check
        // also shows that the pick has set it.
        EXPECT_TRUE(effects().similarity() >= 8 && effects().similarity() < 40) << effects().similarity();
        EXPECT_TRUE(effects().smoothness() >= 15 && effects().smoothness() < 50) << effects().smoothness();
    }

    /// Without the automatic pick of the first time.
    void switchOn() {
        app->settings.setIsFirstTimeChromaKey(false);
        effects().setChromaKeyEnabled(true);
        app.scrollTo("greenScreenBox", "Effects");
        app.click("greenScreenSettings");
    }
    void takePipette() {
        app.click("takePipette");
        // The effect has to be gone from the preview first, or the pipette would meet the
        // background instead of the screen.
        ASSERT_TRUE(eventually([&] { return showsScreen(); }));
    }

    ControlledProgram app;
};

TEST_F(GreenScreenWindow, FindsTheScreensColourWhenItIsFirstSwitchedOn) {
    effects().setChromaKeyEnabled(true);
    // Picking must have begun by the time the call returns. Otherwise the wait below could end
    // before it started.
    EXPECT_TRUE(picker().picking());
    ASSERT_TRUE(eventually([&] { return !picker().picking(); }));
    EXPECT_LE(farthestChannel(effects().keyColor(), kScreen), 10)
        << effects().keyColor().name().toStdString();
    EXPECT_EQ(std::pair(effects().spill(), effects().edgeEnhancement()), std::pair(30, 20));
    expectSoftEdges();
    EXPECT_TRUE(eventually([&] { return showsBackground(); }));
}

TEST_F(GreenScreenWindow, ThePipetteTakesTheColourUnderItAndAlwaysBringsTheEffectBack) {
    switchOn();
    takePipette();
    app.hover("pipette");
    EXPECT_TRUE(app.shows("pipetteRing"));
    app.screenshot("pipette");
    app.click("pipette", Qt::RightButton);
    EXPECT_TRUE(app.hides("pipette") && eventually([&] { return showsBackground(); }));
    // The key color is still the initial green, so the right click has ended the pipette without
    // taking a color.
    EXPECT_EQ(effects().keyColor(), Qt::green);

    takePipette();
    app.press(Qt::Key_Escape);
    EXPECT_TRUE(app.hides("pipette") && eventually([&] { return showsBackground(); }));

    takePipette();                     // Its button still shows.
    app.click("greenScreenSettings");  // Beside the picture.
    EXPECT_TRUE(app.hides("pipette") && eventually([&] { return showsBackground(); }));

    effects().setEnableManualColorPicking(true);
    ASSERT_TRUE(eventually([&] { return showsScreen(); }));
    // The point lies near the upper left corner, where the screen is darker than on average. The
    // result must match the corner within 12, which the average, 17 away, would miss.
    QTest::mouseClick(&app.window(), Qt::LeftButton, {}, app.item("pipette").mapToScene({20, 40}).toPoint());
    EXPECT_TRUE(eventually([&] { return !picker().picking() && showsBackground(); }));
    EXPECT_LE(farthestChannel(effects().keyColor(), kScreenInTheCorner), 12)
        << effects().keyColor().name().toStdString();
    expectSoftEdges();
}

TEST_F(GreenScreenWindow, ThePipetteTakesNothingOfTheBackgroundAfterTheWindowHung) {
    switchOn();
    takePipette();
    QSignalSpy sampled(&picker(), &ColorPicker::mouseColorPicked);
    // No event is handled meanwhile, and the service ends the pause.
    const Previewer& stream = app->previewer.stream();
    // Sleeping keeps this thread from handling events, as in a window that hangs, until the
    // service has dropped the pause and the plain frame is no longer valid.
    for (const QDeadlineTimer limit(kPatience); stream.plainFrame().isValid() && !limit.hasExpired();)
        QThread::msleep(20);
    picker().munalPickColor(20, 40, 640, 360);
    EXPECT_TRUE(sampled.isEmpty());
    // Now events are handled again between the attempts. The pick is repeated until a plain frame
    // has arrived and gives a color.
    ASSERT_TRUE(eventually([&] {
        picker().munalPickColor(20, 40, 640, 360);
        return !sampled.isEmpty();
    }));
    EXPECT_LE(farthestChannel(sampled[0][0].value<QColor>(), kScreenInTheCorner), 12);
}

TEST_F(GreenScreenWindow, TellsThatABeigeWallIsNoScreenAndChangesNothing) {
    switchOn();
    const auto wall = app.pc().folder() / "wall.png";
    QImage picture(1280, 720, QImage::Format_RGB32);
    picture.fill(QColor(200, 180, 150));
    ASSERT_TRUE(picture.save(QString::fromStdString(wall.string())));
    Camsim::tell({"set", app.serial(), "scene=" + wall.string()});
    // The wall must have reached the preview before the pick starts, or the pick could still find
    // the green screen.
    ASSERT_TRUE(eventually([&] { return greenShare() == 0; }));
    app.click("autoPickColor");
    EXPECT_TRUE(eventually([&] { return !picker().picking(); }));
    EXPECT_TRUE(
        app.shows("No green or blue screen was found. Click its color with the pipette if there is one."));
    app.screenshot("noScreen");
    EXPECT_EQ(std::pair(effects().keyColor(), effects().similarity()), std::pair(QColor(Qt::green), 77));
}

TEST_F(GreenScreenWindow, APickThatFailsOrIsForAnOverlayChangesNothing) {
    switchOn();
    QSignalSpy sampled(&picker(), &ColorPicker::mouseColorPicked),
        forOverlay(&picker(), &ColorPicker::overlayColorPicked);
    // In a view 640 wide the columns run from 0 to 639, so 640 is just outside and must give no
    // color.
    picker().munalPickColor(640, 0, 640, 360);
    EXPECT_TRUE(sampled.isEmpty());
    // With this purpose the color goes out through overlayColorPicked, and the key color must stay
    // as it was.
    effects().setProperty("colorPickPurpose", VirtualCameraZeruzezera::Overlay);
    effects().setEnableManualColorPicking(true);
    app.click("pipette");
    EXPECT_EQ(forOverlay.size(), 1);
    EXPECT_FALSE(picker().picking());

    // An application keeps the service running while the preview has no picture to pick from. A click would
    // give it the time for one.
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    picker().autoPickColor();
    picker().destroyAll();
    app->previewer.closePreview();
    ASSERT_TRUE(eventually([&] { return !picker().picking(); }));
    app->previewer.startPreview();
    EXPECT_TRUE(eventually([&] { return showsBackground(); }));
    EXPECT_EQ(std::pair(effects().keyColor(), effects().similarity()), std::pair(QColor(Qt::green), 77));
    host.end(SIGKILL);
}

TEST(SwitchInMidCall, ThePreviewJoinsTheCallInPlaceOfBlamingAnotherProgram) {
    RunningProgram app({.cameras = {"--camera", "4c06:SN1", "--camera", "4c04:SN2"}});
    ASSERT_TRUE(
        eventually([&] { return app->virtualCamera.hasVirtualCamera() && app->previewer.previewing(); }));
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    bool opened = false;
    // Both connections below end with this object. It is destroyed before the flag above, which
    // the first one writes to.
    const QObject listener;
    QObject::connect(&app->virtualCamera.client(), &VcamClient::requestOpenVirtualCamera, &listener,
                     [&](const QString&, bool, bool isOpened) { opened = isOpened; });
    // The preview has to be part of the call already, so that the change of camera happens in the
    // middle of it.
    ASSERT_TRUE(
        eventually([&] { return opened && app->previewer.isVirtual() && app->previewer.previewing(); }));

    QStringList told;
    QObject::connect(&app->previewer, &CameraPreviewer::previewStreamMainDescChanged, &listener,
                     [&] { told << app->previewer.previewStreamMainDesc(); });
    app->cameras.setCameraIdx(1 - app->cameras.cameraIdx());
    // The old picture must be gone at once. Otherwise the next wait would be met by it and prove
    // nothing about the new camera.
    ASSERT_FALSE(app->previewer.previewing()) << "still the other camera's picture";
    EXPECT_TRUE(eventually([&] { return app->previewer.isVirtual() && app->previewer.previewing(); }));
    // The list has gathered each message since the change, so even one that showed only briefly
    // would be found.
    EXPECT_FALSE(told.contains("video_screen_occupy"));
    host.end(SIGKILL);
    endPreview(app);
}

}  // namespace
