#include "desktop/camera/device/camera_events.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"

namespace Webcam {

namespace {

/// The name for a number, or the last one for a number without a name.
template <std::size_t N>
QString nameOf(int number, const char* const (&names)[N]) {
    const bool named = number >= 0 && number < static_cast<int>(N);
    return QString::fromUtf8(names[named ? number : N - 1]);
}

QString modeName(int mode) {
    return nameOf(mode, {"none", "tracking", "none", "none", "whiteboard", "overhead", "desk_view",
                         "tracking", "none"});
}

QString triggerName(int trigger) {
    return nameOf(trigger, {"gesture", "app", "gesture", "preset", "gesture", "h5", "gesture"});
}

QString filterName(int filter) {
    return nameOf(filter,
                  {"不使用", "预留1", "预留2", "人像", "质感", "复古1", "复古2", "氛围", "清澈", "不使用"});
}

QString asText(const QVariantMap& properties) {
    return QString::fromUtf8(
        QJsonDocument(QJsonObject::fromVariantMap(properties)).toJson(QJsonDocument::Compact));
}

}  // namespace

void CameraEvents::report(const char* event, QVariantMap properties, const QStringList& others) {
    properties["camera_serial_number"] = camera_.serialNum();
    properties["camera_model"] = QString::fromStdString(camera_.GetDeviceType());
    EventTracker::instance()->Report(QString::fromLatin1(event), properties, others);
}

QVariantMap CameraEvents::settings() const {
    return {
        {"gesture", camera_.enableAllGestures()},
        {"gesture_palm", camera_.useGesturePalm()},
        {"gesture_l", camera_.useGestureL()},
        {"gesture_v", camera_.useGestureV()},
        {"ai_zoom", camera_.aiZoomChecked()
                        ? nameOf(camera_.compositionType(), {"none", "head", "half_body", "whole_body", ""})
                        : QStringLiteral("none")},
        {"streamer_mode", camera_.enableVerticalMode()},
        {"smart_adjustment", camera_.smartAdjustmentChecked()},
        {"hdr", camera_.hdrChecked()},
        {"mirror", camera_.mirrorChecked()},
        {"anti_flicker", nameOf(camera_.antiFlash(), {"NotUse", "50hz", "60hz", "auto"})},
        {"tracking_speed", nameOf(camera_.trackingSpeed(), {"fast", "normal", "slow", ""})},
    };
}

void CameraEvents::connected() {
    QVariantMap properties = settings();
    properties["firmware_version"] = camera_.version();
    properties["gimbal_version"] = camera_.ptzVersion();
    properties["current_mode"] = modeName(camera_.videoMode());
    report("connect_camera", properties);
}

void CameraEvents::disconnected(const char* reason) {
    report("disconnected_camera", {{"reason_string", reason},
                                   {"firmware_version", camera_.version()},
                                   {"gimbal_version", camera_.ptzVersion()}});
}

void CameraEvents::settingsAdjusted(bool reset) {
    if (camera_.resetting()) return;
    QVariantMap values = settings();
    values["af"] = camera_.picture().autoFocusChecked();
    if (!camera_.picture().autoFocusChecked()) values["mf"] = camera_.picture().manualFocusValue();
    values["vertical_mode"] = !camera_.enableVerticalMode() ? ""
                              : camera_.forcedVertical()    ? "true"
                                                            : "false";
    values["horizontal_adjustment"] = camera_.ptz().roll();
    values["enable_auto_tracking"] = camera_.enableAutoTracking();
    values["enable_single_tap_tracking"] = camera_.enableSingleTapTracking();
    report("adjust_camera_settings", {{"camera_settings", asText(values)}, {"reset", reset}});
}

void CameraEvents::toolbarSettingsAdjusted() {
    const QVariantMap all = settings();
    const QVariantMap quick{
        {"ai_zoom", all["ai_zoom"]}, {"hdr", all["hdr"]}, {"tracking_speed", all["tracking_speed"]}};
    report("toolbar_adjust_camera_settings", {{"toolbar_camera_settings", asText(quick)}});
}

void CameraEvents::imageSettingsAdjusted(bool reset) {
    const CameraPicture& picture = camera_.picture();
    const auto percent = [](double level) { return static_cast<int>(level * 100); };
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
    report("adjust_image_settings", {{"image_settings", asText(values)}, {"reset", reset}});
}

void CameraEvents::filterSwitched(int filter) {
    report(
        "switch_filter",
        {{"filter_number", 6}, {"filter_type", filterName(filter)}, {"switch", filter != 0 ? "on" : "off"}});
}

void CameraEvents::filterFinished(int filter, bool manual) {
    report("finish_filter",
           {{"filter_type", filterName(filter)}, {"create_method", manual ? "manual" : "apply"}});
}

void CameraEvents::audioDirectionSwitched(int mode) {
    report("audio_mode_switch",
           {{"audio_mode", nameOf(mode, {"standard", "wide", "focus", "original", "standard"})}});
}

void CameraEvents::audioCaptureSwitched(int mode) {
    report("switch_voice_plus", {{"current_type", nameOf(mode, {"near", "far", "standard", ""})}});
}

void CameraEvents::modeSwitched(int trigger, int old_mode, int new_mode) {
    report("switch_mode",
           {{"last_mode", modeName(old_mode)},
            {"current_mode", modeName(new_mode)},
            {"switch_method", triggerName(trigger)}},
           {"app_status"});
}

void CameraEvents::trackingStarted(const std::string& kind, int people) {
    report("track_success",
           {{"set_tracking_type", QString::fromStdString(kind)}, {"tracking_number", people}});
}

void CameraEvents::deskViewFinished(bool success, const std::string& operation, double value) {
    if (operation == "reset") return;
    report("finish_deskview", {{"enter_status", success ? "success" : "fail"},
                               {"enter_type", QString::fromStdString(operation)},
                               {"vertical_adjustment", static_cast<int>(value)}});
}

void CameraEvents::zoomed(const char* method, int from, int to) {
    report("zoom",
           {{"starting_zoom", from / 100.0},
            {"ending_zoom", to / 100.0},
            {"tracking_status", camera_.autoTrackingMode()},
            {"ai_zoom_status", camera_.aiZoomChecked()},
            {"switch_method", method}},
           {"app_status"});
}

void CameraEvents::joystickMoved(bool step, bool is_h5) {
    QVariantMap properties{{"move_method", step ? "click" : "move"},
                           {"ending_zoom", camera_.ptz().zoom() * 3 + 1}};
    if (is_h5) properties["app_status"] = "h5";
    report("move_joystick", properties, is_h5 ? QStringList() : QStringList("app_status"));
}

void CameraEvents::windowMoved() {
    report("move_window", {{"ending_zoom", camera_.ptz().zoom() * 3 + 1}});
}

void CameraEvents::positionReset(bool is_h5) {
    if (!is_h5) return report("click_reset", {{"current_mode", modeName(camera_.videoMode())}});
    const QVariantMap touchpad{{"horizontal_reverse", camera_.mirrorChecked()},
                               {"vertical_reverse", camera_.verticallyMirrorChecked()}};
    report("h5_adjust_touchpad_settings", {{"h5_touchpad_settings", asText(touchpad)}, {"reset", true}});
}

void CameraEvents::writtenByCamera(const std::string& json) {
    QJsonObject event = QJsonDocument::fromJson(QByteArray::fromStdString(json)).object();
    const QString name = event.take("Name").toString();
    if (name.isEmpty()) {
        LOG_E() << "failed to send firmware data";
        return;
    }
    EventTracker::instance()->Report(name, event.toVariantMap());
}

}  // namespace Webcam
