/*
 * Drives the pause area editor through the whole program and then reads the areas back from the
 * camera. A test opens the editor from the menu or with setEnterSettingPage, draws or adds areas,
 * and closes it, after which storedIn shows what the camera holds. Changes reach the program and
 * the camera with a delay, so many checks wait with eventually, shows or editsAreas before the
 * next step relies on them.
 */
#include <QSignalSpy>

#include "areas_program.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/settings/camera_settings.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;

namespace {

// Reads the camera's own records rather than the program's list. Records with the id 0 are dropped
// as holding no area, so the size of the result is the number of areas.
std::vector<ForbiddenArea> storedIn(CameraKorva& camera) {
    std::vector<uvc::UVCForbiddenArea> records;
    EXPECT_TRUE(camera.link().vendor->GetTrackForbiddenAreas(records));
    std::vector<ForbiddenArea> areas(records.begin(), records.end());
    std::erase_if(areas, [](const ForbiddenArea& area) { return area.id() == 0; });
    return areas;
}

TEST(PauseAreas, AddingOneKeepsTheOneThatHasJustBeenDrawn) {
    AreasProgram app;
    app.choose("Pause areas");
    app.hold("areaCanvas", {-150, 500});
    // The draft's size is taken while the button is still held, because the draft gives way to
    // area1 once the area is kept.
    const QSizeF drawn = app.item("draft").size();
    app.release();
    app.click("Add an area");
    EXPECT_EQ(app.item("area1").size(), drawn);
    EXPECT_TRUE(app.shows("area2"));
}

TEST(PauseAreas, APanoramaKeepsTheOneThatHasJustBeenDrawnWhereItIs) {
    AreasProgram app;
    app.turnTo({300, -50});
    app.choose("Pause areas");
    app.hold("areaCanvas", {-150, 500});
    EXPECT_TRUE(app.shows("draft"));
    app.release();
    // Answers false nine times and true on the tenth call. The monitor gets this step just before
    // the panorama is asked for, so the sweep is requested while another change can still be under
    // way.
    const auto refusesForAMoment = [tries = 0]() mutable { return ++tries == 10; };
    app.camera().monitor().perform({.steps = {{"another change", refusesForAMoment}}});
    app.click("Click to take a panorama");
    // The sweep has to have moved the gimbal before the editor closes. Otherwise the stored angles
    // would be {300, -50} even if the area had been tied to wherever the camera looks at the end.
    EXPECT_TRUE(eventually([&] { return app.looksAt() != GimbalAngles{300, -50}; }));
    app.click("SheetTitleBar/Close");
    EXPECT_TRUE(app.editsAreas(false));
    const std::vector<ForbiddenArea> stored = storedIn(app.camera());
    ASSERT_EQ(stored.size(), 1U);
    EXPECT_EQ(stored[0].angles(), (GimbalAngles{300, -50}));
}

TEST(PauseAreas, OpenWithTheAnswerThatTurnsHorizontalCorrectionOff) {
    AreasProgram app;
    app.camera().setProperty("horizontalCorrectionChecked", true);
    app.choose("Pause areas");
    app.click("TrackForbiddenAreaHCPopup/OK");
    EXPECT_TRUE(app.shows("pauseAreas/Add an area"));
    EXPECT_TRUE(app.camera().settings().on(CameraSetting::ForbiddenArea));
    EXPECT_FALSE(app.camera().horizontalCorrectionChecked());
}

TEST(PauseAreas, TheUserDrawsMovesAndDeletesThem) {
    AreasProgram app;
    app.turnTo({300, -50});
    app.choose("Pause areas");
    EXPECT_TRUE(app.editsAreas(true));

    app.hold("areaCanvas", {-150, 500});
    EXPECT_TRUE(app.shows("draft"));
    app.release();
    app.click("Keep the area");
    app.drag("area1", {-40, -30});
    app.drag("area1/corner1", {-140, -20});
    app.click("Add an area");
    app.click("Add an area");
    // Each area is treated differently: the first is moved and resized, the third has its tile
    // clicked and the second is deleted. The stored list must then hold the ids 1 and 3, so
    // deleting doesn't renumber, and the third area must be stored as not working.
    app.click("areaTile3");
    app.click("areaTile2", Qt::RightButton);
    app.click("Delete");

    app.turnTo({0, 0});
    EXPECT_TRUE(eventually([&] { return app.item("area1").x() > 200; })) << "the area stays in the room";
    app.click("areaTile1", Qt::RightButton);
    app.click("Show in the picture");
    EXPECT_TRUE(app.turnsTo({300, -50}));
    // With the editor open the camera still holds no areas, although the list has two. They are
    // expected there only after the editor has closed.
    EXPECT_TRUE(storedIn(app.camera()).empty());

    app.click("SheetTitleBar/Close");
    EXPECT_TRUE(app.editsAreas(false));
    const std::vector<ForbiddenArea> stored = storedIn(app.camera());
    ASSERT_EQ(stored.size(), 2U);
    EXPECT_EQ(stored[0].rectIn({530, 298}), QRect(75, 99, 100, 169));
    EXPECT_EQ(stored[0].angles(), (GimbalAngles{300, -50}));
    EXPECT_TRUE(stored[0].working());
    EXPECT_EQ(stored[1].id(), 3);
    EXPECT_FALSE(stored[1].working());
    EXPECT_TRUE(app.camera().settings().on(CameraSetting::ForbiddenArea));

    // Opens and closes the editor 100 times without waiting. The last round has i = 99, which is
    // odd and so closes it. Once the monitor's series is done, the three controls must read as
    // they did before the first round.
    const QJsonValue units = app.state()["units"];
    for (int i = 0; i < 100; ++i)
        app.areas().setEnterSettingPage(i % 2 == 0);
    app.camera().monitor().waitForSeries();
    for (const char* control : {"B21", "B23", "A27"})
        EXPECT_EQ(app.unit(control), units[control].toString());

    app.choose("Pause areas");
    app.click("Clear all");
    app.click("QuestionPop/Delete");
    // The editor is still open here, so the cleared list can reach the camera only if ending the
    // program closes the editor.
    app.restart();
    EXPECT_TRUE(storedIn(app.camera()).empty()) << "the program's end closes the editor";
    EXPECT_EQ(app.unit("B23"), "00");
}

TEST(PauseAreas, OneOutsideTheTrackingAreaIsAskedAbout) {
    AreasProgram app;
    app.angles().setEnableTrackArea(true);
    app.turnTo({1700, 0});
    app.choose("Pause areas");
    // Adding an area compares it with where the camera is reported to look. Without this wait the
    // report could still hold an earlier yaw that lies inside the tracking area, and the question
    // wouldn't come.
    ASSERT_TRUE(eventually([&] { return app.camera().modes().report().yaw == 1700; }));
    app.click("Add an area");
    app.click("Add anyway");
    EXPECT_TRUE(eventually([&] { return app.areas().trackForboddenCurCount() == 1; }));
}

TEST(PauseAreas, OfAnEarlierDayAreToldOfWhenThePictureTurns) {
    AreasProgram app;
    app.areas().setEnterSettingPage(true);
    app.areas().addForiddenArea({0, 0, 100, 100});
    ASSERT_TRUE(eventually([&] { return app.areas().trackForboddenCurCount() == 1; }));
    app.areas().setEnableForbiddenArea(true);
    app.restart();

    app.turnPortraitVideoOn();
    app.useFormat("1088x1920P30");
    EXPECT_TRUE(app.shows("The picture has turned. The pause areas may lie elsewhere now."));
}

TEST(PauseAreas, ARefusingCameraKeepsItsAreasAndLeavesItsSettingMode) {
    AreasProgram app;
    TrackForbiddenAreaSurface& areas = app.areas();
    const auto hasArea = [&] { return areas.trackForboddenCurCount() == 1; };
    areas.setEnterSettingPage(true);
    areas.addForiddenArea({0, 0, 100, 100});
    ASSERT_TRUE(eventually(hasArea));
    areas.setEnterSettingPage(false);
    ASSERT_TRUE(app.editsAreas(false));

    const platform::clock::Faster faster(10);
    // The editor opens while the areas can't be read and closes once they could be written again.
    // Its list is empty then only for want of an answer, and writing it would wipe the stored
    // area.
    app.set("fail.B21=1");
    areas.setEnterSettingPage(true);
    ASSERT_TRUE(app.editsAreas(true));
    app.set("fail.B21=0");
    areas.setEnterSettingPage(false);
    ASSERT_TRUE(app.editsAreas(false));
    EXPECT_EQ(storedIn(app.camera()).size(), 1U) << "areas that couldn't be read aren't wiped";

    areas.setEnterSettingPage(true);
    // Waits until the stored area has been read, so that clearing has something to clear and
    // closing has a change to write.
    ASSERT_TRUE(eventually(hasArea));
    areas.clearAllForbiddenArea();
    // Now the camera refuses while there is something to store. The user is told, and the editor
    // closes and the camera leaves its setting mode all the same.
    app.set("fail.B21=1");
    app.set("fail.A2=1");
    app.click("SheetTitleBar/Close");
    EXPECT_TRUE(app.hides("Use pause areas"));
    EXPECT_TRUE(app.shows("The camera didn't take the change"));
    EXPECT_TRUE(app.editsAreas(false));
}

TEST(PauseAreas, TheEditorOpensFromThePtzTabAndClosesWithAStalledPreview) {
    AreasProgram app;
    app.click("ptzPane/Set pause areas");
    app.evaluate("Views.moreGesturePop.open()");
    EXPECT_FALSE(app.item("DefMoreGesture/Zoom").isEnabled());
    app.evaluate("Views.moreGesturePop.close()");
    app.click("Add an area");
    ASSERT_TRUE(app.shows("area1"));
    const platform::clock::Faster faster(10);
    // A stalled stream closes the editor without the user's doing. The area added just before must
    // still be stored.
    app.set("hang.stream=1");
    EXPECT_TRUE(app.hides("Use pause areas"));
    EXPECT_TRUE(app.editsAreas(false));
    EXPECT_EQ(storedIn(app.camera()).size(), 1U);
}

TEST(PauseAreas, WhatStandsInTheWayIsAskedAbout) {
    AreasProgram app;
    app.camera().setHorizontalCorrectionChecked(true);
    app.choose("Pause areas");
    app.click("OK");
    EXPECT_FALSE(app.camera().horizontalCorrectionChecked());
    EXPECT_TRUE(app.areas().enableForbiddenArea());
    // The two settings exclude each other in both directions: opening the editor turned the
    // correction off, and turning the correction on switches the pause areas off.
    app.camera().setHorizontalCorrectionChecked(true);
    EXPECT_FALSE(app.areas().enableForbiddenArea());
    app.camera().setHorizontalCorrectionChecked(false);

    app->previewer.closePreviewByUser();
    app.choose("Tracking angles");
    EXPECT_TRUE(app.shows("Turn on the preview to set the tracking angles"));
    app.click("Got it");

    app.camera().setVideoModeToCamera(VideoMode::AutoFraming);
    ASSERT_TRUE(eventually([&] { return app.camera().autoFramingMode(); }));
    app.choose("Pause areas");
    EXPECT_TRUE(app.shows("Leave tracking to set the pause areas?"));
    app.click("Leave");
    EXPECT_TRUE(eventually([&] { return app.number("mode") == 0; }));
    EXPECT_TRUE(eventually([&] { return app.areas().videoSurface()->videoFrame().isValid(); }));

    // Privacy mode closes an open editor. Opening it again then asks first, and Leave leads on to
    // the editor.
    app.camera().setPrivacyModeChecked(true);
    EXPECT_TRUE(app.hides("Use pause areas"));
    app.choose("Pause areas");
    app.click("Leave");
    EXPECT_TRUE(app.shows("Use pause areas"));
}

}  // namespace
