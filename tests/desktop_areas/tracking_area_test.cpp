/*
 * Checks the tracking area's limits, first as plain arithmetic on TrackArea and then through the
 * editor in the running program. The arithmetic tests cover how edges map to stored angles for
 * each mounting and how far apart opposite edges stay. The editor tests follow the camera's
 * record: its editing flag is set while the page is open, mirroring is off meanwhile, and both
 * have to be restored however the page ends. Angles are in tenths of a degree.
 */
#include <QSignalSpy>

#include "areas_program.h"
#include "desktop/camera/device/camera_link.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;

namespace {

// The order matters: the mounting test below takes the first two as the edges across and the last
// two as those up and down.
constexpr AreaEdge kEdges[] = {AreaEdge::Left, AreaEdge::Right, AreaEdge::Top, AreaEdge::Bottom};

uvc::UVCTrackAreaInfo storedIn(CameraKorva& camera) {
    uvc::UVCTrackAreaInfo record;
    EXPECT_TRUE(camera.link().vendor->GetTrackAreaInfo(record));
    return record;
}

TEST(TrackArea, ShowsAndStoresItsEdgesByTheMounting) {
    // The first four angles serve the rotations 0 and 2, the last four 1 and 3. For rotation 1 the
    // left edge is the stored bottom, -740, and the top edge is the stored left with its sign
    // turned, 710. For rotation 2 the left edge is the stored right, 620, turned to -620.
    const uvc::UVCTrackAreaInfo record{true, false, -610, 620, 630, -640, -710, 720, 730, -740};
    const GimbalAngles position{11, 22};
    struct Case {
        std::array<int, 4> edges;  // In the order of kEdges.
        int across, up;
    };
    const Case rotations[] = {{{-610, 620, 630, -640}, 11, 22},
                              {{-740, 730, 710, -720}, 22, -11},
                              {{-620, 610, 640, -630}, -11, -22},
                              {{-730, 740, 720, -710}, -22, 11}};
    for (int rotation = 0; rotation < 4; ++rotation) {
        for (std::size_t i = 0; i < 4; ++i) {
            SCOPED_TRACE(testing::Message() << "rotation " << rotation << ", edge " << i);
            TrackArea area{record, rotation};
            auto expected = rotations[rotation].edges;
            // Puts the position on the edge and reads the angle back, which must give the edge's
            // own angle in every mounting.
            EXPECT_EQ(area.angleAt(kEdges[i], area.onEdge(kEdges[i], position)), expected[i]);
            // Moving one edge to the position must change that edge alone. In rotation 1 the pitch
            // 22 counts across and the yaw 11 counts as -11 upwards. A new area is built for each
            // edge, so no earlier move shows.
            area.moveEdge(kEdges[i], position);
            expected[i] = i < 2 ? rotations[rotation].across : rotations[rotation].up;
            for (std::size_t other = 0; other < 4; ++other)
                EXPECT_EQ(area.angleOf(kEdges[other]), expected[other]);
        }
    }
}

TEST(TrackArea, KeepsOppositeEdgesTenDegreesApart) {
    TrackArea area;
    area.reset();
    // After a reset the bottom is at -300, so the top may come down to -200, and -201 is put back
    // by one. The left edge stops at 900 below a right edge at 1000. With rotation 1 the top edge
    // is limited by the yaw instead, and the pitch is left as it is.
    EXPECT_EQ(area.nearestAllowed(AreaEdge::Top, {5, -200}), (GimbalAngles{5, -200}));
    EXPECT_EQ(area.nearestAllowed(AreaEdge::Top, {5, -201}), (GimbalAngles{5, -200}));
    EXPECT_EQ(area.nearestAllowed(AreaEdge::Left, {901, 7}), (GimbalAngles{900, 7}));
    area.rotation = 1;
    EXPECT_EQ(area.nearestAllowed(AreaEdge::Top, {351, 0}), (GimbalAngles{350, 0}));
}

TEST(TrackingAngles, TheUserIsGuidedAndPlacesAnEdge) {
    AreasProgram app;
    app->settings.setEnableReportData(true);
    QSignalSpy events(&app->events, &EventTracker::reported);
    app.camera().setMirrorChecked(true);
    app.choose("Tracking angles");
    EXPECT_TRUE(app.shows("Mirroring is off while you set the angles"));
    EXPECT_TRUE(eventually([&] { return !app.camera().mirrorChecked(); }));
    EXPECT_TRUE(storedIn(app.camera()).editing);

    app.click("Use tracking angles");
    app.click("Next");
    app.click("Got it");
    EXPECT_FALSE(app->settings.enableTrackRegionGuide());
    EXPECT_TRUE(eventually([&] { return app.angles().videoSurface()->videoFrame().isValid(); }));

    app.click("leftMargin/Edit");
    app.turnTo({-423, 50});
    app.press(Qt::Key_Return);
    EXPECT_TRUE(app.shows("The left limit is set"));
    EXPECT_EQ(storedIn(app.camera()).left0, -423);
    // Searches from the end, because other events may have been reported since and earlier ones
    // may carry the same name.
    const auto last = std::find_if(events.rbegin(), events.rend(),
                                   [](const auto& event) { return event[0] == "area_tracking_operation"; });
    ASSERT_NE(last, events.rend());
    const QVariantMap told = last->at(1).toMap();
    EXPECT_EQ(told["action_type"], "adjust");
    EXPECT_EQ(told["tracking_status"], "true");
    // The limits in degrees: left, right, top and bottom. The stored -423 is divided by 10 as a
    // float, which can't hold -42.3 exactly and prints as -42.299999.
    EXPECT_EQ(told["boundary_angle"], "-42.299999,150.000000,30.000000,-90.000000");

    // The camera still looks at the left limit, -423. The right one must be at least 100 further
    // on, so the camera is sent to -323.
    app.click("rightMargin/Edit");
    EXPECT_TRUE(app.shows("Left and right need to be at least 10° apart"));
    EXPECT_TRUE(app.turnsTo({-323, 50})) << "the camera is sent back";
    app.click("rightMargin/Cancel");
    app.click("topMargin/Turn the camera to this limit");
    EXPECT_TRUE(app.turnsTo({-323, 300}));
    app.click("Turn down");
    EXPECT_TRUE(eventually([&] { return app.looksAt().pitch < 300 && !app.turning(); }));

    app.click("Reset");
    EXPECT_TRUE(eventually([&] { return storedIn(app.camera()).left0 == -1000; }));
    app.press(Qt::Key_Escape);
    EXPECT_TRUE(app.hides("Use tracking angles"));
    EXPECT_TRUE(eventually([&] { return app.camera().mirrorChecked(); }));
    EXPECT_FALSE(storedIn(app.camera()).editing);
    EXPECT_TRUE(storedIn(app.camera()).enabled);
}

TEST(TrackingAngles, WhatIsRefusedLeavesNoTrace) {
    AreasProgram app;
    const QString before = app.unit("C31");
    app.editAngles(true);
    QSignalSpy tooNear(&app.angles(), &TrackAreaSurface::verticalMarginToSmall);
    QSignalSpy refused(&app.angles(), &TrackAreaSurface::refused);
    // The top limit is 300, so a bottom limit at the camera's pitch of 201 would leave 99, a tenth
    // of a degree too little. The 0 passed below is not the new angle, as that would be far enough
    // away.
    app.turnTo({0, 201});
    app.angles().setBottomMargin(0);
    EXPECT_TRUE(eventually([&] { return tooNear.size() == 1; }));

    const platform::clock::Faster faster(10);
    app.set("fail.C31=1");
    app.click("Use tracking angles");
    app.angles().setLeftMargin(0);
    app.angles().resetTrackArea();
    EXPECT_TRUE(app.shows("The camera didn't take the change"));
    // One refusal for each of the three changes above: switching the angles on, moving the left
    // limit and resetting.
    EXPECT_TRUE(eventually([&] { return refused.size() == 3; }));
    EXPECT_FALSE(app.angles().enableTrackArea());
    EXPECT_TRUE(app.hides("AnglesGuide"));
    // The camera has to take changes again before the page closes, or its record couldn't be
    // brought back to what it was.
    app.set("fail.C31=0");
    app.editAngles(false);
    EXPECT_EQ(app.unit("C31"), before);

    app.editAngles(true);
    app.set("fail.C31=1");
    app.angles().setEnterSettingPage(false);
    EXPECT_TRUE(app.hides("Use tracking angles")) << "a camera that refuses can't hold the user in the page";
}

TEST(TrackingAngles, ACameraThatDoesNotTakePartIsWaitedForAndToldOf) {
    AreasProgram app;
    app.set("fail.C31=1");
    app.choose("Tracking angles");
    EXPECT_TRUE(app.shows("Preparing the camera…"));
    EXPECT_TRUE(app.shows("The camera didn't answer, so the tracking angles can't be set now"));
    EXPECT_FALSE(app.find("Preparing the camera…"));
    EXPECT_FALSE(app.angles().enterSettingPage());
}

TEST(TrackingAngles, ThePageEndsOnTheCameraOnWhichItWasOpened) {
    AreasProgram app({"--camera", "4c06", "--camera", "4c06"});
    // Keeps hold of the camera on which the page opens, since app.camera() gives the other one
    // after the switch. The first must get its mirroring back, and the second must not inherit it.
    CameraKorva& first = app.camera();
    first.setMirrorChecked(true);
    app.editAngles(true);
    app->cameras.setCameraIdx(1 - app->cameras.cameraIdx());
    EXPECT_FALSE(app.angles().enterSettingPage());
    EXPECT_TRUE(eventually([&] { return !storedIn(first).editing && first.mirrorChecked(); }));
    EXPECT_FALSE(app.camera().mirrorChecked());
}

TEST(TrackingAngles, TheGuideFollowsAUserWhoDoesWhatItSays) {
    AreasProgram app;
    app.choose("Tracking angles");
    app.click("Use tracking angles");
    app.click("leftMargin/Edit");
    // Starting to edit a limit moves the guide on to its last step by itself, without a click on
    // Next.
    EXPECT_TRUE(app.shows("Got it"));
    app.click("leftMargin/OK");
    EXPECT_TRUE(eventually([&] { return !app.angles().property("isGuiding").toBool(); }));
    EXPECT_FALSE(app->settings.enableTrackRegionGuide());
}

TEST(TrackingAngles, NeitherEditorOutlastsTheWindow) {
    AreasProgram app;
    app.camera().setMirrorChecked(true);
    app.editAngles(true);
    app.window().hide();
    EXPECT_TRUE(eventually([&] { return !storedIn(app.camera()).editing && app.camera().mirrorChecked(); }));

    app.window().show();
    app.areas().setEnterSettingPage(true);
    EXPECT_TRUE(app.editsAreas(true));
    app.window().hide();
    EXPECT_TRUE(app.editsAreas(false));
}

TEST(TrackingAngles, ACameraThatWentWithItsEditorOpenIsAsBeforeWhenItIsBack) {
    AreasProgram app;
    app.camera().setMirrorChecked(true);
    app.editAngles(true);
    app.areas().setEnterSettingPage(true);
    ASSERT_TRUE(app.editsAreas(true));
    Camsim::tell({"unplug", app.serial()});
    ASSERT_TRUE(eventually([&] { return !app->cameras.camera() && !app->areas.editorOpen(); }));
    // The camera went before it could be told that the editor had closed, so it still holds the
    // editing state. Without this the checks after plugging it in again would pass with nothing
    // restored.
    ASSERT_EQ(app.unit("B23"), "01");
    Camsim::tell({"plug", app.serial()});
    ASSERT_TRUE(eventually([&] { return app->cameras.camera() != nullptr; }));
    EXPECT_TRUE(eventually([&] { return app.unit("B23") == "00" && !storedIn(app.camera()).editing; }));
    EXPECT_TRUE(eventually([&] { return app.camera().mirrorChecked(); }));
    // Only the mirroring that was on before may come back; the vertical one was off and stays off.
    EXPECT_FALSE(app.camera().verticallyMirrorChecked());
}

TEST(TrackingAngles, CantBeSetWhileAnotherProgramHasTheCamera) {
    AreasProgram app;
    // The preview is closed before the other program takes the camera, so that opening it again is
    // what finds the camera occupied.
    app->previewer.closePreviewByUser();
    Camsim::tell({"busy", app.serial()});
    app->previewer.openPreviewByUser();
    ASSERT_TRUE(eventually([&] { return app->previewer.state() == PreviewState::PreviewOccupied; }));
    app.choose("Tracking angles");
    EXPECT_TRUE(app.shows("PreviewopenPop/Close the program that uses the camera, then try again"));
}

TEST(TrackingAngles, ACameraThatHasStoppedAtAnEdgeIsToldOfOnce) {
    AreasProgram app;
    // Keeps the first 36 hex digits of the control, which are 18 bytes, and sets the byte after
    // them to 02. Once the user has been told, the status in the camera must read 0 again, so that
    // the same stop isn't announced a second time.
    app.set("C31=" + app.unit("C31").left(36).toStdString() + "02");
    app.set("area_exception=1");
    EXPECT_TRUE(app.shows("Tracking has ended"));
    EXPECT_EQ(storedIn(app.camera()).exception_status, 0);
}

}  // namespace
