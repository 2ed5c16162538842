#include "desktop/camera/device/camera_events.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <chrono>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/device/camera_switches.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/picture/camera_picture.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/sound/camera_sound.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"

namespace Webcam {

using namespace std::chrono_literals;
using uvc::ExtendFunc;

namespace {

/// The name for a number, or the last one for a number without a name.
template <std::size_t N>
QString nameOf(int number, const char* const (&names)[N]) {
    const bool named = number >= 0 && number < static_cast<int>(N);
    return QString::fromUtf8(names[named ? number : N - 1]);
}

const char* nameOf(VideoMode mode) {
    switch (mode) {
        case VideoMode::AutoTracking:
        case VideoMode::AutoFraming:
            return "tracking";
        case VideoMode::WhiteBoard:
            return "whiteboard";
        case VideoMode::OverheadShot:
            return "overhead";
        case VideoMode::DeskView:
            return "desk_view";
        default:
            return "none";
    }
}

const char* nameOf(Asker asker) {
    switch (asker) {
        case Asker::User:
            return "app";
        case Asker::Preset:
            return "preset";
        case Asker::RemoteControl:
            return "h5";
        default:
            return "gesture";
    }
}

QString filterName(int filter) {
    return nameOf(filter,
                  {"不使用", "预留1", "预留2", "人像", "质感", "复古1", "复古2", "氛围", "清澈", "不使用"});
}

QString asText(const QVariantMap& properties) {
    return QString::fromUtf8(
        QJsonDocument(QJsonObject::fromVariantMap(properties)).toJson(QJsonDocument::Compact));
}

/// An event that the camera wrote is a JSON object with its name under "Name".
void forwardEventsOfCamera(const std::vector<std::string>& events) {
    for (const std::string& json : events) {
        QJsonObject event = QJsonDocument::fromJson(QByteArray::fromStdString(json)).object();
        const QString name = event.take("Name").toString();
        if (name.isEmpty()) {
            LOG_E() << "failed to send firmware data";
        } else {
            EventTracker::instance()->Report(name, event.toVariantMap());
        }
    }
}

}  // namespace

CameraEvents::CameraEvents(const CameraLink& link, const Parts& parts) : link_(link), parts_(parts) {
    listenToDevice();
    listenToPicture();
    listenToSound();
    listenToModes();
    listenToMotion();
}

void CameraEvents::report(const char* event, QVariantMap properties, const QStringList& others) {
    properties["camera_serial_number"] = link_.serial;
    properties["camera_model"] = deviceTypeOf(link_.model);
    EventTracker::instance()->Report(QString::fromLatin1(event), properties, others);
}

// The device and its settings

void CameraEvents::listenToDevice() {
    connect(&parts_.reports, &CameraReports::connected, this, &CameraEvents::connected);
    connect(&parts_.monitor, &CameraMonitor::uvcConnectFailed, this,
            [this] { disconnected("record_disconnect"); });
    connect(&parts_.monitor, &CameraMonitor::gotCameraEvents, this, &forwardEventsOfCamera);
    // Directly, so that what is adjusted while the camera is initialised is told with the values of that
    // moment.
    for (const CameraPart* part :
         std::initializer_list<const CameraPart*>{&parts_.picture, &parts_.switches, &parts_.ptz})
        connect(
            part, &CameraPart::adjusted, this, [this] { settingsAdjusted(false); }, Qt::DirectConnection);
}

QVariantMap CameraEvents::settings() const {
    const CameraSwitches& switches = parts_.switches;
    const int composition = switches.on(ExtendFunc::AiZoom) ? switches.compositionType() : 0;
    return {
        {"gesture", switches.on(ExtendFunc::AllGestures)},
        {"gesture_palm", switches.gesture(HandGesture::Palm)},
        {"gesture_l", switches.gesture(HandGesture::L)},
        {"gesture_v", switches.gesture(HandGesture::V)},
        {"ai_zoom", nameOf(composition, {"none", "head", "half_body", "whole_body", ""})},
        {"streamer_mode", switches.on(ExtendFunc::VerticalMode)},
        {"smart_adjustment", switches.on(ExtendFunc::SmartAdjustment)},
        {"hdr", switches.on(ExtendFunc::Hdr)},
        {"mirror", switches.on(ExtendFunc::Mirror)},
        {"anti_flicker", nameOf(switches.antiFlash(), {"NotUse", "50hz", "60hz", "auto"})},
        {"tracking_speed", nameOf(switches.trackingSpeed(), {"fast", "normal", "slow", ""})},
    };
}

void CameraEvents::connected() {
    QVariantMap properties = settings();
    properties["firmware_version"] = link_.version;
    properties["gimbal_version"] = link_.ptzVersion;
    properties["current_mode"] = nameOf(parts_.modes.mode());
    report("connect_camera", properties,
           {"script_count", "prompt_floating_window_switch", "prompt_countdow_switch",
            "prompt_reading_line_switch", "prompt_loop_scrolling_switch"});
}

void CameraEvents::disconnected(const char* reason) {
    report("disconnected_camera", {{"reason_string", reason},
                                   {"firmware_version", link_.version},
                                   {"gimbal_version", link_.ptzVersion}});
}

void CameraEvents::settingsAdjusted(bool reset) {
    const CameraSwitches& switches = parts_.switches;
    QVariantMap values = settings();
    values["af"] = parts_.picture.autoFocusChecked();
    if (!parts_.picture.autoFocusChecked()) values["mf"] = parts_.picture.manualFocusValue();
    values["vertical_mode"] = !switches.on(ExtendFunc::VerticalMode)    ? ""
                              : switches.on(ExtendFunc::ForcedVertical) ? "true"
                                                                        : "false";
    values["horizontal_adjustment"] = parts_.ptz.roll();
    values["enable_auto_tracking"] = switches.on(ExtendFunc::AutoTracking);
    values["enable_single_tap_tracking"] = switches.on(ExtendFunc::SingleTapTracking);
    report("adjust_camera_settings", {{"camera_settings", asText(values)}, {"reset", reset}});
}

QVariantMap CameraEvents::quickSettings() const {
    const QVariantMap all = settings();
    return {{"ai_zoom", all["ai_zoom"]}, {"hdr", all["hdr"]}, {"tracking_speed", all["tracking_speed"]}};
}

void CameraEvents::toolbarSettingsAdjusted() {
    report("toolbar_adjust_camera_settings", {{"toolbar_camera_settings", asText(quickSettings())}});
}

void CameraEvents::remoteSettingsAdjusted() {
    report("h5_adjust_camera_settings", {{"h5_camera_settings", asText(quickSettings())}, {"reset", false}});
}

// Picture and sound

void CameraEvents::listenToPicture() {
    imageBurst_.setSingleShot(true);
    imageBurst_.callOnTimeout(this, [this] { imageSettingsAdjusted(false); });
    connect(&parts_.picture, &CameraPicture::imageAdjusted, this, [this] {
        if (!imageBurst_.isActive()) imageBurst_.start(3s);
    });
    connect(&parts_.picture, &CameraPicture::imageReset, this, [this] { imageSettingsAdjusted(true); });
    connect(&parts_.looks, &CameraLooks::filterAsked, this, [this](int filter) {
        report("switch_filter", {{"filter_number", 6},
                                 {"filter_type", filterName(filter)},
                                 {"switch", filter != 0 ? "on" : "off"}});
    });
    connect(&parts_.looks, &CameraLooks::filterChosen, this,
            [this](int filter) { filterFinished(filter, true); });
}

QVariantMap CameraEvents::imageSettings() const {
    const CameraPicture& picture = parts_.picture;
    const auto percent = [](double level) { return qRound(level * 100); };
    QVariantMap values{{"exposure_option", picture.autoExposure() ? "auto" : "manual"},
                       {"wb_mode", picture.autoWhiteBalance()},
                       {"brightness", percent(picture.brightness())},
                       {"saturation", percent(picture.saturation())},
                       {"contrast", percent(picture.contrast())},
                       {"sharpness", percent(picture.sharpeningLevel())}};
    if (picture.autoExposure()) {
        values["ev"] = picture.compensation();
    } else {
        values["iso"] = picture.iso();
        values["shutter"] = picture.shutter();
    }
    if (!picture.autoWhiteBalance()) values["wb"] = picture.whiteBalance();
    return values;
}

void CameraEvents::imageSettingsAdjusted(bool reset) {
    report("adjust_image_settings", {{"image_settings", asText(imageSettings())}, {"reset", reset}});
}

void CameraEvents::remoteImageAdjusted(bool reset) {
    report("h5_adjust_image_settings", {{"h5_image_settings", asText(imageSettings())}, {"reset", reset}});
}

void CameraEvents::filterFinished(int filter, bool manual) {
    report("finish_filter",
           {{"filter_type", filterName(filter)}, {"create_method", manual ? "manual" : "apply"}});
}

void CameraEvents::presetsChanged(const char* event, int count) {
    const VideoMode mode = parts_.modes.mode();
    const char* const tracking = mode == VideoMode::AutoTracking  ? "single"
                                 : mode == VideoMode::AutoFraming ? "multiple"
                                                                  : "none";
    report(
        event,
        {{"preset_mode", nameOf(mode)}, {"current_preset_number", count}, {"set_tracking_type", tracking}});
}

void CameraEvents::listenToSound() {
    connect(&parts_.sound, &CameraSound::directionModeChosen, this, [this](int mode) {
        report("audio_mode_switch",
               {{"audio_mode", nameOf(mode, {"standard", "wide", "focus", "original", "standard"})}});
    });
    connect(&parts_.sound, &CameraSound::captureModeChosen, this, [this](int mode) {
        report("switch_voice_plus", {{"current_type", nameOf(mode, {"near", "far", "standard", ""})}});
    });
}

// Modes and motion

void CameraEvents::listenToModes() {
    connect(&parts_.modes, &VideoModes::switched, this, [this](Asker asker, VideoMode before, VideoMode now) {
        report(
            "switch_mode",
            {{"last_mode", nameOf(before)}, {"current_mode", nameOf(now)}, {"switch_method", nameOf(asker)}},
            {"app_status"});
    });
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
    if (operation == "reset") return;
    report("finish_deskview", {{"enter_status", success ? "success" : "fail"},
                               {"enter_type", QString::fromStdString(operation)},
                               {"vertical_adjustment", static_cast<int>(value)}});
}

void CameraEvents::listenToMotion() {
    const PanTiltZoom* const ptz = &parts_.ptz;
    zoomBurst_.setSingleShot(true);
    zoomBurst_.callOnTimeout(this,
                             [this] { zoomed(nameOf(zoomAsker_), zoomStart_, parts_.ptz.zoomPercent()); });
    connect(ptz, &PanTiltZoom::zoomBegins, this, [this](Asker asker, int percent) {
        if (zoomBurst_.isActive()) return;
        zoomAsker_ = asker;
        zoomStart_ = percent;
        zoomBurst_.start(5s);
    });
    connect(&parts_.positions, &PresetPositions::zoomed, this,
            [this](int from, int to) { zoomed(nameOf(Asker::Preset), from, to); });
    connect(ptz, &PanTiltZoom::turned, this, [this](Asker asker) { joystickMoved("move", asker); });
    connect(ptz, &PanTiltZoom::stepped, this, [this](Asker asker) { joystickMoved("click", asker); });
    connect(ptz, &PanTiltZoom::windowMoved, this, [this] {
        report("move_window", {{"ending_zoom", parts_.ptz.zoom() * 3 + 1}});
    });
    connect(ptz, &PanTiltZoom::positionReset, this, &CameraEvents::positionReset);
}

void CameraEvents::zoomed(const char* method, int from, int to) {
    report("zoom",
           {{"starting_zoom", from / 100.0},
            {"ending_zoom", to / 100.0},
            {"tracking_status", parts_.modes.mode() == VideoMode::AutoTracking},
            {"ai_zoom_status", parts_.switches.on(ExtendFunc::AiZoom)},
            {"switch_method", method}},
           {"app_status"});
}

void CameraEvents::joystickMoved(const char* method, Asker asker) {
    QVariantMap properties{{"move_method", method}, {"ending_zoom", parts_.ptz.zoom() * 3 + 1}};
    const bool remote = asker == Asker::RemoteControl;
    if (remote) properties["app_status"] = "h5";
    report("move_joystick", properties, remote ? QStringList() : QStringList("app_status"));
}

void CameraEvents::positionReset(Asker asker) {
    if (asker != Asker::RemoteControl)
        return report("click_reset", {{"current_mode", nameOf(parts_.modes.mode())}});
    remoteTouchpadAdjusted(true);
}

void CameraEvents::remoteTouchpadAdjusted(bool reset) {
    const QVariantMap touchpad{{"horizontal_reverse", parts_.switches.on(ExtendFunc::Mirror)},
                               {"vertical_reverse", parts_.switches.on(ExtendFunc::VerticalMirror)}};
    report("h5_adjust_touchpad_settings", {{"h5_touchpad_settings", asText(touchpad)}, {"reset", reset}});
}

}  // namespace Webcam
