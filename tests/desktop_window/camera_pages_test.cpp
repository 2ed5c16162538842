/*
 * Checks the settings pages for video, gestures and audio by clicking their options and reading
 * the result from the camera object. Pages are opened through a menu or by evaluating a call on
 * Views, and an item is then named by page, visible text and part. Most changes show in the camera
 * object at once, while a refusal by the camera or a change that the program makes by itself has
 * to be waited for.
 */
#include <QSignalSpy>

#include "camera_views.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/preview/preview_notice.h"

using namespace Webcam;

namespace {

TEST(VideoPage, SendsEachSwitchAndShowsWhatTheCameraRefused) {
    ProgramWithPicture app;
    app.click("trackingButton/modeMenu");
    app.click("More tracking settings");
    // Each label is paired with the camera property that its switch must flip. The value is read
    // before the click, so the test holds whichever way a switch starts.
    for (const auto& [text, property] : {std::pair{"Start tracking by itself", "enableAutoTracking"},
                                         {"Track with one tap", "enableSingleTapTracking"},
                                         {"Smart adjustment", "smartAdjustmentChecked"}}) {
        const bool before = app.camera().property(property).toBool();
        app.click(QString("VideoSettings/") + text + "/DefGestureControl");
        EXPECT_NE(app.camera().property(property).toBool(), before) << text;
    }
    const bool levelled = app.camera().property("smartAdjustmentChecked").toBool();
    app.click("VideoSettings/" + app->translator.translateText("smart_adjust_tip"));
    EXPECT_NE(app.camera().property("smartAdjustmentChecked").toBool(), levelled) << "its description counts";
    app.click("VideoSettings/Slow");
    EXPECT_EQ(app.camera().trackingSpeed(), 2);
    // The camera refuses A18, the command for the speed. The page must fall back from Fast to
    // Slow, and both options are checked so that neither two nor none stay selected.
    app.set("fail.A18=1");
    app.click("VideoSettings/Fast");
    const auto checked = [&](const char* option) { return app.item(option).property("checked").toBool(); };
    EXPECT_TRUE(eventually([&] { return checked("VideoSettings/Slow") && !checked("VideoSettings/Fast"); }));
}

TEST(VideoPage, ExplainsHorizontalCorrectionUntilTheUserHasHadEnough) {
    ProgramWithPicture app;
    app.evaluate("Views.softwareSettings.openVideoSettings()");
    const QString option = "Horizontal correction/DefGestureControl";
    app.click(option);
    // Switching off asks nothing. Switching on brings the question the first time, and after
    // "Don't ask again" the last click switches on directly.
    EXPECT_FALSE(app.camera().horizontalCorrectionChecked());
    app.click("HorizontalCorrectionPop/Don't ask again");
    app.click("HorizontalCorrectionPop/OK");
    EXPECT_TRUE(app.camera().horizontalCorrectionChecked());
    app.click(option);
    EXPECT_FALSE(app.camera().horizontalCorrectionChecked());
    app.click(option);
    EXPECT_TRUE(app.camera().horizontalCorrectionChecked());
}

TEST(VideoPage, RollsAndLocksThePictureOfTheFirstModel) {
    ProgramWithPicture app("4c01");
    // The spy must exist before the first change. It counts one restart for turning portrait on
    // with its lock and one for turning both off.
    QSignalSpy restarts(&app->cameras, &CameraZeruzezera::cameraRestart);
    app.evaluate("Views.softwareSettings.openVideoSettings()");
    app.typeInto("fineTuning", "-0.4");
    // The camera counts the roll in tenths, so a typed -0.4 becomes -4.
    EXPECT_TRUE(eventually([&] { return app.camera().settings().value(CameraSetting::Roll) == -4; }));
    EXPECT_FALSE(app.find("Low resolution"));

    app.click("portraitOption/DefGestureControl");
    app.click("PortraitModePop/Lock portrait");
    app.click("PortraitModePop/OK");
    EXPECT_TRUE(app.camera().enableVerticalMode() && app.camera().forcedVertical());

    app.evaluate("Views.softwareSettings.openVideoSettings()");
    app.click("portraitOption/DefGestureControl");
    // The lock isn't touched this time: turning portrait off has to release it too.
    app.click("PortraitModePop/OK");
    EXPECT_FALSE(app.camera().enableVerticalMode() || app.camera().forcedVertical());
    EXPECT_EQ(restarts.size(), 2);
}

TEST(VideoPage, NamesItsSwitchLikeTheQuestionAndTheNoticeOfStrangePortraits) {
    ProgramWithPicture app("4c04");
    app.evaluate("Views.softwareSettings.openVideoSettings()");
    app.click("VideoSettings/Portrait video/DefGestureControl");
    EXPECT_TRUE(app.shows("PortraitModePop/Turn on portrait video?"));
    // The notice is asked for directly, without bringing the preview into this state.
    EXPECT_EQ(noticeOf(PreviewState::PreviewVirtualStreamNotSupport, &app.camera(), false, {}).use,
              "open_vectical_setting_guidelines_1");
    app.click("PortraitModePop/Cancel");
    EXPECT_TRUE(app.hides("PortraitModePop"));
}

TEST(Gestures, TheLastOneSwitchesThemAllOffFirst) {
    ProgramWithPicture app;
    CameraKorva& camera = app.camera();
    camera.setEnableAllGestures(true);
    camera.setUseGesturePalm(false);
    camera.setUseGestureL(false);
    // Only the V gesture is left on, which makes it the last one when the whiteboard entry is
    // clicked below.
    camera.setUseGestureV(true);
    app.evaluate("Views.moreGesturePop.open()");
    // The commands of the setup must have gone out before the log is measured, or they would be
    // taken for those of the click.
    camera.monitor().waitForSeries();
    const std::size_t before = app.commands().size();
    app.click("DefMoreGesture/Whiteboard");
    camera.monitor().waitForSeries();
    EXPECT_FALSE(camera.enableAllGestures() || camera.useGestureV());
    // The switch for all gestures, A27, has to go out before A5, the command for the single one.
    EXPECT_THAT(app.commands().substr(before), testing::ContainsRegex("A27 .*A5 "));
    app.click("DefMoreGesture/Tracking");
    // Switching one gesture on must bring the common switch back as well, or the gesture would
    // stay without effect.
    EXPECT_TRUE(camera.enableAllGestures() && camera.useGesturePalm());
}

TEST(AudioPage, SetsPickupAndVolumeOfTheSecondGeneration) {
    ProgramWithPicture app("4c04");
    app->settings.setEnableHostAdjustMicrophoneVolume(true);
    app.evaluate("Views.softwareSettings.openAudioSetting()");
    app.click("AudioSettings/Far");
    EXPECT_EQ(app.camera().audioCaptureMode(), 1);
    app.click("Mute the microphone in privacy mode/DefGestureControl");
    EXPECT_TRUE(app.camera().ultiPrivacyModeChecked());
    app.typeInto("inputVolume", "35");
    // The page counts in percent and the system from 0 to 1, so 35 becomes 0.35. Half a percent of
    // rounding is allowed.
    EXPECT_NEAR(app->microphones.microphoneVolume(), 0.35, 0.005);
}

TEST(AudioPage, OffersOnlyTheOriginalSoundIn4KPortrait) {
    ProgramWithPicture app;
    app.evaluate("Views.softwareSettings.openAudioDirectionSetting()");
    app.click("AudioSettings/Focus");
    EXPECT_EQ(app.camera().audioDirectionMode(), 2);

    app.turnPortraitVideoOn();
    app->previewer.setCurFormat("2176x3840P30");
    // Nobody clicks here: the change to 4K portrait itself must move the sound from mode 2 to 3.
    ASSERT_TRUE(
        eventually([&] { return app->previewer.is4kVertical() && app.camera().audioDirectionMode() == 3; }));
    app.click("AudioSettings/Wide");
    // The click on Wide is refused with a reason, and the mode stays as it was.
    EXPECT_EQ(app.camera().audioDirectionMode(), 3);
    EXPECT_TRUE(app.shows("Wide isn't available in 4K portrait"));
}

}  // namespace
