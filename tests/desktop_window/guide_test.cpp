/*
 * Walks through the beginner's guide and the drag hint as a user would, and checks when they come,
 * what they point at and when they stay away. passStep() does the common work: it compares the
 * guide's frame with a control's rectangle and then goes on by the Space key. Controls must
 * therefore be passed in the order in which the guide visits them. Other popups, an unplugged
 * camera and privacy mode serve as the disturbances.
 */
#include <QSignalSpy>

#include "support/running_program.h"

using namespace Webcam;

namespace {

// Scene coordinates make items with different parents comparable.
QRectF inWindow(const QQuickItem& item) {
    return item.mapRectToScene(item.boundingRect());
}

/// Expects that the guide points at the control, and goes on by the keyboard.
void passStep(RunningProgram& app, const QString& control) {
    const QRectF target = inWindow(app.item(control));
    // Polled, because the frame may still be on its way from the control before. The extra pixel
    // on each side allows for fractional positions.
    EXPECT_TRUE(eventually([&] {
        return inWindow(app.item("guideFocus")).adjusted(-1, -1, 1, 1).contains(target);
    })) << control.toStdString();
    EXPECT_FALSE(inWindow(app.item("BeginGuideStep")).intersects(target)) << control.toStdString();
    // This step marks two controls at once, so the second frame is checked before Space leaves the
    // step.
    if (control == "meetingButton") {
        EXPECT_TRUE(inWindow(app.item("guideSecondFocus")).contains(inWindow(app.item("recordButton"))));
    }
    app.screenshot("guide_" + control);
    app.press(Qt::Key_Space);
}

TEST(BeginnerGuide, FollowsTheQuestionAboutUsageDataAndComesOnce) {
    RunningProgram app({.firstStart = true});
    // A spy records only what is emitted after it is made, so it has to exist before the click on
    // Agree.
    QSignalSpy events(&app->events, &EventTracker::reported);
    // The notice is up before the guide starts. It must be gone while the guide shows and be back
    // after it.
    app.evaluate("Views.notify('green', { milliseconds: 2000 })");
    app.click("CollectUserDataPop/Agree");
    QStringList names;
    for (const QVariantList& event : events)
        names += event[0].toString();
    EXPECT_THAT(names, testing::IsSupersetOf({"click_about_collection", "show_about_collection_window"}));

    EXPECT_EQ(app->cameras.property("hasBeginnerGuidePopup"), true);
    app.screenshot("guide_welcome");
    app.click("OpenBeginGuide/Start");
    EXPECT_FALSE(app.find("Green")) << "it would hang behind the guide";
    for (const char* control : {"modeButtons", "meetingButton", "ptzPane", "presetArea", "backgroundPanel",
                                "DefMoreGesture", "QRCodeDialog"})
        passStep(app, control);
    EXPECT_TRUE(app.hides("DefMoreGesture"));
    EXPECT_TRUE(app.hides("QRCodeDialog"));
    app.screenshot("guide_privacy");
    app.click("OpenBeginGuide/Done");
    EXPECT_TRUE(app.hides("BeginnerGuide"));
    EXPECT_TRUE(app.shows("Green"));
    EXPECT_FALSE(app->cameras.hasSecondaryPopup());
    EXPECT_TRUE(app.evaluate("topWin.startbeginFQA").toBool());

    app.restart();
    // Asks for the guide directly instead of waiting for a timer, so a missing popup means a
    // refusal and not just that it is too early.
    QMetaObject::invokeMethod(app.all("ShellFeature").first(), "offerGuide");
    EXPECT_FALSE(app->cameras.hasSecondaryPopup());
}

TEST(BeginnerGuide, IsShortForTheFirstModelAndWaitsWhileItIsUnplugged) {
    RunningProgram app({.cameras = {"--camera", "4c01"}, .firstStart = true});
    app.click("CollectUserDataPop/Disagree");
    EXPECT_FALSE(app->settings.enableReportData());
    app.click("OpenBeginGuide/Start");
    // Losing the camera in the middle must close the guide and set it back to its first step, from
    // where it starts again below.
    Camsim::tell({"unplug", app.serial()});
    EXPECT_TRUE(app.hides("BeginnerGuide"));
    EXPECT_EQ(app->shell.guide.property("guideIndex"), 0);

    // Opened before the camera comes back, so that the guide falls due while the preferences are
    // in the way.
    app.evaluate("Views.softwareSettings.open()");
    Camsim::tell({"plug", app.serial()});
    ASSERT_TRUE(eventually([&] { return app->cameras.camera() != nullptr; }));
    // The timer is reached as a plain QObject, hence the signal by name. Its firing shows that the
    // offer was due and held back; without it, the property could be false merely because nothing
    // had happened yet.
    QSignalSpy offers(app.all("ShellFeature").first()->findChild<QObject*>("guideTimer"),
                      SIGNAL(triggered()));
    ASSERT_TRUE(eventually([&] { return !offers.isEmpty(); }));
    EXPECT_EQ(app->cameras.property("hasBeginnerGuidePopup"), false) << "it would cover the preferences";
    app.click("MoreSettings/Close");
    app.click("OpenBeginGuide/Start");
    // Switched while the guide is open, so its frame has to follow the controls to the mirrored
    // side.
    app.evaluate("Webcam.Settings.curLanguage = 'ar', Webcam.QmlHelper.languageChangedApp()");  // It mirrors.
    for (const char* control :
         {"modeButtons", "meetingButton", "ptzPane", "presetArea", "DefMoreGesture", "QRCodeDialog"})
        passStep(app, control);
    EXPECT_TRUE(app.hides("BeginnerGuide"));
    EXPECT_FALSE(app->shell.guide.isDueFor(&app.camera()));
    EXPECT_TRUE(app->settings.enableBeginnerGuidePTZVZT2()) << "the newer models have a guide of their own";
}

TEST(BeginnerGuide, RestsOnAControlAndDoesWithoutOneThatIsHidden) {
    RunningProgram app;
    Camsim::tell({"set", app.serial(), "privacy=1"});
    ASSERT_TRUE(app.hides("presetArea"));
    app.evaluate("Views.beginnerGuide.open()");
    app.click("OpenBeginGuide/Start");
    app.item("BeginGuideStep");
    // Made only after the first step shows, so the guide's arrival there isn't counted. The fixed
    // wait then gives an unwanted move time to happen.
    QSignalSpy moves(&app->shell.guide, &BeginnerGuide::focusItemChanged);
    QTest::qWait(200);
    EXPECT_EQ(moves.size(), 0);

    app.click("BeginGuideStep/Next");
    passStep(app, "meetingButton");
    // The next control is hidden by privacy mode, so the step must stand over the middle of the
    // window, without a frame.
    EXPECT_TRUE(
        inWindow(app.item("BeginGuideStep")).contains(app.window().contentItem()->boundingRect().center()));
    EXPECT_FALSE(app.find("guideFocus"));
}

TEST(DragGuide, ShowsUntilTheUserHasGotIt) {
    RunningProgram app({.cameras = {"--camera", "4c05"}});
    app->cameras.showDragGuideToUser();
    EXPECT_TRUE(app.shows("DragGuide/Scroll over the picture to zoom"));
    EXPECT_FALSE(app.find("DragGuide/Drag the picture to turn the camera")) << "it has no gimbal";
    app.screenshot("drag_guide");
    app.click("DragGuide/Got it");
    EXPECT_TRUE(app.hides("DragGuide"));
    EXPECT_FALSE(app->settings.enableDragGuide());
}

}  // namespace
