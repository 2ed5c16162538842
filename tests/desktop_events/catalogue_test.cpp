/*
 * Checks which properties the program's usage events carry when they reach the simulated service.
 * Each test runs the whole program with a simulated camera, brings about an event by a signal, a
 * call or a command to Camsim, and then picks the event from what arrived. arrived() waits for it
 * and expectHas() compares its properties. Events are sent in the background, so a test has to
 * wait for them and can't look at once.
 */
#include "desktop/app/program_events.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop_events/arrived.h"
#include "desktop_updates/program_with_cloud.h"

using namespace Webcam;
using Json = nlohmann::json;

namespace {

/// The properties of the first event of this name that reaches the service.
Json arrived(const std::string& name) {
    // Null until the event is found. That also keeps later events of the same name from replacing
    // the first, so a test that needs a later one must search arrivedEvents() itself.
    Json params;
    const auto find = [&] {
        for (const Json& event : arrivedEvents())
            if (event["event"] == name && params.is_null()) params = event["params"];
        return !params.is_null();
    };
    // On a time-out the null goes back to the caller after the failure has been noted.
    EXPECT_TRUE(eventually(find)) << name;
    return params;
}

/// Null stands for a property that must not be there, and "*" for any value.
void expectHas(const Json& properties, const char* expected) {
    const Json wanted = Json::parse(expected);
    for (const auto& [key, value] : wanted.items()) {
        EXPECT_EQ(properties.contains(key), !value.is_null()) << key;
        if (!properties.contains(key) || value == "*") continue;
        // The texts are compared because JSON numbers of different types are equal as values: 2
        // equals 2.0, but their dumps differ, and the service is to get the right type.
        EXPECT_EQ(properties[key].dump(), value.dump()) << key;
    }
}

TEST(UsageEvents, ACameraThatComesIsToldWithAllFeatures) {
    ProgramWithCloud app({});
    const Json connected = arrived("connect_camera");
    EXPECT_EQ(connected["camera_serial_number"], app.serial());
    expectHas(connected, R"({"connected_count": 1, "total_presets": 0, "default_preset_scene_id": null,
        "firmware_version": "*", "kor_app_version": "*", "audio_mode": "*", "tracking_area_switch": "off",
        "greenscreen_status": "false", "greenscreen_background_color": "green", "greenscreen_color_rgb": [0, 255, 0],
        "beauty_template": "close", "beauty_params": "*", "mic_status": "unmuted", "resolution": "1920x1080",
        "sticker_count": 0, "script_count": "*", "prompt_countdow_switch": "*", "template_name": "None", "background_blur": 0.0,
        "set_position_zoom": 1.0, "set_exposure": "auto", "set_exposure_manual_iso": null,
        "set_temperature_manual": null, "set_lock_portrait": "none", "filter_type": "不使用"})");

    // The number of scripts at the start is not assumed; only the growth by two is checked.
    const int scripts = connected["script_count"];
    app->teleprompter.viewModel.createScript("Opening");
    app->teleprompter.viewModel.createScript("Closing");
    Camsim::tell({"unplug", app.serial()});
    // The program must have noticed the loss before the camera returns, or there might be no
    // second connection to report.
    ASSERT_TRUE(eventually([&] { return !app->cameras.camera(); }));
    Camsim::tell({"plug", app.serial()});
    // arrived() would give the event of the first connection again, with the old count, so all
    // events are searched.
    EXPECT_TRUE(eventually([&] {
        return std::ranges::any_of(arrivedEvents(), [&](const Json& event) {
            return event["event"] == "connect_camera" && event["params"]["script_count"] == scripts + 2;
        });
    }));
}

TEST(UsageEvents, TheFirstModelLacksWhatCameLater) {
    ProgramWithCloud app({}, {"--camera", "4c01"});
    expectHas(arrived("connect_camera"), R"({"audio_mode": null, "greenscreen_status": null,
        "stop_tracking_switch": null, "set_lock_portrait": "off"})");
}

TEST(UsageEvents, TellTheStateOfTheirMoment) {
    ProgramWithCloud app({});
    CameraKorva& camera = app.camera();
    // The settings change before any event is raised, as each event is expected to tell the state
    // of its own moment: the zoom of 2 shows up in move_window and again in close_app.
    camera.settings().set(CameraSetting::AutoExposure, 0);
    camera.settings().set(CameraSetting::Brightness, 0.75);
    camera.setZoom(2);
    camera.setMirrorChecked(true);
    camera.events().remoteImageAdjusted(false);
    emit camera.ptz().windowMoved();
    const QString beach = (app.pc().folder() / "beach.png").c_str();
    QImage picture(64, 36, QImage::Format_RGB32);
    picture.fill(Qt::yellow);
    // The picture must be on the disk before its path is set as the background. The event then
    // carries only the file's name, not the folder.
    ASSERT_TRUE(picture.save(beach));
    app->virtualCamera.setBackgroundImage(beach);
    app->shell.helper.reportGreenScreenConfirmEvent(true);
    app->cameras.ShowToolbar();
    // Both program events below tell the interface in use, so the toolbar has to be there first.
    ASSERT_TRUE(eventually([&] { return app->cameras.curUIMode() == UserInterface::Toolbar; }));
    ReportOpenApp(app->cameras);
    ReportCloseApp(app->cameras, "system_tray");

    const Json adjusted = arrived("adjust_camera_settings");
    // Brightness is set as a share and told in percent: 0.75 becomes 75. With automatic exposure
    // off, the ISO and shutter speed appear.
    expectHas(adjusted, R"({"reset": false, "set_horizontal_mirror": "on", "set_brightness": 75,
        "set_exposure": "manual", "set_exposure_auto_ev": 0.0, "set_exposure_manual_iso": "*"})");
    EXPECT_THAT(adjusted.value("set_exposure_manual_shutter_speed", ""), testing::MatchesRegex("1/[0-9]+s"));
    // This property is itself JSON text within the properties and needs another parse.
    expectHas(Json::parse(adjusted.value("camera_settings", "")),
              R"({"mirror": true, "horizontal_adjustment": 0.0})");
    const Json image = Json::parse(arrived("h5_adjust_image_settings").value("h5_image_settings", ""));
    // The curve's numbers are sent as text with six decimals.
    EXPECT_EQ(image["curve"].at(0), "0.000000");
    expectHas(arrived("move_window"), R"({"ending_zoom": 2.0})");
    expectHas(arrived("greenscreen_confirm"),
              R"({"source": "beach.png", "firmware_version": "*", "camera_model": "*"})");
    expectHas(arrived("open_app"), R"({"camera_opened": false, "status": "toolbar", "cpu": "*"})");
    expectHas(arrived("close_app"), R"({"app_status": "toolbar", "cpu": "*", "set_position_zoom": 2.0})");
}

TEST(UsageEvents, TrackingTellsWhenEverybodyHasLeft) {
    ProgramWithCloud app({});
    QList<int> counts;
    // The tracker's signal is watched directly, so the counts are seen in the order of reporting
    // and without the service.
    QObject::connect(&app->events, &EventTracker::reported, &app.camera(),
                     [&](const QString& event, const QVariantMap& properties) {
                         if (event == "track_success") counts += properties["tracking_number"].toInt();
                     });
    // Two groups of numbers, split by a semicolon, put two people into the picture.
    Camsim::tell({"set", app.serial(), "people=0.1,0.2,0.2,0.4;0.6,0.2,0.2,0.4"});
    app.camera().autoTrackClicked(CameraKorva::App);  // It waits for the user to choose one of the two.
    ASSERT_TRUE(eventually([&] { return !counts.isEmpty() && counts.last() == 2; }));
    // An empty list lets both leave. A last count of 0 must follow, or the usage data would end
    // with people still tracked.
    Camsim::tell({"set", app.serial(), "people="});
    EXPECT_TRUE(eventually([&] { return counts.last() == 0; }));
}

}  // namespace
