/*
 * Works the gimbal, picture, curve and panel controls through the window, and compares the result
 * with what the simulated camera reports, in places also with what the window shows.
 * ControlledProgram sends the mouse, wheel and key events, and reads the camera back with
 * number(), unit() and writes(). Commands reach the camera with a delay, so effects are polled
 * with eventually(). The pointer stays down after hold(), so a test must call release() before it
 * presses again.
 */
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera_controls/curve/curve_file.h"
#include "desktop_window/controls_fixture.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;

TEST(Gimbal, TurnsToThePressedSideAndStopsOnRelease) {
    ControlledProgram app;
    app.hold("Turn right");
    EXPECT_TRUE(eventually([&] { return app.number("yaw") > 50; }));
    app.release();
    EXPECT_TRUE(eventually([&] { return !app.turning(); }));

    // A click presses and releases at once, so even the shortest press must turn the camera a
    // little and then end.
    app.click("Turn up");
    EXPECT_TRUE(eventually([&] { return app.number("pitch") > 0 && !app.turning(); }));

    // One drag must drive both axes. Screen y grows downwards, so 20 pixels down must give a
    // negative pitch.
    app.hold("padDot", {-45, 20});
    EXPECT_TRUE(eventually([&] { return app.number("yaw") < 0 && app.number("pitch") < 0; }));
    app.release();
    app.click("ptzPane/reset");
    EXPECT_TRUE(eventually([&] { return app.number("yaw") == 0 && !app.turning(); }));
}

TEST(Gimbal, TurnsAtTheFirstPressWithAHintBesideIt) {
    // Options{} picks the fixture's other constructor, which doesn't switch the drag guide off, so
    // the hint can show here.
    ControlledProgram app(RunningProgram::Options{});
    app.hold("Turn right");
    EXPECT_TRUE(eventually([&] { return app.number("yaw") > 50; }));
    app.release();
    EXPECT_TRUE(app.shows("DragGuide/Drag the picture to turn the camera"));
    app.turnWheel();
    EXPECT_TRUE(eventually([&] { return app.number("zoom") == 110; })) << "the hint can be tried at once";
}

TEST(Gimbal, TakesThePictureAlongInADragAndZoomsByWheelAndKeys) {
    ControlledProgram app;
    app.hold("PtzInput");
    // Each try moves the pointer two pixels further left, so the drag goes on until the camera has
    // followed. The picture goes with the pointer, hence a drag to the left raises the yaw.
    EXPECT_TRUE(eventually([&] {
        app.move({-2, 0});
        return app.number("yaw") > 10;
    }));
    app.release();
    EXPECT_TRUE(eventually([&] { return !app.turning(); }));
    EXPECT_EQ(app.number("pitch"), 0);

    app.turnWheel();
    EXPECT_TRUE(eventually([&] { return app.number("zoom") == 110; }));

    // The field is found by the text that the wheel notch left in it. The camera counts in
    // hundredths: 1.1 is 110, and 3.5 is 350.
    QQuickItem& field = app.item("zoom/1.1");
    field.forceActiveFocus();
    // Without the selection, the typed digits would be added to the old ones instead of replacing
    // them.
    QMetaObject::invokeMethod(&field, "selectAll");
    app.type("3.5\r");
    EXPECT_TRUE(eventually([&] { return app.number("zoom") == 350; }));
}

TEST(Gimbal, NeverGoesOnMoving) {
    ControlledProgram app({"--camera", "4c06:A", "--camera", "4c04:B"});
    // The pad drives the active camera while the polling looks at the given one, so the index must
    // be that of the active camera.
    const auto startTurning = [&](std::size_t camera) {
        app.hold("padDot", {20, 0});
        EXPECT_TRUE(eventually([&] { return app.turning(camera); }));
    };

    startTurning(0);
    app.set("fail.A22=1");
    // Counted while the button is still down, so that the refused stop and its repeats make up the
    // five further writes. Once writes succeed again, a repeat has to stop the gimbal without any
    // new input.
    const qsizetype before = app.writes("A22").size();
    app.release();
    EXPECT_TRUE(eventually([&] { return app.writes("A22").size() >= before + 5; }));
    app.set("fail.A22=0");
    EXPECT_TRUE(eventually([&] { return !app.turning(); })) << "a refused stop is repeated";

    startTurning(0);
    // The button is still down here, so the stop must come from the change of camera and must
    // reach the camera that was left, not the new one.
    app->cameras.setCameraIdx(1);
    EXPECT_TRUE(eventually([&] { return !app.turning(); })) << "the camera is no longer the active one";
    app.release();

    startTurning(1);
    app.camera().setPrivacyModeChecked(true);
    EXPECT_TRUE(eventually([&] { return !app.turning(1); })) << "the pad is gone";
    app.release();
    app.click("PrivacyPlaceholder/Leave privacy mode");

    startTurning(1);
    Camsim::tell({"unplug", "B"});
    EXPECT_TRUE(eventually([&] { return app.camera().serialNum() == "A"; }));
    app.release();
    // A fixed wait, because camera 0 is at rest already and eventually() would pass at once. A
    // command sent late by the release has time to arrive.
    QTest::qWait(200);
    EXPECT_FALSE(app.turning(0));
}

TEST(Gimbal, OfAnotherCameraIsNotTurnedByTheRestOfADrag) {
    ControlledProgram app({"--camera", "4c06:A", "--camera", "4c06:B"});
    int active = 0;
    for (const char* control : {"padDot", "PtzInput"}) {
        const auto dragOn = [&] {
            // The steps add up to zero, so each call ends where it began, after passing both
            // sides. The pauses give commands time to go out between the moves.
            for (const int step : {40, -80, 40}) {
                app.move({step, 0});
                QTest::qWait(120);
            }
        };
        app.hold(control, {20, 0});
        dragOn();
        active = 1 - active;
        // Read before this camera becomes active. Whatever the rest of the drag sends to it would
        // then show as a different yaw.
        const int yaw = app.number("yaw", active);
        app->cameras.setCameraIdx(active);
        dragOn();
        app.release();
        EXPECT_EQ(app.number("yaw", active), yaw) << control;
        EXPECT_TRUE(eventually([&] { return !app.turning(0) && !app.turning(1); }));
        // The next round may press on the picture, so the preview of the newly chosen camera has
        // to run first.
        ASSERT_TRUE(eventually([&] { return app->previewer.state() == PreviewState::Previewing; }));
    }
}

TEST(HostCamera, MovesItsWindowAsTheMiniatureIsDragged) {
    ControlledProgram app({"--camera", "4c05"});
    EXPECT_FALSE(app.find("DirectionPad"));
    app->controls.ptz().setZoom(2);
    // Until the camera has zoomed, it may still report the whole view, which can't be dragged.
    ASSERT_TRUE(eventually([&] { return app.number("zoom") == 200 && app.item("hostView").width() < 100; }));
    app.drag("hostView", {80, -60});
    // Right and up at zoom 2 must lead to three quarters of 65535 across, which is 49151, and to
    // one quarter down, about 16384.
    EXPECT_TRUE(eventually([&] { return std::abs(app.number("host_x") - 65535 * 3 / 4) < 200; }));
    EXPECT_NEAR(app.number("host_y"), 65535 / 4.0, 200);

    app.click("autoFramingButton");
    ASSERT_TRUE(eventually([&] { return !app->controls.ptz().enablePanTilt(); }));
    app.hover("HostViewMap");
    EXPECT_TRUE(app.shows("In this mode, the camera chooses the view"));
}

TEST(PictureSettings, ShowOnlyWhatTheCameraTook) {
    ControlledProgram app;
    app.scrollTo("Neon", "Effects");
    app.click("Neon");
    EXPECT_TRUE(eventually([&] { return app.unit("B22") == "07"; }));
    // From here the camera refuses the filter, so Clear must leave item 7 selected, the one that
    // it reported as 07 before.
    app.set("fail.B22=1");
    app.click("Clear");
    EXPECT_TRUE(app.shows("The camera didn't take the change"));
    EXPECT_TRUE(app->controls.picture().filters().item(7)->data(ImgFilterManager::FilterSelect).toBool());

    app.scrollTo("Brightness");
    app.drag("Brightness/CustomSlider", {57, 0});
    const auto brightness = [&] { return app.state()["controls"]["brightness"]["value"].toInt(); };
    EXPECT_TRUE(eventually([&] { return brightness() == 75; })) << brightness();
    const QQuickItem& slider = app.item("Brightness/CustomSlider");
    app.turnWheel(slider.mapToScene(slider.boundingRect().center()));
    EXPECT_EQ(slider.property("value"), 0.75) << "the wheel is the panel's";
    // The held press adds 0.03 to the slider's 0.75, which the camera gets as 78. That is the last
    // value it takes, so the refused drag below must bring the slider back to 0.78.
    QMetaObject::invokeMethod(&app.item("Brightness"), "addPressAndHold");
    EXPECT_TRUE(eventually([&] { return brightness() == 78; })) << brightness();
    app.set("fail.brightness=1");
    app.drag("Brightness/CustomSlider", {-100, 0});
    EXPECT_TRUE(eventually([&] { return app.item("Brightness").property("value") == 0.78; }));
}

TEST(PictureSettings, TakeTypedValuesToTheNearestThatTheCameraHas) {
    ControlledProgram app;
    ImageParamZeruzezera& picture = app->controls.picture();
    const QList<int> isos = picture.isoList();
    // Halfway between two entries, the lower index must win; a value beyond the list gives its
    // last entry.
    EXPECT_EQ(picture.isoIndexFor((isos[3] + isos[4]) / 2), 3);
    EXPECT_EQ(picture.isoIndexFor(9999), isos.size() - 1);
    const QList<double> shutters = picture.shutterList();
    // Here a high number leads to the start of the list and a low one to its end. One less than
    // entry 5 must already give entry 6.
    EXPECT_EQ(picture.shutterIndexFor(9999), 0);
    EXPECT_EQ(picture.shutterIndexFor(static_cast<int>(shutters[5]) - 1), 6);
    EXPECT_EQ(picture.shutterIndexFor(1), shutters.size() - 1);

    app.addPreset();
    app.scrollTo("Brightness");
    app.click("Brightness/ValueField");
    // Return confirms the number unchanged. That mustn't count as an edit, which would drop the
    // selection of the preset added above.
    app.press(Qt::Key_Return);
    EXPECT_EQ(app->controls.presets().getSelectId(), 0) << "a look at a number leaves no preset";

    app.scrollTo("Auto exposure");
    app.click("Auto exposure");
    EXPECT_TRUE(eventually([&] { return app.unit("A16").mid(2, 4) == "0101"; }))
        << "the curve is sent again, for manual exposure";
    app.click("ISO/ValueField");
    app.press(Qt::Key_A, Qt::ControlModifier);
    app.type("790\r");
    // The low byte comes first: 2003 stands for 0x0320, which is 800, the entry that the typed 790
    // must lead to.
    EXPECT_TRUE(eventually([&] { return app.unit("A25") == "2003"; }));
    EXPECT_TRUE(app.shows("ISO/800"));

    app.press(Qt::Key_Tab);
    EXPECT_EQ(app.window().activeFocusItem(), &app.item("ISO/CustomSlider"));
    app.click("ISO/ValueField");
    app.press(Qt::Key_Tab);
    EXPECT_EQ(app.window().activeFocusItem(), &app.item("ISO/CustomSlider")) << "also when nothing was typed";
}

TEST(ToneCurveCanvas, AddsDragsAndDeletesAPointForCameraAndFile) {
    ControlledProgram app;
    // The curve lives in two places, the file under the camera's serial number and the camera
    // itself. Both are read directly, so that neither can hide a difference in the other.
    const auto stored = [&] { return curve_file::read(app.camera().serialNum()); };
    const auto middleLevel = [&] {
        uvc::UVCCurveData curve;
        // A failed read gives -1, which fits none of the expectations, so polling simply goes on.
        return app.camera().link().vendor->GetCurveData(curve) ? curve.values[128] : -1;
    };
    app.scrollTo("CurveCanvas");
    app.drag("CurveCanvas", {0, -40});
    ASSERT_EQ(stored().size(), 3);
    EXPECT_NEAR(stored()[1].y(), 0.25, 0.01);
    // The stored y counts from the top, so 0.25 is a level of 0.75, and 0.75 * 1023 is about 767.
    // A straight line gives 512 in the middle.
    EXPECT_TRUE(eventually([&] { return std::abs(middleLevel() - 767) < 10; }));

    app.click("Delete the selected point");
    EXPECT_TRUE(eventually([&] { return middleLevel() == 512; }));
    app.drag("curvePoint0", {30, -16});
    EXPECT_EQ(stored()[0].x(), 0) << "an end moves only up and down";
    // The drag by 40 pixels above changed y by 0.25, so the canvas is 160 pixels high. 16 pixels
    // are then 0.1, and the start point goes from 1 to 0.9.
    EXPECT_NEAR(stored()[0].y(), 0.9, 0.01);

    app.restart();
    // The curve must come back from the file. The line from 0.9 to 0 passes the middle at 0.45, a
    // level of 0.55 * 1023 or about 563, well above the 512 of a straight curve.
    EXPECT_TRUE(eventually([&] { return middleLevel() > 540; }));
    app.click("Picture");
    app.click("imageSection/reset");
    EXPECT_TRUE(eventually([&] { return middleLevel() == 512; }));
    EXPECT_EQ(stored()[0], QPointF(0, 1));
}

TEST(RightPanel, ADoubleClickThatOpensASectionDoesNotAlsoResetIt) {
    ControlledProgram app;
    const QQuickItem& reset = app.item("ptzPane/reset");
    // Taken while the section is open. After it is closed, the same place must hit what opens it,
    // and the second click then lands on the reset button.
    const QPoint place = reset.mapToScene(reset.boundingRect().center()).toPoint();
    app.click("View");
    app.set("pan=20");
    QTest::mouseClick(&app.window(), Qt::LeftButton, {}, place);
    ASSERT_TRUE(app.shows("ptzPane/reset"));
    // Qt Test moves its clock on by the double click interval after each release. Taking back all
    // but 100 ms makes Qt see the next click as the second of a double click.
    QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval - 100;
    QTest::mouseClick(&app.window(), Qt::LeftButton, {}, place);
    // Nothing should change, so a check right after the click would prove little. The pan of 20
    // set above reads as a yaw of 200, which a reset would have lost.
    app.camera().monitor().waitForSeries();
    EXPECT_EQ(app.number("yaw"), 200);
}

TEST(RightPanel, ScrollsTwiceAsFarByTwoQuickNotchesOfTheWheel) {
    ControlledProgram app;
    app.scrollTo("CurveCanvas");
    const auto top = [&] { return app.item("Picture").mapToScene({}).y(); };
    const double before = top();
    const QPointF place = app.item("rightPanel").mapToScene({20, 500});
    app.turnWheel(place);
    app.turnWheel(place);
    // Forward notches move the content down, so the title's y grows by 72 for each. If the second
    // notch replaced the first instead of adding to it, the sum would stay near 72, outside the
    // tolerance.
    EXPECT_NEAR(top() - before, 2 * 72, 30);
}

TEST(RightPanel, OffersOtherCamerasOnlyWhenThereAreSome) {
    ControlledProgram app({"--camera", "4c06:A", "--camera", "4c05:B"});
    app.click("Picture");
    app.click("DefCameraCombo");
    app.click("cameraRow1");
    EXPECT_EQ(app.camera().serialNum(), "B");
    EXPECT_TRUE(app.shows("hostView"));
    EXPECT_FALSE(app.find("ImageScreen"));

    // With one camera left, the click on the combo must not open a list.
    Camsim::tell({"unplug", "A"});
    EXPECT_TRUE(eventually([&] { return app->cameras.cameraSize() == 1; }));
    app.click("DefCameraCombo");
    EXPECT_FALSE(app.find("cameraRow0"));
}
