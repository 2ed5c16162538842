/*
 * Checks what requests for pan, tilt and zoom become as commands: rounded, limited, slowed down,
 * repeated after a refusal or left out. Requests go in through the camera object or its ptz(), and
 * settled() gathers the commands until no more come, because a write may be held back and follow
 * later.
 */
#include <QElapsedTimer>

#include "connected_camera.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "platform/system/clock.h"

using namespace Webcam;

namespace {

/// The writes up to now and those that were deferred: what comes until a while passes without any.
QStringList settled(ConnectedCamera& camera) {
    QStringList all = camera.commands();
    // Starts with one empty string so that the loop is entered. It is replaced before anything is
    // appended, so it doesn't end up in the result.
    for (QStringList more{""}; !more.isEmpty(); all += more) {
        QTest::qWait(300);
        camera.settle();
        more = camera.commands();
    }
    return all;
}

}  // namespace

TEST(PanTiltZoom, ADraggedZoomSendsTenCommandsASecondAndTheLastValue) {
    ConnectedCamera camera("4c06");
    QElapsedTimer clock;
    clock.start();
    while (clock.elapsed() < 1000) {
        camera->setZoom(1 + 3 * clock.elapsed() / 1000.0);
        QTest::qWait(5);
    }
    camera->setZoom(4);
    // Taken before settled() waits, as that time would raise the limit. After 1003 ms it is 1003 /
    // 100 + 1 = 11 commands.
    const qint64 most = clock.elapsed() / 100 + 1;
    const QStringList commands = settled(camera);
    EXPECT_LE(commands.size(), most);
    EXPECT_EQ(commands.last(), "zoom 400");
    EXPECT_EQ(camera->ptz().zoom(), 4);
}

TEST(PanTiltZoom, CamerasDoNotSlowEachOther) {
    ConnectedCamera camera("4c06");
    CameraKorva other(camera->link().record);
    other.Init();
    // The two zooms follow each other at once, so a pace shared by both objects would hold the
    // second back.
    camera->setZoom(2);
    other.setZoom(3);
    EXPECT_EQ(other.ptz().zoom(), 3);
}

TEST(PanTiltZoom, RoundsAndLimitsTheZoom) {
    ConnectedCamera camera("4c06");
    const std::pair<double, const char*> cases[] = {{1.26, "zoom 130"}, {5, "zoom 400"}, {0.5, "zoom 100"}};
    for (const auto& [factor, command] : cases) {
        camera->setZoom(factor);
        EXPECT_EQ(settled(camera), QStringList(command));
    }
    // The first 2 goes out and 3 has to wait. The second 2 replaces it and equals what was sent,
    // so nothing follows.
    camera->setZoom(2);
    camera->setZoom(3);
    camera->setZoom(2);
    EXPECT_EQ(settled(camera), QStringList("zoom 200")) << "a value that was left again isn't sent late";
    // Each notch adds to the value asked for last, so five of them lead from 2 to 2.5 even while
    // commands are held back.
    for (int notch = 0; notch < 5; ++notch)
        camera->ptz().zoomInByStep(0.1);
    EXPECT_EQ(settled(camera).last(), "zoom 250") << "each notch of a quick wheel counts";
}

TEST(PanTiltZoom, SpeedsGoOutAsTheGimbalTakesThem) {
    ConnectedCamera camera("4c06");
    // Each axis is a direction byte and an amount. The amounts here fit nine per unit plus one,
    // rounded up: 0.3 gives 3.7 and so 04, 0.7 gives 7.3 and so 08, and standstill is 00 01.
    camera->ptz().movePanTiltContinuous(0.3, -0.7);
    EXPECT_EQ(settled(camera), QStringList("A22 ff040108")) << "0.4 and -0.8";
    camera->ptz().movePanTiltContinuous(0, 0);
    EXPECT_EQ(settled(camera), QStringList("A22 00010001"));
    camera->ptz().addPanTilt(1, 0);
    EXPECT_EQ(settled(camera), QStringList({"A22 ff0a0001", "A22 00010001"})) << "a step ends by itself";
    camera.set({"fail.A22=1"});
    camera->ptz().addPanTilt(1, 0);
    camera.set({"fail.A22=0"});
    const QStringList late = settled(camera);
    EXPECT_GE(late.count("A22 ff0a0001"), 2) << "it isn't lost when the camera refuses for a moment";
    EXPECT_EQ(late.last(), "A22 00010001");

    camera->setMirrorChecked(true);
    camera.commands();
    // By the same sum 50 would give 451 and is cut to ff, while 9 gives 82, which is 0x52. Letting
    // go slows to two thirds first: 6 gives 55, which is 0x37.
    camera->ptz().dragMovePanTilt(50, 9);
    EXPECT_EQ(settled(camera), QStringList("A22 01ffff52")) << "mirrored, and no faster than a byte can say";
    camera->ptz().dragDropTransition();
    const QStringList end = settled(camera);
    EXPECT_EQ(end.first(), "A22 01ffff37") << "-33 and 6";
    EXPECT_EQ(end.last(), "A22 00010001");
}

TEST(PanTiltZoom, HostCamerasMoveAWindow) {
    ConnectedCamera camera("4c05");
    camera->ptz().movePanTiltContinuous(1, 1);
    EXPECT_EQ(settled(camera), QStringList());
    camera->ptz().setHostPTZX(0.25);
    camera->ptz().setHostPTZY(1);
    camera->ptz().setHostPTZ();
    // The second call has the same target and sends nothing. 0.25 * 65535 is 16383.75, which goes
    // out as 3fff, low byte first.
    camera->ptz().setHostPTZ();
    EXPECT_EQ(settled(camera), QStringList("B19 6400ff3fffff1414"));
    EXPECT_TRUE(eventually([&] { return std::abs(camera->ptz().hostPTZY() - 1) < 0.001; }));

    // A report from elsewhere makes the same target worth sending again.
    camera->ptz().hostPositionReported(40000, 40000);
    camera->ptz().setHostPTZX(0.25);
    camera->ptz().setHostPTZY(1);
    camera->ptz().setHostPTZ();
    EXPECT_EQ(settled(camera), QStringList("B19 6400ff3fffff1414")) << "back to where a preset took it from";
}

TEST(PanTiltZoom, DeskViewHasAPitchOfItsOwn) {
    ConnectedCamera camera("4c06");
    camera->setPitch(45);
    // The camera's number counts tenths from 90: (45 - 90) * 10 = -450.
    EXPECT_EQ(camera->ptz().hostPitch(), -450);
    EXPECT_EQ(camera->ptz().pitch(), 45);
    camera.settle();
    camera.set({"fail.A2=1"});
    const platform::clock::Faster faster(100);
    camera->setPitch(80);
    camera.settle();
    EXPECT_EQ(camera->ptz().pitch(), 45);
}

TEST(PanTiltZoom, TheFirstModelComesUpWithItsDeskViewPitch) {
    ConnectedCamera camera("4c01");
    camera->deskViewClicked(CameraKorva::App);
    ASSERT_TRUE(eventually([&] { return camera->deskViewMode(); }));
    camera->setPitch(70);
    camera.settle();
    CameraKorva again(camera->link().record);
    again.Init();
    EXPECT_EQ(again.ptz().pitch(), 70);
    camera.commands();
    again.deskViewClicked(CameraKorva::App);
    QStringList sent;
    EXPECT_TRUE(eventually([&] { return !(sent = camera.commands()).isEmpty(); }));
    // Skips the command's name and 52 bytes of two digits each. 38ff is 0xff38, which is (70 - 90)
    // * 10 = -200.
    EXPECT_EQ(sent.value(0).mid(3 + 2 * 52, 4), "38ff") << "-200, as the camera had it";
}

TEST(PanTiltZoom, AZoomThatCannotBeReadIsOne) {
    ConnectedCamera camera("4c06", {"fail.zoom=1"});
    EXPECT_EQ(camera->ptz().zoom(), 1);
    EXPECT_EQ(camera->ptz().minZoomPercent(), 100);
}

TEST(PanTiltZoom, ResetGoesBackToTheStartOfTheMode) {
    ConnectedCamera camera("4c06");
    camera->setZoom(2);
    settled(camera);
    camera->resetPTZ();
    EXPECT_EQ(settled(camera), QStringList({"A26 0000000000000000", "zoom 100"}));
    camera->autoFramingClicked(CameraKorva::App);
    settled(camera);
    camera->resetPTZ();
    EXPECT_EQ(settled(camera), QStringList("A24 ff7fff7f"));
    camera->overheadShotClicked(CameraKorva::App);
    settled(camera);
    camera->resetPTZ();
    // Pitch -802, roll 0, zoom 100.
    EXPECT_EQ(settled(camera).join("").mid(3 + 2 * 38, 28), "00000000defcffff000000006400");
}
