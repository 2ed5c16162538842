/*
 * Plays a phone's page against the whole running program, with simulated cameras at the other end.
 * A page takes control, sends change requests and reads what the program pushes back, and the
 * tests compare three views of one setting: the push, the camera's record in a fresh snapshot, and
 * the effect on the camera or the virtual camera service. The program runs in the test's own
 * process, so tests also reach into its objects, click its buttons and watch its signals. Messages
 * travel through a socket and events, hence the waiting with next, settle and eventually.
 */
#include <QSignalSpy>

#include <google/protobuf/text_format.h>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/remote/server/outgoing.h"
#include "desktop/remote/server/own_page.h"
#include "platform/system/process.h"
#include "remote_fixture.h"
#include "support/tool_process.h"
#include "support/video_call.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace Webcam;
using testing::HasSubstr;

namespace {

/// A page that holds control of the running program.
struct Controlled {
    // Control is taken here, so a test can send changes at once. The list is what the page was
    // told at that moment and doesn't follow later changes; snapshot() is for those.
    explicit Controlled(std::vector<std::string> cameras = {"--camera", "4c06"})
        : app(withRemoteControl(std::move(cameras))), page(pageAddress(app)), list(page.takeControl()) {}

    /// The active camera's record as a page gets it that takes control now.
    DeviceBasicInfo snapshot() {
        // Messages still on their way are let in first and then thrown away, so that the list read
        // next answers this request and isn't an older one.
        page.settle();
        page.received.clear();
        return page.takeControl().basicinfo(app->cameras.cameraIdx());
    }
    /// `record` is a part of a ValueChangeNotification in text format.
    void change(ParamType type, const std::string& record) {
        Request request = RemotePage::changeRequest(type);
        google::protobuf::TextFormat::Parser parser;
        // The record is merged into the request that changeRequest has filled, so the type stays.
        // A typing error in the record ends only this method, but the test is marked as failed.
        ASSERT_TRUE(parser.MergeFromString(record, request.mutable_valuechangenotify()));
        page.send(request);
    }
    /// Whether a change of this type is pushed whose text format holds the record.
    bool pushes(ParamType type, const std::string& record) {
        // Changes of the same type that carry a plain newValue are passed over, since this looks
        // for structured ones. The record may be any connected part of the text, so a trailing
        // space in it is what marks the end of a number.
        return page
            .next([&](const Response& response) {
                const ValueChangeNotification& change = response.valuechangenotify();
                return change.paramtype() == type && !change.has_newvalue() &&
                       change.ShortDebugString().find(record) != std::string::npos;
            })
            .hasvaluechangenotify();
    }
    void chooseCamera(const std::string& serial) {
        Request request;
        request.set_hasswitchdevicerequest(true);
        // The current camera is left empty, so the choice rests on the new serial number alone.
        request.mutable_switchdevicerequest()->set_curdeviceserialnum("");
        request.mutable_switchdevicerequest()->set_newdeviceserialnum(serial);
        page.send(request);
    }
    PresetUpdateResponse edit(PresetUpdateRequest::PresetUpdateType type, int id = 0,
                              const std::string& serial = {}) {
        Request request;
        request.set_haspresetupdaterequest(true);
        PresetUpdateRequest& edit = *request.mutable_presetupdaterequest();
        edit.set_type(type);
        edit.set_position(id);
        edit.set_name("Desk");
        // Without a serial number the edit is for the active camera. A test passes another one to
        // see the edit refused.
        edit.set_curdeviceserialnum(serial.empty() ? app.serial() : serial);
        page.send(request);
        return page.next(&Response::haspresetupdateresponse).presetupdateresponse();
    }

    // The order of these members counts: the page needs the address of the running program, and
    // the list needs the page. In reverse, the page goes before the program ends.
    RunningProgram app;
    RemotePage page;
    DeviceInfoNotification list;
};

struct Setting {
    ParamType type;
    std::string sent;
    /// How the camera's record shows it then.
    std::string field;
    // What the program pushes back, if it isn't the text that was sent, for instance after a value
    // was limited. The default can read `sent` because that member is initialized earlier.
    std::string pushed = sent;
};

/// Also that each of them changes something at the other end, which isn't this program.
void expectBothWays(Controlled& desk, const std::vector<Setting>& settings,
                    const std::function<std::string()>& otherEnd) {
    for (const Setting& setting : settings) {
        SCOPED_TRACE(ParamType_Name(setting.type));
        // Taken before the request. A setting that already has the value sent would leave the
        // other end as it is and fail, so each row needs a value that differs from the present
        // one.
        const std::string before = otherEnd();
        desk.page.change(setting.type, setting.sent);
        EXPECT_EQ(desk.page.nextChange(setting.type, setting.pushed).curdeviceserialnum(), desk.app.serial());
        // The spaces end the value: "trackSpeed: 2 " doesn't match a speed of 20. The one added to
        // the record lets its last field match too, and an empty field matches by that space
        // alone.
        EXPECT_THAT(desk.snapshot().ShortDebugString() + ' ', HasSubstr(setting.field + ' '));
        EXPECT_TRUE(eventually([&] { return otherEnd() != before; }));
    }
}

/// What the service does to the picture.
std::string effectInService() {
    CameraMessageRequest question;
    question.set_type(QUERY_CAMERA);
    // The service is asked about this process, in which the program under test runs.
    question.set_pid(std::to_string(platform::ownProcessId()));
    CameraMessageResponse answer;
    // A failed exchange isn't reported here. The answer then stays as it was, and callers that
    // wait simply ask again.
    std::ignore = korva::vcam::Exchange(korva::vcam::kStatusPipe, question, answer);
    const CameraStatus& status = answer.status();
    // The picture's path is cut down to its bare name, so that the text doesn't depend on the
    // folder, as in "USE_BACKGROUND_REPLACE_IMAGE 2 71 default3".
    return ControlType_Name(status.type()) + ' ' + std::to_string(status.blur_mode()) + ' ' +
           std::to_string(status.blur_radius()) + ' ' + std::filesystem::path(status.path()).stem().string();
}

TEST(RemoteChanges, TellThePageThatPauseAreasAreBeingEdited) {
    Controlled desk;
    // This change starts in the program and not on the page, which can learn of it only from the
    // push.
    desk.app->areas.forbiddenAreas().setEnterSettingPage(true);
    EXPECT_EQ(desk.page.nextChange(PARAM_TRACK_FIRBOIDDEN_AREA, "1").curdeviceserialnum(), desk.app.serial());
    EXPECT_THAT(desk.snapshot().ShortDebugString(), HasSubstr("enableTrackForiddenArea: true"));
}

TEST(RemoteChanges, OfTheCameraAreAppliedPushedAndInItsRecord) {
    Controlled desk;
    // Rows run in order on one camera, and the last one still expects the fine tuning of 10 from
    // an earlier row. The fourth text is there where the program corrects or rewrites the value:
    // 5000 becomes 100, "abc" becomes 0, 1e300 becomes 10. The text "false" switches mirroring on,
    // because only "0" is false. Exposure is pushed as -1.700000, while the record has the whole
    // number -1.
    expectBothWays(
        desk,
        {
            {PARAM_ZOOM, "115", "curValue: 120 minValue: 100 maxValue: 400", "120"},
            {PARAM_MIRROR_VER, "false", "verticallyMirror: true", "1"},
            {PARAM_MIRROR_HOR, "1", "horizontallyMirror: true"},
            {PARAM_TRACK_SPEED, "2", "trackSpeed: 2"},
            {PARAM_COMPOSITION_STYLE_SWITCH, "1", "compositionStyleEnabled: true"},
            {PARAM_COMPOSITION_STYLE, "3", "compositionStyle: 3"},
            {PARAM_AUTO_TRACK, "1", "enableAutoTrack: true"},
            {PARAM_SINGLE_TAPTRACKING, "0", "enableSingleTapTracking: false"},
            {PARAM_EXPOSURE_COMPENSATION, "-1.7", "exposureCompensation: -1", "-1.700000"},
            {PARAM_AUTO_EXPOSURE, "0", "autoExposure: false"},
            {PARAM_ISO_VALUE, "7", "isoValue: 7"},
            {PARAM_SHUTTER_VALUE, "3", "shutterValue: 3"},
            {PARAM_AUTO_FOCUS, "0", "enableAutoFocus: false"},
            {PARAM_MANUAL_FOCUS_VALUE, "33.9", "maualFocus: 33", "33.000000"},
            {PARAM_AUTO_WHITEBALANCE, "0", "autoWhiteBalance: false"},
            {PARAM_WHITE_BALANCE_TEMP, "4200", "whiteBalanceValue: 4200"},
            {PARAM_BRIGHTNESS, "55", "brightness: 55"},
            {PARAM_CONTRAST, "29", "contrast: 29"},
            {PARAM_SATURATION, "5000", "satutation: 100", "100"},
            {PARAM_SHARPNESS, "abc", "sharpening: 0", "0"},
            {PARAM_HDR, "1", "hdr: true"},
            {PARAM_AUTI_FLICK, "2", "antiFlicker: 2"},
            {PARAM_IMAGE_FILTER, "7", "curImageFilter: 7"},
            {PARAM_AUDIO_MODE, "2", "audioDirectionMode: 2"},
            {PARAM_SMART_ADJUST, "1", "enableSmartAdjust: true"},
            {PARAM_PRIVACY_MODE, "1", "enablePrivacyMode: true"},
            {PARAM_GESTURE_PALM_SWITCH, "0", "gesturePlamEnabled: false"},
            {PARAM_GESTURE_V_SWITCH, "0", "gestureVEnabled: false"},
            {PARAM_GESTURE_L_SWITCH, "0", "gestureLEnabled: false"},
            {PARAM_GESTURE_ROCK_SWITCH, "0", "gestureRockEnabled: false"},
            {PARAM_GESTURE_OK_SWITCH, "0", "gestureOkEnabled: false"},
            {PARAM_GESTURE_TOTAL_SWITCH, "0", "gestureEnabled: false"},
            {PARAM_FINE_TUNING, "1e300", "funeTuningValue: 10", "10.000000"},
            {PARAM_DEFAULT_TRACK, "1", ""},
            {PARAM_VIDEO_MODE, "7", "VideoModeType: AUTOFRAMEING_MODE"},
            {PARAM_VIDEO_MODE, "6", "VideoModeType: DESKVIEW_MODE"},
            {PARAM_PITCH, "30", "pitch: 30", "30.000000"},
            {PARAM_VER_SCREEN_LOCK, "1", "resolution: \"vertical\" funeTuningValue: 10 verScreenLock: true"},
        },
        [&] {
            // The commands that the simulated camera has received. The text differs as soon as a
            // new one arrives, which proves that the setting went beyond the program.
            return Camsim::tell({"commands", desk.app.serial()});
        });
    EXPECT_EQ(cameraState(desk.app)["controls"].toObject()["brightness"].toObject()["value"], 55);
    desk.page.change(PARAM_IMAGEPARAM_RESET);
    desk.page.nextChange(PARAM_BRIGHTNESS, "50");
    // Sends the opposite of the present value, so that something changes whatever the default is.
    desk.page.change(PARAM_SAVE_IMAGEPARAM_PRESET, desk.app.camera().enableStartupParams() ? "0" : "1");
    EXPECT_TRUE(QSignalSpy(&desk.app.camera(), &CameraKorva::enableStartupParamsChanged).wait());
    // The camera restarts for these.
    desk.page.change(PARAM_LOWER_RES, "1");
    // Both requests are sent before either push is awaited, so the second one must not get lost
    // while the first is being carried out.
    desk.page.change(PARAM_VERTICAL_SCREEN, "1");
    desk.page.nextChange(PARAM_LOWER_RES, "1");
    desk.page.nextChange(PARAM_VERTICAL_SCREEN, "1");
}

TEST(RemoteChanges, OfThePickupGoToTheGenerationThatHasIt) {
    // Uses another model than the default of Controlled, as the test is about a setting that
    // depends on the generation.
    Controlled desk({"--camera", "4c04"});
    expectBothWays(desk, {{PARAM_AUDIO_CAPTURE_MODE, "1", "audioCaptureMode: 1"}}, [&] {
        return Camsim::tell({"commands", desk.app.serial()});
    });
}

TEST(RemoteChanges, OfEachControlOfThePageComeBackAndAreInTheRecord) {
    Controlled desk;
    // The second group is optional in the pattern so that a control without data-field is found as
    // well. It then fails below and doesn't slip through unnoticed.
    static const QRegularExpression kControl(R"-(data-type="(\w+)"(?: data-field="(\w+)")?)-");
    for (const QRegularExpressionMatch& control : kControl.globalMatch(ownPageFile("/v3/ostrel/")->content)) {
        SCOPED_TRACE(control.captured().toStdString());
        ParamType type{};
        ASSERT_TRUE(control.hasCaptured(2) && ParamType_Parse(control.captured(1).toStdString(), &type));
        // One text serves every kind of control: a switch reads "110" as on, and a number takes it
        // as far as its range allows. The push is therefore awaited by type, without its value.
        desk.page.change(type, "110");
        desk.page.nextChange(type);
        // The leading space keeps the name from matching the end of a longer one. A colon follows
        // a plain field, a space a nested message.
        EXPECT_THAT(desk.snapshot().ShortDebugString(),
                    testing::ContainsRegex(' ' + control.captured(2).toStdString() + "[: ]"));
    }
}

/// Also of those without a control on the page.
TEST(RemoteChanges, HaveTheNamesThatTheRowsOfTheSettingsSay) {
    for (const SettingRow& row : settingRows()) {
        const auto& [parameter, field] = row.phone;
        ParamType type{};
        // A row may have no name for the phone, which is fine. A name that is there has to match
        // the protocol to the letter, odd spellings included, and the field may be in either of
        // the two messages.
        EXPECT_TRUE(!parameter || ParamType_Parse(parameter, &type)) << parameter;
        EXPECT_TRUE(!field || DeviceSettingInfo::descriptor()->FindFieldByName(field) ||
                    DeviceBasicInfo::descriptor()->FindFieldByName(field))
            << field;
    }
}

TEST(RemoteChanges, OfTheModeEndATrackingThatWaitsForAPerson) {
    Controlled desk;
    CameraKorva& camera = desk.app.camera();
    // The second round also shows that the first one really ended the selection, since it has to
    // start a new one.
    for (const char* const mode : {"0", "4"}) {
        camera.autoTrackClicked(CameraKorva::App);
        ASSERT_TRUE(eventually([&] { return camera.selectingPerson(); }));
        desk.page.change(PARAM_VIDEO_MODE, mode);
        ASSERT_TRUE(eventually([&] { return !camera.people().modeChangePending(); })) << mode;
    }
    desk.page.nextChange(PARAM_VIDEO_MODE, "4");
}

TEST(RemoteChanges, FollowTheLargestPersonAndLeaveTheUserToChooseAnother) {
    Controlled desk;
    CameraKorva& camera = desk.app.camera();
    ASSERT_TRUE(eventually([&] { return desk.app->previewer.previewing(); }));
    // A mode chosen on the page starts tracking without anyone being picked at the PC.
    desk.page.change(PARAM_VIDEO_MODE, "1");
    EXPECT_TRUE(eventually([&] { return camera.autoTrackingMode(); }))
        << "who stands at the whiteboard can't reach the computer";
    // The first click ends the tracking that the page began. The second starts it from the PC,
    // where the user is asked to choose a person.
    desk.app.click("trackingButton");
    ASSERT_TRUE(eventually([&] { return !camera.autoTrackingMode(); }));
    desk.app.click("trackingButton");
    EXPECT_TRUE(eventually([&] { return camera.selectingPerson(); }));
}

TEST(RemoteChanges, OfPrivacyModeAreAskedAboutInAWindowAsLongAsThePhoneIsThere) {
    Controlled desk;
    RunningProgram& app = desk.app;
    Camsim::tell({"set", app.serial(), "privacy=1"});
    desk.page.nextChange(PARAM_VIDEO_PRIVACY_MODE, "1");
    // Closing the window only minimizes it here, so the program lives on and the question has to
    // bring the window back.
    app.window().close();
    ASSERT_TRUE(eventually([&] { return app.window().visibility() == QWindow::Minimized; }));
    // The page sends "1" although privacy is already on. This is its wish to leave the mode, and
    // the program answers with a question, not with a change.
    desk.page.change(PARAM_VIDEO_PRIVACY_MODE, "1");
    EXPECT_TRUE(app.shows("ExitprivacyPop"));
    EXPECT_NE(app.window().visibility(), QWindow::Minimized);
    // With the page gone nobody waits for the answer. The question goes, and the camera stays
    // private.
    desk.page.socket.close();
    EXPECT_TRUE(app.hides("ExitprivacyPop"));
    EXPECT_TRUE(app.camera().privacyModeChecked());
}

TEST(RemoteChanges, TurnNoPortraitPictureDownToTheDesk) {
    Controlled desk;
    desk.app.camera().setForcedVertical(true);
    desk.page.change(PARAM_VIDEO_MODE, "6");
    // The refusal reaches the page as a toast. The wanted mode is checked too, so that the change
    // isn't merely delayed.
    EXPECT_EQ(desk.page.next(&Response::hastoastnotify).toastnotify().content(), "bottom_smartfupai_disable");
    EXPECT_NE(desk.app.camera().modes().wanted(), VideoMode::DeskView);
}

TEST(RemoteChanges, OfTheModeWinOverThePresetToWhichTheCameraIsOnItsWay) {
    Controlled desk;
    CameraKorva& camera = desk.app.camera();
    PresetSceneManager& presets = desk.app->controls.presets();
    // Changes the mode at the camera itself and waits until the program has noticed, so that the
    // next step starts from a known mode.
    const auto enter = [&](VideoMode mode) {
        Camsim::tell({"set", desk.app.serial(), "mode=" + std::to_string(static_cast<int>(mode))});
        ASSERT_TRUE(eventually([&] { return camera.modes().mode() == mode; }));
    };
    // The preset is saved in the desk view, so going to it means a change of mode that competes
    // with the one from the page.
    enter(VideoMode::DeskView);
    presets.add();
    ASSERT_TRUE(eventually([&] { return presets.itemById(0).valid; }));
    // Slows the camera down, so that the page's request arrives while the preset is still being
    // carried out.
    Camsim::tell({"set", desk.app.serial(), "delay=50"});
    for (const int mode : {0, 4}) {
        enter(VideoMode::Normal);
        ASSERT_TRUE(eventually([&] { return presets.getSelectId() == PresetList::kNone; }));
        presets.use(0);
        desk.page.change(PARAM_VIDEO_MODE, std::to_string(mode));
        EXPECT_TRUE(eventually([&] { return presets.getSelectId() == PresetList::kNone; }));
        // Commands may still be in work when the selection is gone. The camera's mode is final
        // only after they are through.
        camera.monitor().waitForSeries();
        EXPECT_EQ(cameraState(desk.app)["mode"], mode);
    }
}

TEST(RemoteChanges, OfEffectsTurnThePreviewToTheVirtualCamera) {
    Controlled desk;
    VirtualCameraZeruzezera& effects = desk.app->virtualCamera;
    Look room;
    // The untouched picture is kept for comparison, and both "blurred" and "sharp" below refer to
    // it. It is looked at only once the virtual camera is there, and a picture without detail
    // doesn't count, as blur couldn't be seen in it.
    ASSERT_TRUE(
        eventually([&] { return effects.hasVirtualCamera() && (room = previewed(desk.app)).detail > 0; }));
    // Choosing a kind of blur is enough: the program turns the blur on and moves the preview to
    // the virtual camera by itself.
    desk.page.change(PARAM_BLUR_MODE, "0");
    desk.page.nextChange(PARAM_IS_VIRTUAL_CAMERA, "1");
    desk.page.nextChange(PARAM_BLUR_SWITCH, "1");
    EXPECT_TRUE(eventually([&] { return previewed(desk.app).isBlurred(room); }));
    // The radius of 17 belongs to mode 0, those after the change of mode to mode 2. A negative one
    // ends at 0. The chosen background leaves mode and radius as they are, so the service reports
    // 2 and 71 beside the picture.
    expectBothWays(
        desk,
        {{PARAM_BLUR_RADIUS, "17", "blurRadius: 17"},
         {PARAM_BLUR_MODE, "2", "curBlurMode: 2"},
         {PARAM_BLUR_RADIUS, "-5", "blurRadius: 0", "0"},
         {PARAM_BLUR_RADIUS, "71", "blurRadius: 71"},
         {PARAM_REPLACE_INDEX, "3",
          "enableBackGroudReplace: true supportBlurModeList: 0 supportBlurModeList: 2 replaceIndex: 3"}},
        effectInService);
    EXPECT_TRUE(eventually([] { return effectInService() == "USE_BACKGROUND_REPLACE_IMAGE 2 71 default3"; }))
        << effectInService();
    // There is no background with this number, so the request changes nothing and 3 stays.
    desk.page.change(PARAM_REPLACE_INDEX, "99");
    EXPECT_EQ(desk.snapshot().settinginfos().replaceindex(), 3);

    // The colour's name comes back as #0000ff, the smoothing of -2 as 0 and the enhancement of 400
    // as 100.
    desk.change(
        PARAM_GREEN_SCREEN,
        R"(greenScreenParam { enabled: true color: "blue" intensity: 1 smooth: -2 remove: 3 enhance: 400 })");
    EXPECT_TRUE(
        desk.pushes(PARAM_GREEN_SCREEN,
                    R"(enabled: true color: "#0000ff" intensity: 1 smooth: 0 remove: 3 enhance: 100)"));
    // Switching off leaves the other values alone: the intensity stays 1 although 9 is sent, and
    // the colour, which isn't sent, is kept. The space at the end of the expected text rules out a
    // longer number.
    desk.change(PARAM_GREEN_SCREEN, "greenScreenParam { enabled: false intensity: 9 }");
    EXPECT_TRUE(desk.pushes(PARAM_GREEN_SCREEN, R"(enabled: false color: "#0000ff" intensity: 1 )"));
    desk.change(PARAM_IMAGE_BEATY, "beautyParam { beatyId: 1 whitening: 11 smooth: 12 clear: 130 }");
    EXPECT_TRUE(
        desk.pushes(PARAM_IMAGE_BEATY, "beatyId: 1 whitening: 11 smooth: 12 clear: 100 enabled: true"));
    desk.change(PARAM_IMAGE_BEATY_TEMPLATE, "makeupParam { templateId: 2 intensity: 210 }");
    EXPECT_TRUE(desk.pushes(PARAM_IMAGE_BEATY_TEMPLATE, "templateId: 2 intensity: 100 enabled: true"));
    // A negative intensity isn't raised to 0 as the blur radius is. The change is dropped, and the
    // 100 from before stays.
    desk.change(PARAM_IMAGE_BEATY_TEMPLATE, "makeupParam { templateId: 2 intensity: -1 }");
    EXPECT_EQ(desk.snapshot().settinginfos().makeupparam().intensity(), 100);

    desk.page.change(PARAM_CLOSE_BLUR_REPLACE);
    desk.page.nextChange(PARAM_BLUR_SWITCH, "0");
    desk.page.nextChange(PARAM_REPLACE_SWITCH, "0");
    EXPECT_TRUE(eventually([&] { return previewed(desk.app).isSharp(room); }));
    // The spy has to exist before the second request. Closing effects can end the selection of a
    // preset, which must not happen when no effect is on.
    const QSignalSpy presetLeft(&desk.app.camera(), &CameraKorva::presetSceneCancelSelected);
    desk.page.change(PARAM_CLOSE_BLUR_REPLACE);
    desk.page.settle();
    EXPECT_EQ(presetLeft.count(), 0) << "there was nothing to close";
    // The 17 has been pushed once before, so old messages are removed for the next wait to find a
    // new one.
    desk.page.received.clear();
    desk.page.change(PARAM_BLUR_MODE, "0");
    desk.page.nextChange(PARAM_BLUR_RADIUS, "17");  // Each kind of blur has its own strength.
    endPreview(desk.app);
    desk.page.nextChange(PARAM_PREVIEW_STATE, "0");
}

TEST(RemotePushes, TellWhatOnlyTheProgramChanges) {
    Controlled desk;
    RunningProgram& app = desk.app;
    // Each row has an object, the name of its signal and the push expected for it. Whether the
    // chroma key is supported depends on the machine, so that text is asked from the program.
    const std::tuple<QObject*, const char*, ParamType, std::string> rows[] = {
        {&app->previewer, "isVerticalResolutionChanged", PARAM_RESOLUTION, "horizontal"},
        {&app.camera(), "forcedVerticalChanged", PARAM_RESOLUTION, "horizontal"},
        {&app->previewer, "isVirtualChanged", PARAM_REPLACE_SWITCH, "0"},
        {&app->virtualCamera, "supportSupperBokehChanged", PARAM_SUPPORT_SUPER_BOKEH, "1"},
        {&app->virtualCamera, "supportChromaKeyChanged", PARAM_SUPPORT_GREEN_SCREEN,
         app->virtualCamera.supportChromaKey() ? "1" : "0"},
        {&app->virtualCamera.backgroundBlurViewModel(), "support4KBokehChanged", PARAM_SUPPORT_4K_SUPER_BOKEH,
         "0"}};
    for (const auto& [sender, signal, type, text] : rows) {
        SCOPED_TRACE(signal);
        // Calling a signal by its name emits it without any real change, so the push shows the
        // value that holds at present.
        ASSERT_TRUE(QMetaObject::invokeMethod(sender, signal));
        desk.page.nextChange(type, text);
    }
    ASSERT_TRUE(eventually([&] { return app->previewer.previewing(); }));
    app->previewer.setCurFormat("1280x720P60");
    desk.page.nextChange(PARAM_FRAME_RATE, "60");
    // The next format may be set only when the switch to the previous one is over.
    ASSERT_TRUE(eventually([&] { return !app->previewer.resolutionSwitching(); }));
    app->previewer.setCurFormat("3840x2160P30");
    desk.page.nextChange(PARAM_4K_RESOLUTION, "1");

    Camsim::tell({"set", app.serial(), "privacy=1"});
    desk.page.nextChange(PARAM_VIDEO_PRIVACY_MODE, "1");
    desk.page.change(PARAM_VIDEO_PRIVACY_MODE, "1");
    EXPECT_TRUE(desk.app.shows("ExitprivacyPop"));
    EXPECT_TRUE(desk.app.camera().privacyModeChecked()) << "only the user at the PC may end it";
    desk.app.screenshot("remote_privacy_question");
    // Only this click at the PC ends the privacy mode, and the page then gets the "0".
    desk.app.click("ExitprivacyPop/Leave");
    desk.page.nextChange(PARAM_VIDEO_PRIVACY_MODE, "0");
}

TEST(RemotePushes, FollowTheActiveCamera) {
    Controlled desk({"--camera", "4c06", "--camera", "4c05"});
    ASSERT_TRUE(eventually([&] { return desk.app->cameras.cameraSize() == 2; }));
    CameraKorva& gimbal = *desk.app->cameras.GetCameraBySerial(desk.app.serial(0).c_str());
    // The first choice names 4c06, the second switches to 4c05, and the unknown serial number must
    // leave that choice as it is.
    for (const std::string& serial : {desk.app.serial(0), desk.app.serial(1), std::string("unknown")})
        desk.chooseCamera(serial);
    desk.page.settle();
    EXPECT_EQ(desk.app.camera().serialNum().toStdString(), desk.app.serial(1));
    desk.page.received.clear();
    // The gimbal is no longer the active camera, so the page must hear nothing of its mirroring.
    // The change of position after it is for the active camera and gives the wait something to end
    // on.
    gimbal.setMirrorChecked(true);
    // A coordinate that isn't a number is taken as 0.
    desk.change(PATAM_PTZ_HOST, "ptzParam { hostPTZx: 0.25 hostPTZy: nan }");
    EXPECT_TRUE(desk.pushes(PARAM_HOST_PTZ_INFO, "hostPTZx: 0.25 hostPTZy: 0 "));
    EXPECT_TRUE(std::ranges::none_of(desk.page.received, [](const Response& response) {
        return response.valuechangenotify().paramtype() == PARAM_MIRROR_HOR;
    }));

    Request rename = RemotePage::changeRequest(PARAM_CHANGE_DEVICE_NAME, "Büro");
    rename.mutable_valuechangenotify()->set_curdeviceserialnum(desk.app.serial(0));
    desk.page.send(rename);
    const Response list = desk.page.next([](const Response& response) {
        // The text format writes the two UTF-8 bytes of the letter as octal escapes, so the name
        // can't be searched for as it is typed.
        return response.ShortDebugString().find("B\\303\\274ro") != std::string::npos;
    });
    // For a camera that isn't active the list has just the name, the serial number and the type.
    // Its place is looked up, since the order of the list isn't taken for granted.
    EXPECT_EQ(
        list.deviceinfonotify().basicinfo(desk.app->cameras.cameraList().indexOf(&gimbal)).ShortDebugString(),
        R"(deviceName: "B\303\274ro" serialNum: ")" + desk.app.serial(0) + R"(" cameraType: VZT3_Gimbal)");
}

TEST(RemoteChanges, OfTheCameraWaitForTheUserOfThePcAndLeaveTheHiddenOneHidden) {
    Controlled desk({"--camera", "4c06:SN1", "--camera", "4c05:SN2"});
    const CameraZeruzezera& cameras = desk.app->cameras;
    ASSERT_TRUE(eventually([&] { return cameras.cameraSize() == 2; }));
    // Both directions are tried. In the second round SN2 is the private camera, and the privacy
    // that SN1 still has from the first is switched off.
    for (const std::string hidden : {"SN1", "SN2"}) {
        const std::string other = hidden == "SN1" ? "SN2" : "SN1";
        const CameraKorva& before = *cameras.GetCameraBySerial(hidden.c_str());
        desk.chooseCamera(hidden);
        ASSERT_TRUE(eventually([&] { return cameras.camera() == &before; }));
        Camsim::tell({"set", hidden, "privacy=1"});
        Camsim::tell({"set", other, "privacy=0"});
        ASSERT_TRUE(eventually([&] { return before.privacyModeChecked(); }));
        desk.chooseCamera(other);
        EXPECT_TRUE(desk.app.shows("QuestionPop"));
        // Until the user allows it, the private camera stays the active one.
        EXPECT_EQ(cameras.camera(), &before);
        desk.app.click("QuestionPop/Allow");
        EXPECT_TRUE(eventually([&] { return cameras.camera()->serialNum() == other.c_str(); }));
        // Leaving the camera doesn't open its privacy: it is still hidden after the switch.
        EXPECT_TRUE(before.privacyModeChecked());
    }
}

TEST(RemoteChanges, OfTheCameraWaitForTheUserOfThePcWhenThePrivateOneIsGone) {
    Controlled desk({"--camera", "4c06:SN1", "--camera", "4c05:SN2"});
    const VirtualCameraZeruzezera& effects = desk.app->virtualCamera;
    const CameraPreviewer& preview = desk.app->previewer;
    ASSERT_TRUE(eventually([&] { return effects.hasVirtualCamera(); }));
    Camsim::tell({"set", "SN1", "privacy=1"});
    // A separate process opens the virtual camera as a video call would, and that makes the
    // preview virtual. The 100 seconds are meant to outlast the test.
    ToolProcess host("vcamhost", {"open", "1280x720@30", "--seconds", "100"});
    ASSERT_TRUE(eventually([&] { return preview.isVirtual() && preview.previewing(); }));
    Camsim::tell({"unplug", "SN1"});
    // The private camera is gone, but the privacy outlives it. Without that, the next camera could
    // show the user in the running call without a question.
    ASSERT_TRUE(eventually([&] { return effects.privacyKept() && desk.app->cameras.cameraSize() == 1; }));
    desk.chooseCamera("SN2");
    EXPECT_TRUE(desk.app.shows("QuestionPop"));
    EXPECT_TRUE(effects.privacyKept());
    desk.app.click("QuestionPop/Allow");
    EXPECT_TRUE(eventually([&] { return !effects.privacyKept(); }));
    // The host would go on for the rest of its 100 seconds, so it is killed before the preview is
    // ended.
    host.end(SIGKILL);
    endPreview(desk.app);
}

TEST(RemoteChanges, OfTheCameraWaitForTheUserOfThePcWhileHeRecords) {
    Controlled desk({"--camera", "4c06", "--camera", "4c05"});
    CameraPreviewer& preview = desk.app->previewer;
    ASSERT_TRUE(eventually([&] { return desk.app->cameras.cameraSize() == 2 && preview.previewing(); }));
    const QString recorded = desk.app.camera().serialNum();
    // Either of the two cameras may have become the active one, so the other is worked out from
    // the serial number.
    const std::string other = desk.app.serial(recorded.toStdString() == desk.app.serial(0) ? 1 : 0);
    preview.startRecording();
    // The time is a text with leading zeros, so comparing it as text gives the right order:
    // "00:10" comes after "00:09".
    ASSERT_TRUE(eventually([&] { return preview.recordingTime() >= "00:01"; }));
    // The question has to appear even if the window is hidden at that moment.
    desk.app.window().hide();
    desk.chooseCamera(other);
    EXPECT_TRUE(desk.app.shows("exitRecordingCamera"));
    desk.app.screenshot("remote_camera_question");
    EXPECT_EQ(desk.app.camera().serialNum(), recorded);
    EXPECT_EQ(preview.recorderState(), RecorderState::Recording);
    // Taking control again withdraws the open question, so the choice has to be sent once more
    // before the user can accept it.
    desk.page.takeControl();
    EXPECT_TRUE(desk.app.hides("exitRecordingCamera")) << "it may be another phone now";
    desk.chooseCamera(other);
    desk.app.click("exitRecordingCamera/OK");
    EXPECT_TRUE(eventually([&] { return desk.app.camera().serialNum().toStdString() == other; }));
}

class RemoteSnapshot : public testing::TestWithParam<std::tuple<std::string, MettingCameraType, bool>> {};

TEST_P(RemoteSnapshot, HasTheFieldsOfItsModel) {
    const auto& [product, type, isHost] = GetParam();
    // The program lives only for this statement. The record is copied out of its list and can be
    // read after the program has ended.
    const DeviceBasicInfo info = Controlled({"--camera", product}).list.basicinfo(0);
    EXPECT_TRUE(info.IsInitialized());
    EXPECT_EQ(info.cameratype(), type);
    EXPECT_EQ(info.has_hostptzx() && info.has_hostptzy(), isHost);
    EXPECT_EQ(info.curpresetpos(), -1);

    const DeviceSettingInfo& settings = info.settinginfos();
    std::vector<const google::protobuf::FieldDescriptor*> present;
    DeviceSettingInfo::GetReflection()->ListFields(settings, &present);
    std::set<int> absent;
    // Starts with the number of each field that the message defines and then strikes out those
    // that are set. What remains are the fields that the program left out, so a new field in the
    // protocol fails here until it is filled or listed.
    for (int field = 0; field < DeviceSettingInfo::descriptor()->field_count(); ++field)
        absent.insert(DeviceSettingInfo::descriptor()->field(field)->number());
    for (const auto* field : present)
        absent.erase(field->number());
    // A new camera has no templates, which would be 23.
    EXPECT_EQ(absent, (type == Ostrel ? std::set{16, 23, 24, 25, 26, 28, 29, 31, 32, 36, 39, 41}
                                      : std::set{16, 23, 39}));
    // The checks below are for the other models, as an Ostrel's record has fewer settings.
    if (type == Ostrel) return;
    EXPECT_EQ(settings.imagefilterinfos(3).ShortDebugString(), R"(name: "potrait" index: 3)");
    EXPECT_EQ(settings.curimageparam(), -1);
}

// The product number becomes the name of each case, so a failure names its model.
INSTANTIATE_TEST_SUITE_P(, RemoteSnapshot,
                         testing::Values(std::tuple{"4c01", Ostrel, false}, std::tuple{"4c03", VZT2, true},
                                         std::tuple{"4c04", VZT2_Gimbal, false},
                                         std::tuple{"4c05", VZT3, true},
                                         std::tuple{"4c06", VZT3_Gimbal, false}),
                         [](const auto& test) { return std::get<0>(test.param); });

TEST(RemotePresets, AreEditedAndAnsweredWithTheCamerasRecord) {
    using Edit = PresetUpdateRequest;
    Controlled desk;
    ASSERT_TRUE(eventually([&] { return desk.app->previewer.previewing(); }));
    desk.edit(Edit::ADD);
    // The second preset gets the position 1 and is selected at once. Its answer already has the
    // picture, which must really decode as the type it names.
    const DeviceBasicInfo two = desk.edit(Edit::ADD).curdeviceinfo();
    ASSERT_EQ(two.presetinfos_size(), 2);
    EXPECT_EQ(two.curpresetpos(), 1);
    EXPECT_FALSE(QImage::fromData(QByteArray::fromStdString(two.presetinfos(1).imagedata()),
                                  two.presetinfos(1).imagetype().c_str())
                     .isNull());
    // Each preset comes with a template of image settings, so the page gets a list of two as well.
    const ImageParamPresetUpdateRequest templates =
        desk.page
            .next([](const Response& response) {
                return response.imageparamrequest().imageparampresetinfos_size() == 2;
            })
            .imageparamrequest();
    EXPECT_EQ(templates.curdeviceserialnum(), desk.app.serial());

    EXPECT_EQ(desk.edit(Edit::SELECT, 0).curdeviceinfo().curpresetpos(), 0);
    desk.page.nextChange(PARAM_PRESET_POSITION, "1");
    EXPECT_EQ(desk.edit(Edit::RENAME, 1).curdeviceinfo().presetinfos(1).name(), "Desk");
    EXPECT_TRUE(desk.edit(Edit::DEFAULT, 1).curdeviceinfo().presetinfos(1).is_default());
    EXPECT_FALSE(desk.edit(Edit::UNDEFAULT, 1).curdeviceinfo().presetinfos(1).is_default());
    EXPECT_TRUE(desk.edit(Edit::UPDATE, 1).success());
    EXPECT_EQ(desk.page.next(&Response::hastoastnotify).toastnotify().content(), "save_preset_%1name");
    // An edit for a camera that isn't the active one is refused. Nothing is deleted, which the
    // next deletion shows.
    EXPECT_EQ(desk.edit(Edit::DELETE, 0, "another").ShortDebugString(),
              "success: false reason: UNKNOW_FAILURE");
    // The remaining preset keeps its index of 1 and doesn't move up to 0. Its place in the list
    // and its index therefore differ from here on.
    EXPECT_EQ(desk.edit(Edit::DELETE, 0).curdeviceinfo().presetinfos(0).index(), 1);
    EXPECT_EQ(desk.snapshot().settinginfos().imageparampresetinfos_size(), 1);
}

TEST(RemotePresets, CarryThumbnailsOfAtMostAMebibyte) {
    const ScratchPc pc;
    // Exactly 1048576 bytes still pass, and one more is too many. The type can come from the
    // file's name, as for a.JPG, or from its first bytes, as for c.dat. An empty file gives no
    // picture.
    const std::tuple<const char*, std::string, std::optional<std::string>> files[] = {
        {"a.JPG", std::string(1 << 20, 'x'), "jpeg"},
        {"b.jpg", std::string((1 << 20) + 1, 'x'), std::nullopt},
        {"c.dat", "\x89PNG", "png"},
        {"d.webp", "RIFF", "webp"},
        {"e.png", "", std::nullopt}};
    for (const auto& [name, content, type] : files) {
        pc.write(name, content);
        PresetPosInfo preset;
        Outgoing message;
        message.attach(preset, (pc.folder() / name).c_str());
        // attach only takes note of the file, and the bytes get into the preset here, so the
        // preset has to live until then.
        message.readPictures();
        EXPECT_EQ(preset.has_imagetype() ? std::optional(preset.imagetype()) : std::nullopt, type) << name;
        // A picture goes out whole or not at all; none is cut to fit.
        EXPECT_EQ(preset.imagedata().size(), type ? content.size() : 0) << name;
    }
}

TEST(RemoteBackgrounds, AreTheUsersOwnAndOnlyThoseCanBeDeleted) {
    Controlled desk;
    VirtualCameraZeruzezera& effects = desk.app->virtualCamera;
    const auto nextList = [&] {
        return desk.page.next(&Response::hasbackgroundtemplateupdatenotify).backgroundtemplatenotify();
    };
    // The backgrounds that come with the program aren't in this list, so it starts out empty.
    EXPECT_EQ(nextList().backgroundtemplates_size(), 0);
    const QString file = (desk.app.pc().folder() / "wall.png").c_str();
    QImage wall(1280, 720, QImage::Format_RGB32);
    wall.fill(Qt::darkCyan);
    ASSERT_TRUE(wall.save(file));
    effects.appendFiles({QUrl::fromLocalFile(file)});

    const BackgroundTemplateUpdateNotification list = nextList();
    ASSERT_EQ(list.backgroundtemplates_size(), 1);
    const BackgroundTemplate& own = list.backgroundtemplates(0);
    // A background that was just added is selected straight away.
    EXPECT_EQ(list.selectedindex(), own.index());
    EXPECT_EQ(own.type(), "custom");
    EXPECT_GT(own.createtime(), 0);
    EXPECT_FALSE(
        QImage::fromData(QByteArray::fromStdString(own.imagedata()), own.imagetype().c_str()).isNull());

    // The first request names a background that isn't the user's own and must have no effect. The
    // 15 that remain at the end confirm it.
    desk.page.change(PARAM_BACKGROUND_DETELE, "0");
    desk.page.change(PARAM_BACKGROUND_DETELE, std::to_string(own.index()));
    EXPECT_EQ(nextList().backgroundtemplates_size(), 0);
    EXPECT_EQ(effects.imageBackgroundCount(), 15);
    // The deleted background was the one in use, so the replacement ends with it.
    EXPECT_FALSE(effects.isBackReplace());
}

TEST(RemoteChanges, AreReportedAsThePagesAndABurstOnce) {
    Controlled desk;
    const QSignalSpy events(&desk.app->events, &EventTracker::reported);
    // Three levels in quick succession are one adjustment for the report, which is why each event
    // is expected only once below.
    for (const char* level : {"10", "20", "30"})
        desk.page.change(PARAM_BRIGHTNESS, level);
    desk.page.change(PARAM_MIRROR_HOR, "1");
    desk.page.change(PARAM_TRACK_SPEED, "2");
    EXPECT_TRUE(eventually([&] { return !eventsNamed(events, "h5_adjust_image_settings").isEmpty(); }));
    for (const char* name :
         {"h5_adjust_image_settings", "h5_adjust_touchpad_settings", "h5_adjust_camera_settings"})
        EXPECT_EQ(eventsNamed(events, name).size(), 1) << name;
    // The name without the prefix belongs to changes made in the program itself, so a change from
    // the page must not be counted there too.
    EXPECT_TRUE(eventsNamed(events, "adjust_image_settings").isEmpty());
}

}  // namespace
