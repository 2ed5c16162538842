/*
 * Turns the signals of a camera's parts into usage events. The constructor makes all connections,
 * and the handlers collect properties and mostly send them through report(), which adds who the
 * camera is; larger events first pass through reportWithBasicBlock(). Two single-shot timers merge
 * quick changes of picture and zoom into one event each. The link and the monitor, among others,
 * are held by reference and must outlive this object.
 */
#include "desktop/camera/device/camera_events.h"

#include <chrono>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/event_tracker.h"

namespace Webcam {

using namespace std::chrono_literals;

namespace {

QString asText(const EventProperties& properties) {
    return QString::fromStdString(TrackEvent::ToJson(properties));
}

// Passes each JSON text on as it came, past report(), so neither serial number nor model is added
// here.
void forwardEventsOfCamera(const std::vector<std::string>& events) {
    for (const std::string& json : events)
        EventTracker::instance()->ReportFirmwareData(json);
}

}  // namespace

// The default initializer of properties_ uses link_ and parts_, so these two must stay declared
// before it.
CameraEvents::CameraEvents(const CameraLink& link, const Parts& parts) : link_(link), parts_(parts) {
    listenToDevice();
    listenToPicture();
    listenToModes();
    listenToMotion();
}

void CameraEvents::report(const char* event, EventProperties properties, const QStringList& others) {
    // Assigned after the caller has filled the properties, so these two values win over any under
    // the same keys.
    properties["camera_serial_number"] = link_.serial;
    properties["camera_model"] = link_.model().inEvents;
    EventTracker::instance()->Report(QString::fromLatin1(event), properties, others);
}

void CameraEvents::reportWithBasicBlock(const char* event, EventProperties properties,
                                        const QStringList& others) {
    // While tracking is off, the basic properties aren't collected at all.
    if (!EventTracker::isOn()) return;
    properties.insert(properties_.GetBasicProperties());
    report(event, std::move(properties), others);
}

/// The settings stand under the key as one JSON text.
void CameraEvents::reportSettings(const char* event, const char* key, Settings settings,
                                  EventProperties properties) {
    // Checked here too, because the settings are gathered and turned into text before
    // reportWithBasicBlock() makes its own check.
    if (!EventTracker::isOn()) return;
    // The member pointer selects which group of settings properties_ collects, such as
    // cameraSettings or imageSettings.
    properties[key] = asText((properties_.*settings)());
    reportWithBasicBlock(event, std::move(properties));
}

// The device and its settings

void CameraEvents::listenToDevice() {
    connect(&parts_.reports, &CameraReports::connected, this, &CameraEvents::connected);
    connect(&parts_.monitor, &CameraMonitor::uvcConnectFailed, this,
            [this] { disconnected("record_disconnect"); });
    // The receiver is a free function; passing this as context ends the connection together with
    // this object.
    connect(&parts_.monitor, &CameraMonitor::gotCameraEvents, this, &forwardEventsOfCamera);
    connect(&parts_.settings, &CameraSettings::taken, this, &CameraEvents::settingTaken);
}

/// The remote control and a reset send usage events of their own.
void CameraEvents::settingTaken(CameraSetting setting, Asker asker) {
    const SettingRow& row = rowOf(setting);
    const bool counts = asker != Asker::RemoteControl && asker != Asker::Reset;
    if (counts && row.has(SettingRow::AdjustsCamera)) settingsAdjusted(false);
    // A running timer isn't restarted: changes after 0, 1 and 2 seconds give one event at 3
    // seconds, with the settings as they are then.
    if (counts && row.has(SettingRow::AdjustsPicture) && !imageBurst_.isActive()) imageBurst_.start(3s);
    // A preset may count as an adjustment above, but sends neither of the audio events below.
    if (asker == Asker::Preset) return;
    const int value = parts_.settings.number(setting);
    if (setting == CameraSetting::DirectionMode)
        EventTracker::instance()->Report("audio_mode_switch",
                                         {{"audio_mode", audioModeName(value).value_or("standard")}});
    // The value is an index: 0 is near, 1 far and 2 standard. Outside that range value() yields an
    // empty string instead of failing.
    if (setting == CameraSetting::CaptureMode)
        report("switch_voice_plus", {{"current_type", QStringList{"near", "far", "standard"}.value(value)}});
}

void CameraEvents::connected() {
    // Asked before the call below, whose argument properties_.connection() would otherwise be
    // collected for nothing.
    if (!EventTracker::isOn()) return;
    reportWithBasicBlock("connect_camera", properties_.connection(),
                         {"script_count", "prompt_floating_window_switch", "prompt_countdow_switch",
                          "prompt_reading_line_switch", "prompt_loop_scrolling_switch", "sticker_count",
                          "sticker_switch", "sticker_type"});
}

void CameraEvents::disconnected(const char* reason) {
    // Both versions were stored by identify(), so this event needs no answer from a camera that
    // may be gone.
    report("disconnected_camera", {{"reason_string", reason},
                                   {"firmware_version", link_.version},
                                   {"gimbal_version", link_.ptzVersion}});
}

void CameraEvents::settingsAdjusted(bool reset) {
    reportSettings("adjust_camera_settings", "camera_settings", &CameraProperties::cameraSettings,
                   {{"reset", reset}});
}

void CameraEvents::remoteSettingsAdjusted() {
    reportSettings("h5_adjust_camera_settings", "h5_camera_settings", &CameraProperties::quickSettings,
                   {{"reset", false}});
}

// The picture

void CameraEvents::listenToPicture() {
    imageBurst_.setSingleShot(true);
    imageBurst_.callOnTimeout(this, [this] { imageSettingsAdjusted(false); });
    // A reset is reported at once, without waiting for the burst timer, and is marked as such.
    connect(&parts_.settings, &CameraSettings::imageReset, this, [this] { imageSettingsAdjusted(true); });
    // Asking for a filter and having chosen it are separate events: this one sends switch_filter,
    // the next connection finish_filter. Filter 0 stands for off.
    connect(&parts_.looks, &CameraLooks::filterAsked, this, [this](int filter) {
        report("switch_filter", {{"filter_number", 6},
                                 {"filter_type", FilterTypeName(filter)},
                                 {"switch", onOrOff(filter != 0)}});
    });
    connect(&parts_.looks, &CameraLooks::filterChosen, this,
            [this](int filter) { filterFinished(filter, true); });
}

void CameraEvents::imageSettingsAdjusted(bool reset) {
    reportSettings("adjust_image_settings", "image_settings", &CameraProperties::imageSettings,
                   {{"reset", reset}});
}

void CameraEvents::remoteImageAdjusted(bool reset) {
    reportSettings("h5_adjust_image_settings", "h5_image_settings", &CameraProperties::imageSettings,
                   {{"reset", reset}});
}

void CameraEvents::filterFinished(int filter, bool manual) {
    report("finish_filter",
           {{"filter_type", FilterTypeName(filter)}, {"create_method", manual ? "manual" : "apply"}});
}

void CameraEvents::presetsChanged(const char* event, int count) {
    // Read once, so that the mode and the tracking type in the event agree with each other.
    const VideoMode mode = parts_.modes.mode();
    reportWithBasicBlock(event, {{"preset_mode", VideoModeName(mode)},
                                 {"current_preset_number", count},
                                 {"set_tracking_type", trackingTypeName(mode)}});
}

// Modes and motion

void CameraEvents::listenToModes() {
    connect(&parts_.modes, &VideoModes::switched, this, [this](Asker asker, VideoMode before, VideoMode now) {
        report("switch_mode",
               {{"last_mode", VideoModeName(before)},
                {"current_mode", VideoModeName(now)},
                {"switch_method", TriggerTypeName(asker)}},
               {"app_status"});
    });
    // Desk view sent as a mode is reported as a successful click with no vertical adjustment. When
    // it is reached by pitch, pitchSent supplies the outcome, the operation and the value.
    connect(&parts_.modes, &VideoModes::sent, this, [this](VideoMode mode) {
        if (mode == VideoMode::DeskView) deskViewFinished(true, "click", 0);
    });
    connect(&parts_.ptz, &PanTiltZoom::pitchSent, this, &CameraEvents::deskViewFinished);
    connect(&parts_.people, &PersonSelection::trackingCounted, this,
            [this](const std::string& kind, int people) {
                report("track_success",
                       {{"set_tracking_type", QString::fromStdString(kind)}, {"tracking_number", people}});
            });
}

void CameraEvents::deskViewFinished(bool success, const std::string& operation, double value) {
    // A reset of the pitch is no attempt to enter desk view, so it sends nothing.
    if (operation == "reset") return;
    // The adjustment loses its fraction towards zero: 12.9 is sent as 12.
    report("finish_deskview", {{"enter_status", success ? "success" : "fail"},
                               {"enter_type", QString::fromStdString(operation)},
                               {"vertical_adjustment", static_cast<int>(value)}});
}

void CameraEvents::listenToMotion() {
    const PanTiltZoom* const ptz = &parts_.ptz;
    zoomBurst_.setSingleShot(true);
    // The end of the zoom is read only when the timer fires, so it covers every step made in
    // between.
    zoomBurst_.callOnTimeout(this, [this] { zoomed(zoomAsker_, zoomStart_, parts_.ptz.zoomPercent()); });
    connect(ptz, &PanTiltZoom::zoomBegins, this, [this](Asker asker, int percent) {
        // Only the first zoom of a burst sets the asker and the start. Going from 100 to 150 and
        // then 180 per cent within five seconds gives one event, from 1.0 to 1.8.
        if (zoomBurst_.isActive()) return;
        zoomAsker_ = asker;
        zoomStart_ = percent;
        zoomBurst_.start(5s);
    });
    // A preset knows both ends of its zoom, so it is reported directly and leaves a running burst
    // alone.
    connect(&parts_.positions, &PresetPositions::zoomed, this,
            [this](int from, int to) { zoomed(Asker::Preset, from, to); });
    connect(ptz, &PanTiltZoom::turned, this, [this](Asker asker) { joystickMoved("move", asker); });
    connect(ptz, &PanTiltZoom::stepped, this, [this](Asker asker) { joystickMoved("click", asker); });
    connect(ptz, &PanTiltZoom::windowMoved, this, [this] {
        report("move_window", {{"ending_zoom", parts_.ptz.zoom()}});
    });
    connect(ptz, &PanTiltZoom::positionReset, this, &CameraEvents::positionReset);
}

// Per cent become factors here, so 150 is sent as 1.5. Tracking and AI zoom are read at sending
// time, which for a burst is its end.
void CameraEvents::zoomed(Asker asker, int from, int to) {
    report("zoom",
           {{"starting_zoom", from / 100.0},
            {"ending_zoom", to / 100.0},
            {"tracking_status", parts_.modes.mode() == VideoMode::AutoTracking},
            {"ai_zoom_status", parts_.settings.on(CameraSetting::AiZoom)},
            {"switch_method", TriggerTypeName(asker)}},
           {"app_status"});
}

void CameraEvents::joystickMoved(const char* method, Asker asker) {
    EventProperties properties{{"move_method", method}, {"ending_zoom", parts_.ptz.zoom()}};
    const bool remote = asker == Asker::RemoteControl;
    if (remote) properties["app_status"] = "h5";
    // For the remote control app_status already has its value from above, so it isn't named among
    // the others again.
    report("move_joystick", properties, remote ? QStringList() : QStringList("app_status"));
}

void CameraEvents::positionReset(Asker asker) {
    // A reset by remote control is reported as a touchpad adjustment instead of a click.
    if (asker != Asker::RemoteControl)
        return report("click_reset", {{"current_mode", VideoModeName(parts_.modes.mode())}});
    remoteTouchpadAdjusted(true);
}

void CameraEvents::remoteTouchpadAdjusted(bool reset) {
    // The two mirror settings are what the event calls reversed directions. They travel as one
    // JSON text under a single key.
    const EventProperties touchpad{{"horizontal_reverse", parts_.settings.on(CameraSetting::Mirror)},
                                   {"vertical_reverse", parts_.settings.on(CameraSetting::VerticalMirror)}};
    report("h5_adjust_touchpad_settings", {{"h5_touchpad_settings", asText(touchpad)}, {"reset", reset}});
}

}  // namespace Webcam
