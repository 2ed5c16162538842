/*
 * Checks how video modes change through clicks, presets and the camera's own reports, and how
 * tracking decides whom to follow. A click gives work to the monitor, which writes to the
 * simulated camera; reports bring the camera's state back. Tests wait for this with settle() or
 * eventually(), or hand a report directly to reports().take() to control its content and age.
 * Those with kNoReports keep the regular reports out of the way. What was sent is compared as
 * text, where A2 carries a mode and A21 the point to follow.
 */
#include "connected_camera.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/preview_situation.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;

namespace {

// A person is given by left, top, width and height as parts of the picture, so this one's centre
// is at 0.2 + 0.2 / 2 = 0.3 and 0.1 + 0.4 / 2 = 0.3.
const char kOnePerson[] = "people=0.2,0.1,0.2,0.4";
// The second and third are equally large, 0.25 by 0.5, and the first is much smaller. Tests that
// take the largest person depend on this tie.
const char kThreePeople[] = "people=0.1,0.1,0.1,0.2;0.25,0.25,0.25,0.5;0.7,0.1,0.25,0.5";

/// The modes that were sent, out of the writes of A2.
QStringList modesIn(const QStringList& commands) {
    QStringList modes;
    for (const QString& command : commands) {
        // The blank in the prefix keeps A21 out. The first byte is the mode in hexadecimal: "A2
        // 04..." gives "4".
        if (command.startsWith("A2 ")) modes.append(QString::number(command.mid(3, 2).toInt(nullptr, 16)));
    }
    return modes;
}

/// A camera whose stream runs and whose picture is shown, in its first second after connecting.
void startPreview(ConnectedCamera& camera) {
    // Both halves are needed: the camera has to stream, and the program has to count the picture
    // as its own.
    camera.set({"streaming=1"});
    camera->preview() = {.previewing = true};
}

}  // namespace

TEST(VideoModes, ButtonsGoThereAndBack) {
    struct Case {
        void (CameraKorva::*clicked)(int);
        VideoMode mode;
    };
    ConnectedCamera camera("4c06");
    for (const Case& button : {Case{&CameraKorva::whiteBoardClicked, VideoMode::WhiteBoard},
                               Case{&CameraKorva::overheadShotClicked, VideoMode::OverheadShot},
                               Case{&CameraKorva::autoFramingClicked, VideoMode::AutoFraming}}) {
        // The expected entry in modesIn(), which returns the modes as decimal text.
        const QString number = QString::number(static_cast<int>(button.mode));
        ((*camera).*button.clicked)(CameraKorva::App);
        camera.settle();
        EXPECT_EQ(camera->modes().mode(), button.mode);
        EXPECT_TRUE(camera.told().contains("requestSetSmartboard"));
        EXPECT_TRUE(camera.events().contains("switch_mode"));
        ((*camera).*button.clicked)(CameraKorva::Hotkey);
        camera.settle();
        EXPECT_EQ(camera->modes().mode(), VideoMode::Normal);
        // Fetched once for both clicks, so it holds the way there and back, such as 4 and 0 for
        // the whiteboard. Signals and events were already fetched after the first click, so the
        // check below sees those of the hotkey.
        EXPECT_EQ(modesIn(camera.commands()), QStringList({number, "0"}));
        EXPECT_FALSE(camera.events().contains("switch_mode")) << "a hotkey reports for itself";
    }
    EXPECT_EQ(camera->defaultTrackMode(), 1);
}

TEST(VideoModes, MayChangeTheHorizontalCorrection) {
    ConnectedCamera camera("4c06", {"B28=01"});
    EXPECT_TRUE(camera->horizontalCorrectionChecked());
    // Changed in the camera and not through the program, so the property can become false only
    // when the program reads the camera again.
    camera.set({"B28=00"});
    camera->autoFramingClicked(CameraKorva::App);
    EXPECT_TRUE(eventually([&] { return !camera->horizontalCorrectionChecked(); }));
    EXPECT_TRUE(camera.told().contains("horizontalCorrectionCheckStateChanged"));
}

TEST(VideoModes, DeskViewCountsWhenTheCameraIsThere) {
    ConnectedCamera camera("4c06", {}, kNoReports);
    camera->deskViewClicked(CameraKorva::App);
    camera.settle();
    // Skips the command's name and blank, then 52 bytes of two digits each. The next two bytes,
    // 3efe with the lower one first, are 0xfe3e or -450 in tenths of a degree.
    EXPECT_EQ(camera.commands().value(0).mid(3 + 2 * 52, 4), "3efe") << "looks down by 45 degrees";
    EXPECT_FALSE(camera->deskViewMode());
    EXPECT_EQ(camera.events(), QStringList("finish_deskview"));
    EXPECT_TRUE(eventually([&] {
        // No regular report comes in this test, so it asks for the mode itself until the camera
        // has arrived.
        camera->modes().updateVideoMode();
        return camera->deskViewMode();
    }));
}

TEST(VideoModes, AFailedEntryIsToldOnce) {
    struct Case {
        void (CameraKorva::*clicked)(int);
        const char* status;
    };
    for (const Case& entry : {Case{&CameraKorva::whiteBoardClicked, "status=3"},
                              Case{&CameraKorva::deskViewClicked, "status=17"}}) {
        SCOPED_TRACE(entry.status);
        ConnectedCamera camera("4c06", {entry.status, "clock=20"});
        ((*camera).*entry.clicked)(CameraKorva::App);
        // told() empties the recorder, so what it returned while waiting is collected here and
        // counted together with the rest.
        QStringList told;
        EXPECT_TRUE(eventually([&] { return (told += camera.told()).contains("enterVideoModeFailed"); }));
        // Leaves time for about three more reports with the same status, which must not tell of
        // the failure again.
        QTest::qWait(3 * kPollInterval);
        EXPECT_EQ((told + camera.told()).count("enterVideoModeFailed"), 1);
    }
}

TEST(VideoModes, ARefusedModeChangesNothingAndIsTold) {
    ConnectedCamera camera("4c06", {"fail.A2=1"});
    {
        // Bound to this block, so the wait for the camera's own change of mode below runs without
        // it.
        const platform::clock::Faster faster(100);
        camera->whiteBoardClicked(CameraKorva::App);
        camera.settle();
    }
    EXPECT_EQ(camera->videoMode(), 0);
    EXPECT_EQ(camera.told().count("showToast"), 1);
    // Mode 5 is the overhead shot. It is set in the camera, so it can reach the program only
    // through a report, which proves that the monitor survived the failure.
    camera.set({"fail.A2=0", "mode=5"});
    EXPECT_TRUE(eventually([&] { return camera->overheadShotMode(); })) << "the camera is still followed";
}

TEST(VideoModes, TheLastOneWantedWinsWhileTheCameraRefuses) {
    ConnectedCamera camera("4c06", {"settling=300"}, kNoReports);
    camera->autoFramingClicked(CameraKorva::App);  // Now it refuses everything for a while.
    // A preset asks for a mode in another way than the buttons do, and must give way to a later
    // click like any other wish.
    camera->monitor().perform({.steps = camera->positions().UsePTZInfo({.video_mode = VideoMode::DeskView})});
    camera->overheadShotClicked(CameraKorva::App);
    camera->whiteBoardClicked(CameraKorva::App);
    camera.settle();
    EXPECT_TRUE(camera->whiteBoardMode());
    // Just the last mode sent is certain: those in between may have been tried or dropped. The
    // refusals on the way are expected and must not reach the user.
    EXPECT_EQ(modesIn(camera.commands()).last(), "4");
    EXPECT_FALSE(camera.told().contains("showToast"));
}

TEST(VideoModes, AnOldReportDoesNotTakeAModeBack) {
    ConnectedCamera camera("4c06");
    camera->whiteBoardClicked(CameraKorva::App);
    camera.settle();
    // The same report is given three times. Marked as stale it is ignored, also the second time;
    // without the mark it ends the whiteboard mode.
    camera->reports().take(VideoMode::Normal, {.connect_flag = 1}, CameraReports::Age::Stale);
    camera->reports().take(VideoMode::Normal, {.connect_flag = 1}, CameraReports::Age::Stale);
    EXPECT_TRUE(camera->whiteBoardMode());
    camera->reports().take(VideoMode::Normal, {.connect_flag = 1});
    EXPECT_FALSE(camera->whiteBoardMode());
}

TEST(VideoModes, ReportsCountOnceTheCameraIsConnected) {
    ConnectedCamera camera("4c06");
    // The mode in the report is the same in the three calls, so the difference comes from the flag
    // and from what was reported before: flags 0, 1 and 1 give modes 0, 0 and 5.
    const auto reported = [&](int connected) {
        camera->reports().take(VideoMode::OverheadShot, {.connect_flag = connected});
        return camera->videoMode();
    };
    EXPECT_EQ(reported(0), 0);
    EXPECT_EQ(reported(1), 0) << "the first one only says so";
    EXPECT_EQ(camera.events(), QStringList("connect_camera"));
    EXPECT_EQ(reported(1), 5);
}

// Mode 7 is already on when the program connects, and it replaces the default of 1 that the
// buttons leave untouched.
TEST(VideoModes, TellAtTheStartWhomTheCameraFollows) {
    ConnectedCamera camera("4c06", {"mode=7"});
    EXPECT_EQ(camera->defaultTrackMode(), VideoModes::Everybody);
}

TEST(VideoModes, AShortReportLeavesTheZoomAlone) {
    ConnectedCamera camera("4c06");
    // 235 is rounded up to 240. The second report has no zoom, and that must not be taken for a
    // zoom of its own.
    camera->reports().take(VideoMode::Normal, {.zoom = 235});
    EXPECT_EQ(camera->ptz().zoomPercent(), 240);
    camera->reports().take(VideoMode::Normal, {});
    EXPECT_EQ(camera->ptz().zoomPercent(), 240);
}

TEST(PersonSelection, FollowsTheOnlyPerson) {
    ConnectedCamera camera("4c06", {kOnePerson});
    startPreview(camera);
    // The user could choose, but with one person there is nothing to choose, so tracking starts
    // without asking.
    camera->people().setUserSeesPeople([] { return true; });
    camera->autoTrackClicked(CameraKorva::App);
    EXPECT_TRUE(eventually([&] { return camera->autoTrackingMode(); }));
    camera.settle();
    // Kept in a variable, since both checks need it and a second call would return nothing. In A21
    // the point is two floats with the lowest byte first: 9a99993e is 0.3.
    const QStringList commands = camera.commands();
    // 0.3, 0.3: the person's centre.
    EXPECT_TRUE(commands.contains("A21 9a99993e9a99993e0000000000000000"))
        << commands.join('\n').toStdString();
    EXPECT_EQ(modesIn(commands), QStringList("1"));
    EXPECT_TRUE(camera.events().contains("track_success"));
    EXPECT_FALSE(camera->gettingTrackObjs() || camera->selectingPerson());

    camera->autoTrackClicked(CameraKorva::App);
    camera.settle();
    EXPECT_EQ(camera->videoMode(), 0);
}

TEST(PersonSelection, LetsTheUserChooseInTheMainWindow) {
    ConnectedCamera camera("4c06", {kThreePeople});
    startPreview(camera);
    camera->people().setUserSeesPeople([] { return true; });
    camera->autoTrackClicked(CameraKorva::App);
    ASSERT_TRUE(eventually([&] { return camera->selectingPerson(); }));
    EXPECT_TRUE(camera->gettingTrackObjs());
    ASSERT_EQ(camera->rects().size(), 3);
    EXPECT_EQ(camera->rects()[1]->property("kind").toInt(), DetectedRect::Candidate);
    EXPECT_FLOAT_EQ(camera->rects()[1]->property("x").toFloat(), 0.25F);
    // While the user chooses, nothing may have been sent to the camera.
    EXPECT_EQ(camera.commands(), QStringList());

    // The click gives the centre and size of the second person: 0.25 + 0.25 / 2 = 0.375 and 0.25 +
    // 0.5 / 2 = 0.5. The answer sent below has two people in it and would open the choice again if
    // it still counted.
    camera->selectRect(DetectedRect::Candidate, 0.375F, 0.5F, 0.25F, 0.5F);
    const uvc::UVCRect person{0.25F, 0.25F, 0.25F, 0.5F};
    emit camera->monitor().gotRect({person, person});  // An answer that was already on its way.
    EXPECT_FALSE(camera->selectingPerson());

    // Two cameras that start at the same moment would both follow: over all of them one may in 500 ms.
    EXPECT_TRUE(eventually([&] {
        camera->selectRect(DetectedRect::Candidate, 0.375F, 0.5F, 0.25F, 0.5F);
        return camera->autoTrackingMode();
    }));
    EXPECT_FALSE(camera->selectingPerson());
}

TEST(PersonSelection, IsOverWhenAPresetIsUsed) {
    ConnectedCamera camera("4c06", {kThreePeople});
    startPreview(camera);
    camera->people().setUserSeesPeople([] { return true; });
    camera->autoTrackClicked(CameraKorva::App);
    ASSERT_TRUE(eventually([&] { return camera->selectingPerson(); }));
    // Nothing waits for the steps here: the choice has to be over as soon as the preset is begun,
    // or the late answer below would bring it back.
    camera->monitor().perform({.steps = camera->positions().UsePTZInfo({})});
    const uvc::UVCRect person{0.25F, 0.5F, 0.25F, 0.5F};
    emit camera->monitor().gotRect({person, person});  // An answer that was already on its way.
    EXPECT_FALSE(camera->selectingPerson());
}

TEST(PersonSelection, TakesTheLargestForWhoCannotChoose) {
    for (const bool byPhone : {false, true}) {
        SCOPED_TRACE(byPhone);
        // Another program has the picture.
        ConnectedCamera camera("4c06", {kThreePeople, "streaming=1"});
        // Two ways of being unable to choose: at the computer the user doesn't see the people, and
        // on the phone the click comes from elsewhere although the main window could show them.
        camera->people().setUserSeesPeople([=] { return byPhone; });
        camera->autoTrackClicked(byPhone ? CameraKorva::H5 : CameraKorva::App);
        EXPECT_TRUE(eventually([&] { return camera->autoTrackingMode(); }));
        // The areas are 0.02, 0.125 and 0.125. The second person's centre is at 0.375 and 0.5; the
        // third would have given 0.825 across.
        EXPECT_FALSE(camera->gettingTrackObjs());
        // 0.375, 0.5: of two equal ones the first.
        EXPECT_TRUE(camera.commands().contains("A21 0000c03e0000003f0000000000000000"));
    }
}

TEST(PersonSelection, WaitsForThePreviewAndForSomebodyToCome) {
    ConnectedCamera camera("4c06", {"people="});
    camera->autoTrackClicked(CameraKorva::App);
    // The click is remembered but the search waits, because no picture is shown yet.
    // startPreview() lets it go on without another click.
    EXPECT_FALSE(camera->gettingTrackObjs());
    startPreview(camera);
    EXPECT_TRUE(eventually([&] { return camera->trackNoFaceHint(); }));
    // Giving up takes effect within the call, for the hint as well as the search, so nothing waits
    // before the check.
    camera->autoTrackClicked(CameraKorva::App);
    EXPECT_FALSE(camera->trackNoFaceHint() || camera->gettingTrackObjs()) << "a second click gives up";

    camera->autoTrackClicked(CameraKorva::App);
    EXPECT_TRUE(eventually([&] { return camera->trackNoFaceHint(); }));
    camera->setPrivacyModeChecked(true);
    EXPECT_FALSE(camera->trackNoFaceHint() || camera->gettingTrackObjs()) << "so does privacy mode";
}

TEST(PersonSelection, GivesWayToTheModeThatIsChosenMeanwhile) {
    ConnectedCamera camera("4c06", {kOnePerson});
    // Without a preview this click stays pending. The whiteboard has to cancel it, or the start of
    // the preview below would begin to track the person.
    camera->autoTrackClicked(CameraKorva::App);
    camera->whiteBoardClicked(CameraKorva::App);
    camera.settle();
    startPreview(camera);
    // The wait is meant to time out. Its 1500 ms cover two looks at intervals of 700 ms.
    EXPECT_FALSE(QTest::qWaitFor([&] { return !camera->whiteBoardMode(); }, 1500))
        << "it looked again after 700 ms";
}

// The area's numbers are in tenths of a degree with the lower byte first: e803 is 1000 and 4c04 is
// 1100, so sideways it runs from 100 to 110 degrees, while the only person is in front of the
// camera.
TEST(PersonSelection, AStartOutsideTheTrackingAreaIsOver) {
    // Enabled, and far to the right.
    ConnectedCamera camera("4c06", {"C31=0100e8034c042c01d4fee8034c042c01d4fe", kOnePerson});
    startPreview(camera);
    camera->autoTrackClicked(CameraKorva::App);
    EXPECT_TRUE(eventually([&] { return camera.told().contains("trackingAreaExceeded"); }));
    EXPECT_FALSE(camera->people().modeChangePending()) << "a preset that tracks would ask whom to follow";
}

// Here d4fe is -300 and 2c01 is 300. The test first asks mayLookAt() directly, then sends a click
// the whole way to see that the same limit stops it.
TEST(PersonSelection, StaysInsideTheTrackingArea) {
    // Enabled, from -30.0 to 30.0 degrees both ways.
    ConnectedCamera camera("4c06", {"C31=0100d4fe2c012c01d4fed4fe2c012c01d4fe"}, kNoReports);
    camera->reports().take(VideoMode::Normal, {.yaw = 0, .pitch = 0, .zoom = 400});
    uvc::UVCTrackAreaInfo area;
    ASSERT_TRUE(camera->link().vendor->GetTrackAreaInfo(area));
    EXPECT_TRUE(camera->people().mayLookAt(area, {0.5F, 0.5F, 0, 0}, true));
    // A yaw of 200 is 20 degrees, which leaves 10 up to the limit. A point near the edge of the
    // picture lies beyond that.
    camera->reports().take(VideoMode::Normal, {.yaw = 200, .pitch = 0, .zoom = 400});
    EXPECT_FALSE(camera->people().mayLookAt(area, {0.9F, 0.5F, 0, 0}, true));
    EXPECT_FALSE(camera->people().mayLookAt(area, {0.6F, 0.5F, 0.6F, 0.2F}, false));
    // Discards earlier signals, so the one found below comes from this click.
    camera.told();
    camera->selectRect(DetectedRect::Candidate, 0.9F, 0.5F);
    camera.settle();
    EXPECT_TRUE(camera.told().contains("trackingAreaExceeded"));
    EXPECT_EQ(camera.commands(), QStringList());
    // The same click follows again, so the one difference is that the camera no longer answers
    // when asked for its area.
    camera.set({"hang.C31=1"});
    camera->selectRect(DetectedRect::Candidate, 0.9F, 0.5F);
    camera.settle();
    EXPECT_TRUE(camera.commands().value(0).startsWith("A21 ")) << "an area that isn't told bounds nothing";
}
