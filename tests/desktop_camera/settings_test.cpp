/*
 * Checks what reaches the camera, what the application is told and what the getters show when
 * settings are changed, refused, reported by the camera or reset. Tables of setters are run
 * against a simulated camera whose controls can be preset, made to fail, to hang or to answer
 * late. Signals, commands and events pile up between checks, so tests read them once to discard
 * what came before the step they look at. Work goes on in the background, which is why results are
 * read after settle() or inside eventually().
 */
#include <cmath>
#include <set>

#include "connected_camera.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/device/changed_settings.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera/sound/camera_sound.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;

namespace {

// One row of the tables below: a call and everything it must cause. goThrough() makes the call
// three times, once refused, once accepted and once repeated, and the last two fields describe the
// repetition.
struct Setter {
    const char* name;
    std::function<void(CameraKorva&)> set;
    // The control, a space and the value, as the simulated camera lists it. The space is required,
    // since goThrough() cuts the control off there. Rows that share a word build on each other:
    // A27 goes 6c00, 6c01, 6c03, 6c07, one more bit each time, so moving or adding a row changes
    // what later rows must expect.
    const char* command;
    // Compared as a whole, so order and number count. The first entry must be the setting's own
    // signal, because the refused call is checked against it.
    QStringList signals_sent;
    QStringList events;
    // What the repeated call still tells. Some rows expect only the cancelled preset here, since
    // asking again for the same value ends a preset too.
    QStringList signals_when_unchanged = {};
    // True for rows whose command goes out again although the value is the same, such as Iso and
    // WhiteBalance.
    bool sent_when_unchanged = false;
};

const QString kAdjusted = QStringLiteral("adjust_camera_settings");
const QString kCancelled = QStringLiteral("presetSceneCancelSelected");

// Fills the first two fields of a row from one expression: SET(setRoll(5)) gives the text
// "setRoll(5)" for failure messages and a lambda that calls camera.setRoll(5).
#define SET(call) #call, [](CameraKorva & camera) { camera.call; }

/// Each changes something on a new camera that went through those before it.
const Setter kSetters[] = {
    {SET(setAiZoomChecked(true)), "A27 9100", {"aiZoomCheckedChanged", kCancelled}, {kAdjusted}},
    {SET(setAiZoomChecked(false, Asker::RemoteControl)),
     "A27 9000",
     {"aiZoomCheckedChanged", kCancelled},
     {}},
    {SET(setHdrChecked(true)),
     "A27 9400",
     {"hdrCheckedStateChanged", kCancelled, "compensationChanged"},
     {kAdjusted}},
    {SET(setMirrorChecked(true)), "A27 9c00", {"mirrorCheckedChanged"}, {kAdjusted}},
    {SET(setEnableAllGestures(false)), "A27 8c00", {"enableAllGesturesChanged"}, {kAdjusted}},
    {SET(setVerticalModeEnabled(true)),
     "A27 ac00",
     {"verticalModeChanged"},
     {kAdjusted},
     {"verticalModeChanged"}},
    {SET(setStartupParamsEnabled(true)), "A27 ec00", {"enableStartupParamsChanged"}, {}},
    {SET(setSingleTapTrackingEnabled(false)), "A27 6c00", {"enableSingleTapTrackingChanged"}, {kAdjusted}},
    {SET(setAutoTrackingEnabled(true)), "A27 6c01", {"enableAutoTrackingChanged"}, {kAdjusted}},
    {SET(setSmartAdjustmentChecked(true)), "A27 6c03", {"smartAdjustmentCheckStateChanged"}, {kAdjusted}},
    {SET(setForcedVertical(true)),
     "A27 6c07",
     {"forcedVerticalChanged"},
     {kAdjusted},
     {"forcedVerticalChanged"}},
    {SET(setUltiPrivacyModeChecked(true)), "A27 6c0f", {"ultiPrivacyModeChanged"}, {kAdjusted}},
    {SET(setVerticallyMirrorChecked(true)), "A27 6c1f", {"verticallyMirrorCheckedChanged"}, {kAdjusted}},
    {SET(setLowResolution(true)), "A27 6c3f", {"lowResolutionChanged"}, {kAdjusted}},
    {SET(setTrackingSpeed(2)), "A18 02", {"trackingSpeedChanged"}, {kAdjusted}},
    {SET(setTrackingSpeed(0, Asker::RemoteControl)), "A18 00", {"trackingSpeedChanged"}, {}},
    {SET(setCompositionType(3)), "A19 03", {"compositionTypeChanged", kCancelled}, {kAdjusted}, {kCancelled}},
    {SET(setAntiFlash(2)), "power_line 2", {"antiFlashChanged"}, {kAdjusted}},
    {SET(setAntiFlash(0)), "power_line 3", {"antiFlashChanged"}, {kAdjusted}},
    {SET(setAudioDenoise(false)), "A7 00", {"audioDenoiseChanged"}, {}},
    {SET(setAudioCaptureMode(2)), "B20 02", {"audioCaptureModeChanged", kCancelled}, {"switch_voice_plus"}},
    {SET(setAudioCaptureMode(1, Asker::Preset)), "B20 01", {"audioCaptureModeChanged"}, {}},
    {SET(setDefaultTrackMode(1)), "B26 01", {"defaultTrackModeChanged"}, {}},
    {SET(setHorizontalCorrectionChecked(true)),
     "B28 01",
     {"horizontalCorrectionCheckStateChanged"},
     {kAdjusted}},
    {SET(setPrivacyModeChecked(true)), "B15 0100", {"privacyModeChanged"}, {}},
    {SET(setPrivacyModeChecked(false)), "B15 0000", {"privacyModeChanged"}, {}},
    {SET(setUseGestureOK(false)), "A5 1e", {"useGestureOKChanged"}, {kAdjusted}},
    {SET(setUseGesturePalm(false)), "A5 1c", {"useGesturePalmChanged"}, {kAdjusted}},
    {SET(setUseGestureL(false)), "A5 18", {"useGestureLChanged"}, {kAdjusted}},
    {SET(setUseGestureV(false)), "A5 10", {"useGestureVChanged"}, {kAdjusted}},
    {SET(setUseGestureRock(false)), "A5 00", {"useGestureRockChanged"}, {kAdjusted}},
    {SET(setRoll(5)), "roll 50", {"rollChanged"}, {kAdjusted}},
    {SET(settings().set(CameraSetting::Brightness, 0.7)),
     "brightness 70",
     {"brightnessChanged", kCancelled},
     {},
     {kCancelled}},
    {SET(settings().set(CameraSetting::Contrast, 0.1, Asker::RemoteControl)),
     "contrast 10",
     {"contrastChanged", kCancelled},
     {},
     {kCancelled}},
    {SET(settings().set(CameraSetting::Saturation, 1, Asker::Preset)),
     "saturation 100",
     {"saturationChanged"},
     {}},
    {SET(settings().set(CameraSetting::Sharpness, 0.255, Asker::Preset)),
     "sharpness 25",
     {"sharpeningLevelChanged"},
     {}},
    {SET(settings().set(CameraSetting::Compensation, 0.5)),
     "A9 3200",
     {"compensationChanged", kCancelled},
     {},
     {kCancelled}},
    {SET(settings().set(CameraSetting::Iso, 9)),
     "A25 2003",
     {"isoChanged", kCancelled},
     {},
     {"isoChanged", kCancelled},
     true},
    {SET(settings().set(CameraSetting::Shutter, 24, Asker::Preset)),
     "A29 1e00",
     {"shutterChanged"},
     {},
     {"shutterChanged"},
     true},
    {SET(settings().set(CameraSetting::AutoWhiteBalance, 0)),
     "white_balance 5000",
     {"autoWhiteBalanceChanged", kCancelled},
     {},
     {"autoWhiteBalanceChanged", kCancelled},
     true},
    {SET(settings().set(CameraSetting::WhiteBalance, 6000)),
     "white_balance 6000",
     {"whiteBalanceChanged", kCancelled},
     {},
     {"whiteBalanceChanged", kCancelled},
     true},
    {SET(setAutoFocusChecked(false)), "focus 50", {"autoFocusCheckStateChanged", kCancelled}, {kAdjusted}},
    {SET(setManualFocusValue(70)), "focus 70", {"manualFocusValueChanged", kCancelled}, {kAdjusted}},
};

// A separate table because it runs on a 4c06, while the long one runs on a 4c04.
const Setter kSettersOfThirdGeneration[] = {
    {SET(setAudioDirectionMode(3)),
     "B31 03",
     {"audioDirectionModeChanged", kCancelled},
     {"audio_mode_switch"}},
};

#undef SET

// A snapshot in the order of settingRows(), so two of them can be compared entry by entry, either
// before and after a step or between two objects for the same camera.
std::vector<double> valuesOf(const CameraKorva& camera) {
    std::vector<double> values;
    for (const SettingRow& row : settingRows())
        values.push_back(camera.settings().value(row.setting));
    return values;
}

// Takes one camera through all rows without resetting it, so each row starts from what the
// previous ones left behind.
void goThrough(std::span<const Setter> setters, const char* product) {
    const platform::clock::Faster faster(100);  // A refused value is tried again for some seconds.
    ConnectedCamera camera(product, {"A9=1400"}, kNoReports);
    const auto events = [&] {
        QStringList names = camera.events();
        names.removeAll("adjust_image_settings");  // Seconds after a burst of changes.
        return names;
    };
    for (const Setter& setter : setters) {
        SCOPED_TRACE(setter.name);
        // Takes the text up to the first space: "A27 9100" gives "A27", and the next lines then
        // make just that control fail.
        const std::string control(setter.command, std::strchr(setter.command, ' '));
        const std::vector<double> before = valuesOf(*camera);
        camera.set({"fail." + control + "=1"});
        setter.set(*camera);
        camera.settle();
        // A refused value may be shown at first and taken back later. Both nothing told and the
        // setting's own signal are therefore accepted, and a toast about the failure is ignored.
        QStringList refused = camera.told();
        refused.removeAll("showToast");
        EXPECT_TRUE(refused.isEmpty() || refused.contains(setter.signals_sent.front())) << "or it went back";
        // Whatever was shown in between, the values must end where they began, and a change that
        // failed must not be counted as an event.
        EXPECT_EQ(valuesOf(*camera), before);
        EXPECT_EQ(events(), QStringList());

        camera.set({"fail." + control + "=0"});
        // Throws away the attempts made while the control failed, so that the comparison below
        // sees the accepted call alone.
        camera.commands();
        setter.set(*camera);
        camera.settle();
        EXPECT_EQ(camera.commands(), QStringList(setter.command));
        EXPECT_EQ(camera.told(), setter.signals_sent);
        EXPECT_EQ(events(), setter.events);

        // The same call once more, now with nothing left to change.
        setter.set(*camera);
        camera.settle();
        EXPECT_EQ(camera.commands(),
                  setter.sent_when_unchanged ? QStringList(setter.command) : QStringList());
        EXPECT_EQ(camera.told(), setter.signals_when_unchanged);
        // The events of the repetition are not checked, only removed, or they would turn up in the
        // next row.
        events();
    }
}

/// Does in the camera itself what a command did, and takes the report that tells of it.
void changeThere(ConnectedCamera& camera, QString command) {
    // A command as listed, "A27 9100", becomes the form in which the simulated camera is set,
    // "A27=9100". The parameter is a copy because replace() changes it in place.
    camera.set({command.replace(' ', '=').toStdString()});
    int mode = 0;
    uvc::VideoModeAuxiliaryData report;
    EXPECT_TRUE(camera->link().vendor->GetVideoMode(mode, report));
    // Handing over the mask directly makes the application read the marked settings at once,
    // without waiting for a regular report.
    camera->changedSettings().take(report.value_mask);
    camera.settle();
}

}  // namespace

// goThrough() connects a new camera for each table, so the words expected in one don't depend on
// the other.
TEST(CameraSettings, AreThoseThatTheCameraAccepts) {
    goThrough(kSetters, "4c04");
    goThrough(kSettersOfThirdGeneration, "4c06");
}

/// Tells what a new setting still lacks.
TEST(CameraSettings, EachIsKeptByTheCameraWithinItsLimitsAndFollowsIt) {
    // Picks a value that differs from the present one and lies within the limits. A switch is
    // flipped; a number takes the middle, or the lower limit if it is there already: with limits 0
    // and 100 and a value of 50, the middle is 50, so 0 is chosen.
    const auto another = [](const SettingRow& row, const Reading& now) {
        if (row.unit == SettingRow::Switch) {
            EXPECT_LE(now.value, 1) << "it is more than a switch";
            return now.value == 0 ? 1.0 : 0.0;
        }
        if (row.unit == SettingRow::Level) return 0.25;
        EXPECT_LT(now.least, now.most) << "a number needs limits";
        const double middle = std::floor((now.least + now.most) / 2);
        return middle != now.value ? middle : now.least;
    };
    // Shared by both products, so a setting that one model lacks still counts if the other one
    // keeps it.
    std::set<CameraSetting> kept;
    for (const char* product : {"4c04", "4c06"}) {
        ConnectedCamera camera(product, {}, kNoReports);
        CameraSettings& settings = camera->settings();
        camera->changedSettings().take({});  // The first report only tells how the camera began.
        for (const SettingRow& row : settingRows()) {
            SCOPED_TRACE(row.name);
            // Without a way to read it from the camera, a setting can't be compared and never
            // enters the set counted at the end.
            if (!row.access.read) continue;
            CameraAnswers answers(camera->link());
            if (row.needs && !camera->can(*row.needs)) {
                EXPECT_FALSE(row.read(answers)) << "the simulated camera has what its model lacks";
                camera.takeUnknown();
                continue;
            }
            const double before = settings.value(row.setting);
            const double value = another(row, settings.told(row.setting));
            // Discards earlier signals, so that the one looked for below can only come from this
            // change.
            camera.told();
            settings.set(row.setting, value);
            camera.settle();
            EXPECT_TRUE(!row.changed || camera.told().contains(row.changed)) << "no signal " << row.changed;
            // Asks the camera itself and not the application's own copy, which would show the new
            // value even if nothing had been sent.
            const std::optional<Reading> after = row.read(answers);
            ASSERT_TRUE(after) << "the simulated camera doesn't know it";
            EXPECT_NEAR(after->value, value, 0.01);
            kept.insert(row.setting);

            // Only rows with flags go on to the second half, where the change starts in the camera
            // and must be learnt from its report.
            if (row.flags == 0) continue;
            // The command that carried the new value is remembered before the setting goes back.
            // Replayed inside the camera afterwards, it brings that value again, and the
            // application can know it only from the report.
            const QString command = camera.commands().last();
            settings.set(row.setting, before);
            camera.settle();
            changeThere(camera, command);
            EXPECT_NEAR(settings.value(row.setting), value, 0.01) << "the simulated camera doesn't report it";
        }
    }
    // Each setting counts once however many products keep it. With 20 rows, for example, 19 would
    // have to be in the set.
    EXPECT_EQ(kept.size() + 1, settingRows().size()) << "only privacy is told by the report";
}

TEST(CameraSettings, StayLocalWhereTheModelHasNone) {
    // On a 4c03 both switches must change what is shown without a single command going out.
    ConnectedCamera camera("4c03");
    camera->setSmartAdjustmentChecked(true);
    camera->setHorizontalCorrectionChecked(true);
    EXPECT_TRUE(camera->smartAdjustmentChecked() && camera->horizontalCorrectionChecked());
    EXPECT_EQ(camera.commands(), QStringList());
}

TEST(CameraSettings, GesturesWithoutTheirMasterSwitchGoOffAtTheStart) {
    const ConnectedCamera camera("4c06", {"A27=8000"});
    // Asks the simulator directly for what was sent while connecting. By the gesture rows of the
    // table above, 4 is the L gesture, 8 is V and 2 is the palm: 1b lacks 4, 13 also lacks 8 and
    // 11 also lacks 2, so one gesture goes off with each write.
    const QString commands = QString::fromStdString(Camsim::tell({"commands", camera.serial()}));
    EXPECT_TRUE(commands.contains("A5 1b\nA5 13\nA5 11\n")) << qPrintable(commands);
}

TEST(CameraSettings, TheLimitOfTheHorizontalCorrectionIsToldOnce) {
    ConnectedCamera camera("4c06", {"B28=01"}, kNoReports);
    uvc::VideoModeAuxiliaryData report;
    report.flag_bit6 = true;
    // The identical report comes twice, and only the first may lead to a message.
    for (int i = 0; i < 2; ++i)
        camera->reports().take(VideoMode::Normal, report);
    EXPECT_EQ(camera.told().count("showHorizontalCorrectionErrorToast"), 1);
}

/// Others end a mode or an area when they hear of these.
TEST(CameraSettings, ANewActiveCameraTellsOfNoPrivacyAndNoCorrection) {
    // The correction is on from the start, so its signal is missing below because it is held back
    // and not because there is nothing to tell.
    ConnectedCamera camera("4c06", {"B28=01"}, kNoReports);
    camera->RefreshUI();
    const QStringList told = camera.told();
    EXPECT_TRUE(told.contains("mirrorCheckedChanged"));
    EXPECT_FALSE(told.contains("privacyModeChanged") ||
                 told.contains("horizontalCorrectionCheckStateChanged"));
}

TEST(CameraSettings, AiZoomBringsItsOwnComposition) {
    ConnectedCamera camera("4c05", {"A19=02"});
    // Switches AI zoom on for the given asker and off again, so that the next call has something
    // to switch on. The composition is read after both steps.
    const auto composition = [&](Asker asker) {
        camera->setAiZoomChecked(true, asker);
        camera.settle();
        camera->setAiZoomChecked(false);
        return camera->compositionType();
    };
    EXPECT_EQ(composition(Asker::User), 1) << "a host camera has no half body";
    EXPECT_EQ(composition(Asker::Preset), 2) << "but a preset may say so";
    // With the composition's control failing, a user must still end up with 1.
    camera.set({"fail.A19=1"});
    const platform::clock::Faster faster(100);  // Only now: it also brings the camera's own reports sooner.
    EXPECT_EQ(composition(Asker::User), 1);
}

TEST(CameraSettings, ALateReportDoesNotBringPrivacyBack) {
    ConnectedCamera camera("4c06");
    // Hands in a report and returns what is shown right after it, with no waiting in between.
    const auto reported = [&](bool privacy) {
        uvc::VideoModeAuxiliaryData report;
        report.privacy = privacy;
        camera->reports().take(VideoMode::Normal, report);
        return camera->privacyModeChecked();
    };
    EXPECT_TRUE(reported(true));
    // From here on, a report that says otherwise is disregarded for a while, since it may have
    // been made before the camera took the change.
    camera->setPrivacyModeChecked(false);
    EXPECT_FALSE(reported(true));
    // Every try hands in a new report, so this holds as soon as one of them is accepted.
    EXPECT_TRUE(eventually([&] { return reported(true); })) << "after its second the report counts again";
}

TEST(CameraSettings, PrivacyIsSwitchedOnce) {
    ConnectedCamera camera("4c06");
    // Connecting has to be over first, or its own signals could be counted with those of the
    // switch.
    ASSERT_TRUE(eventually([&] { return camera.events().contains("connect_camera"); }));
    for (const bool on : {true, false}) {
        camera.told();
        camera->setPrivacyModeChecked(on);
        // Several polls pass, enough for an outdated report to arrive. If it were believed,
        // privacy would flip back and forth and the signal would be counted more than once.
        QTest::qWait(5 * kPollInterval);
        EXPECT_EQ(camera.told().count("privacyModeChanged"), 1) << "the camera reports it one question late";
        EXPECT_EQ(camera->privacyModeChecked(), on);
    }
}

TEST(CameraSettings, FourKPortraitForcesItsAudioMode) {
    const QString four_k = QStringLiteral("2176x3840P30");
    {
        // The block ends this camera before the next one is connected. Here the portrait format
        // moves the mode to 2 and the ordinary one moves it back to 0, each with its own text.
        ConnectedCamera camera("4c04");
        EXPECT_EQ(camera->sound().GetResolutionText(four_k),
                  "4k30_not_support_far_near_mode, switch_liveborad_mode");
        EXPECT_EQ(camera->audioCaptureMode(), 2);
        EXPECT_EQ(camera->sound().GetResolutionText("1920x1080P30"), "res_change_detected, switch_near_mode");
        EXPECT_EQ(camera->audioCaptureMode(), 0);
        EXPECT_EQ(camera.commands(), QStringList()) << "the camera does it by itself";
    }
    // This model starts in the mode that the format asks for, so neither entering nor leaving the
    // format has anything to tell.
    ConnectedCamera camera("4c06", {"B31=03"});
    EXPECT_EQ(camera->sound().GetResolutionText(four_k), "") << "it is in that mode already";
    EXPECT_EQ(camera->sound().GetResolutionText("1920x1080P30"), "");
}

TEST(CameraSettings, AnAudioModeThatCannotBeReadStays) {
    for (const auto& [product, control] : {std::pair("4c04", "B20"), std::pair("4c06", "B31")}) {
        ConnectedCamera camera(product, {control + std::string("=01")});
        // Set only after connecting, so the mode 1 has already been read and there is a value to
        // keep.
        camera.set({"fail." + std::string(control) + "=1"});
        EXPECT_EQ(camera->sound().GetResolutionText("1920x1080P30"), "");
        // Each product uses one of the two modes and the other stays 0, so the sum is 1 for both:
        // 1 + 0 for the 4c04 and 0 + 1 for the 4c06.
        EXPECT_EQ(camera->audioCaptureMode() + camera->audioDirectionMode(), 1) << product;
        EXPECT_EQ(camera.told(), QStringList());
    }
}

TEST(CameraReset, LeavesItToNewerCameras) {
    for (const char* product : {"4c05", "4c04"}) {
        ConnectedCamera camera(product);
        // Looking for this event also clears the list, so the check for no events further down
        // covers the reset alone.
        ASSERT_TRUE(eventually([&] { return camera.events().contains("connect_camera"); }));
        camera->resetCameraSettings();
        ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
        // The first command sent must already be A14, without a series of single settings before
        // it.
        EXPECT_EQ(camera.commands().join(' ').left(4), "A14 ") << product;
        const QStringList told = camera.told();
        EXPECT_TRUE(told.contains("toneCurveResetRequested") && !told.contains("brokenOff"));
        EXPECT_EQ(camera.events(), QStringList());

        // The same reset again, now without an answer. It must still come to an end, this time
        // with brokenOff.
        camera.set({"hang.A=1"});
        camera->resetCameraSettings();
        ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
        EXPECT_TRUE(camera.told().contains("brokenOff"));
    }
}

TEST(CameraReset, PassesOverASettingThatHangs) {
    ConnectedCamera camera("4c04::v2.5.6.8_build6", {"A18=02", "power_line=2"});
    // Hangs only after the connection has read the speed 2, which is the value that must remain.
    camera.set({"hang.A18=1"});
    camera->resetCameraSettings();
    ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
    EXPECT_EQ(camera->trackingSpeed(), 2) << "what the camera didn't take isn't shown";
    // Going from 2 to 0 shows that the reset carried on behind the setting that hung.
    EXPECT_EQ(camera->antiFlash(), 0) << "the next setting";
    EXPECT_FALSE(camera.told().contains("brokenOff"));
}

TEST(CameraReset, IsBrokenOffWhenTheCameraFallsSilent) {
    ConnectedCamera camera("4c04::v2.5.6.8_build6", {"power_line=2"});
    camera.set({"hang.A=1"});
    camera->resetCameraSettings();
    ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
    EXPECT_TRUE(camera.told().contains("brokenOff"));
    // The reset begins by sending B12 and has to send it once more at its end, even when
    // everything in between was given up.
    EXPECT_TRUE(camera.commands().last().startsWith("B12 00")) << "the lower resolution must end";
}

TEST(CameraReset, KeepsWhatTheUserChangesMeanwhile) {
    ConnectedCamera camera("4c01", {"A27=2e04"});
    camera.set({"delay.A27=20"});  // All switches share this word, which both threads read and write back.
    camera->resetCameraSettings();
    // These calls come right after the reset has started, so they run alongside it. What the user
    // chose must win over the default, while the mirror, which nobody touched, must still go off.
    camera->setAntiFlash(2);
    camera->setAutoTrackingEnabled(true);
    camera->setUltiPrivacyModeChecked(true);
    ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
    EXPECT_EQ(camera->antiFlash(), 2);
    EXPECT_TRUE(camera->enableAutoTracking() && camera->ultiPrivacyModeChecked());
    EXPECT_FALSE(camera->mirrorChecked());
    // The last writes must have reached the camera before a second object reads it.
    camera.settle();
    // A second object for the same camera knows only what it reads there, so equal values mean
    // that neither thread's write to the shared word was lost.
    CameraKorva readAnew(camera->link().record);
    readAnew.Init();
    EXPECT_EQ(valuesOf(readAnew), valuesOf(*camera));
}

TEST(CameraReset, LeavesTheFormatsForTheEnd) {
    // A5=00 starts with every gesture off, which gives the five A5 writes in a row below, one for
    // each gesture.
    ConnectedCamera camera("4c04::v2.5.6.8_build6", {"A27=2e24", "A5=00", "A18=02"}, kNoReports);
    camera->resetCameraSettings();
    ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
    // Keeps the word before the first space, so "A5 1e" counts as "A5": the order is checked here
    // and the values are left to other tests.
    QStringList controls;
    for (const QString& command : camera.commands())
        controls += command.section(' ', 0, 0);
    EXPECT_EQ(
        controls.join(' ').toStdString(),
        "B12 B20 A27 white_balance A9 A2 A27 B22 A27 A5 A5 A5 A5 A5 A18 A27 A27 A26 zoom B26 A2 A27 A27 B12");
}

TEST(CameraReset, PutsBackEachSettingOfAnOlderCamera) {
    for (const char* product : {"4c04::v2.5.6.8_build6", "4c01"}) {
        SCOPED_TRACE(product);
        // Every control listed starts away from its default, because a setting that is already
        // right would pass even if the reset left it out.
        ConnectedCamera camera(product, {"A27=2e04", "A5=00", "A7=00", "A18=02", "A19=03", "power_line=2"});
        EXPECT_TRUE(camera->mirrorChecked() && camera->enableVerticalMode() && !camera->useGestureV());
        camera->resetCameraSettings();
        EXPECT_TRUE(camera->reset().running()) << "the caller doesn't wait for the camera";
        ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
        EXPECT_FALSE(camera->mirrorChecked() || camera->enableVerticalMode() || camera->forcedVertical() ||
                     camera->settings().on(CameraSetting::Hdr));
        EXPECT_TRUE(camera->enableAllGestures() && camera->useGestureOK() && camera->useGestureV());
        EXPECT_EQ(camera->useGestureRock(), !camera->isOstrel());
        EXPECT_TRUE(camera->audioDenoise());
        EXPECT_EQ(camera->trackingSpeed(), 1);
        EXPECT_EQ(camera->compositionType(), 1);
        EXPECT_EQ(camera->antiFlash(), 0);
        const QStringList told = camera.told();
        // Many settings change, yet each of these may be told only once for the whole reset.
        for (const char* signal : {"presetSceneInfosChanged", "mirrorCheckedChanged", "finished"})
            EXPECT_EQ(told.count(signal), 1) << signal;
        // Compares what is shown with what a new object reads from the camera, which finds values
        // reset in one place only.
        CameraKorva readAnew(camera->link().record);
        readAnew.Init();
        EXPECT_EQ(valuesOf(readAnew), valuesOf(*camera));
        EXPECT_EQ(readAnew.compositionType(), 1);
        // A reset must not be counted as the user adjusting settings.
        EXPECT_FALSE(camera.events().contains(kAdjusted));
    }
}
