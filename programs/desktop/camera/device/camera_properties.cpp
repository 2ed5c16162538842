#include "desktop/camera/device/camera_properties.h"

#include "desktop/camera/device/camera_switches.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/picture/camera_picture.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/sound/camera_sound.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"

namespace Webcam {

using uvc::ExtendFunc;

namespace {

const QStringList kCompositionNames{"none", "head", "half_body", "whole_body"};
const QStringList kAntiFlickerNames{"NotUse", "50hz", "60hz", "auto"};
const QStringList kTrackingSpeedNames{"fast", "normal", "slow"};

/// The switches that the basic block tells as "on" or "off".
constexpr std::pair<const char*, ExtendFunc> kBasicSwitches[] = {
    {"set_smart_composition", ExtendFunc::AiZoom},
    {"set_notracking_zone", ExtendFunc::TrackForbiddenArea},
    {"set_gimbal_auto_tracking", ExtendFunc::AutoTracking},
    {"set_hdr", ExtendFunc::Hdr},
    {"set_gesture", ExtendFunc::AllGestures},
    {"set_horizontal_mirror", ExtendFunc::Mirror},
    {"set_vertical_mirror", ExtendFunc::VerticalMirror},
    {"set_smart_adjustment", ExtendFunc::SmartAdjustment},
    {"set_microphone_off", ExtendFunc::UltimatePrivacy},
    {"set_portrait_spec", ExtendFunc::VerticalMode},
    {"set_low_resolution_spec", ExtendFunc::LowResolution},
};
constexpr std::pair<const char*, HandGesture> kBasicGestures[] = {
    {"set_gesture_auto_tracking", HandGesture::Palm},
    {"set_gesture_scale_up", HandGesture::L},
    {"set_gesture_whiteboard", HandGesture::V},
};

const char* autoOrManual(bool automatic) {
    return automatic ? "auto" : "manual";
}

int percent(double level) {
    return static_cast<int>(level * 100);
}

}  // namespace

// Names

QString VideoModeName(VideoMode mode) {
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

QString TriggerTypeName(Asker asker) {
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

QString FilterTypeName(int filter) {
    static const QStringList names{"不使用", "预留1", "预留2", "人像", "质感",
                                   "复古1",  "复古2", "氛围",  "清澈"};
    return names.value(filter, names.front());
}

QString trackingTypeName(VideoMode mode) {
    if (mode == VideoMode::AutoTracking) return "single";
    return mode == VideoMode::AutoFraming ? "multiple" : "none";
}

std::optional<QString> audioModeName(int directionMode) {
    const QString name = QStringList{"standard", "wide", "focus", "original"}.value(directionMode);
    return name.isEmpty() ? std::nullopt : std::optional(name);
}

QString CameraProperties::composition() const {
    return kCompositionNames.value(parts_.switches.on(ExtendFunc::AiZoom) ? parts_.switches.compositionType()
                                                                          : 0);
}

EventProperties CameraProperties::collect(EventBlock block) const {
    return EventTracker::instance()->collect(
        block, {.devicePath = QString::fromStdString(link_.record.display_name), .serial = link_.serial});
}

// The basic block

EventProperties CameraProperties::GetBasicProperties() const {
    EventProperties properties{
        {"camera_model", deviceTypeOf(link_.model)},
        {"set_position_zoom", parts_.ptz.zoom()},
        {"position_preset_number", static_cast<int>(parts_.presets.presetInfos().size())},
        {"grading_preset_number", static_cast<uint>(parts_.looks.imageTemplateInfos().size())},
        {"filter_type", FilterTypeName(parts_.looks.filterTypeInUse())},
    };
    properties.insert(basicPicture());
    properties.insert(basicSwitches());
    properties.insert(collect(EventBlock::Background));
    return properties;
}

EventProperties CameraProperties::basicPicture() const {
    const CameraPicture& picture = parts_.picture;
    EventProperties properties{
        {"set_exposure", autoOrManual(picture.autoExposure())},
        {"set_exposure_auto_ev", picture.autoExposure() ? picture.compensation() : 0.0F},
        {"set_focus", autoOrManual(picture.autoFocusChecked())},
        {"set_temperature", autoOrManual(picture.autoWhiteBalance())},
        {"set_brightness", percent(picture.brightness())},
        {"set_contrast", percent(picture.contrast())},
        {"set_saturation", percent(picture.saturation())},
        {"set_sharpness", percent(picture.sharpeningLevel())},
    };
    if (!picture.autoExposure()) {
        const double shutter = picture.shutterList().value(picture.shutterIndex());
        properties["set_exposure_manual_iso"] = picture.iso();
        properties["set_exposure_manual_shutter_speed"] = QString("1/%1s").arg(shutter, 0, 'f', 0);
        properties["set_exposure_manual_curve"] =
            collect(EventBlock::ExposureCurve).value("curve", QStringList());
    }
    if (!picture.autoFocusChecked()) properties["set_focus_manual"] = picture.manualFocusValue();
    if (!picture.autoWhiteBalance()) properties["set_temperature_manual"] = picture.whiteBalance();
    return properties;
}

EventProperties CameraProperties::basicSwitches() const {
    const CameraSwitches& switches = parts_.switches;
    const bool firstGeneration = !link_.can(Capability::ExtendedSettings);
    EventProperties properties{
        {"set_tracking_object", composition()},
        {"set_tracking_speed", kTrackingSpeedNames.value(switches.trackingSpeed())},
        {"set_anti_flicker", kAntiFlickerNames.value(switches.antiFlash())},
        {"set_horizontal_lock", onOrOff(switches.horizontalCorrection())},
        {"set_lock_portrait", firstGeneration ? onOrOff(switches.on(ExtendFunc::ForcedVertical)) : "none"},
    };
    for (const auto& [name, function] : kBasicSwitches)
        properties[name] = onOrOff(switches.on(function));
    for (const auto& [name, gesture] : kBasicGestures)
        properties[name] = onOrOff(switches.on(ExtendFunc::AllGestures) && switches.gesture(gesture));
    return properties;
}

// A camera that has just come

EventProperties CameraProperties::connection() const {
    const CameraPicture& picture = parts_.picture;
    EventProperties properties = sharedSettings();
    properties.insert({
        {"kor_app_version", AppSettings::getVersion()},
        {"anti_flicker", kAntiFlickerNames.value(parts_.switches.antiFlash(), "auto")},
        {"camera_focus", autoOrManual(picture.autoFocusChecked())},
        {"exposure_option", autoOrManual(picture.autoExposure())},
        {"white_balance", autoOrManual(picture.autoWhiteBalance())},
        {"firmware_version", link_.version},
        {"gimbal_version", link_.ptzVersion},
        {"current_mode", VideoModeName(parts_.modes.mode())},
    });
    if (link_.can(Capability::SoundWall)) properties.insert(thirdGeneration());
    properties.insert(presets());
    properties.insert(collect(EventBlock::Connection));
    return properties;
}

EventProperties CameraProperties::thirdGeneration() const {
    EventProperties properties = collect(EventBlock::GreenScreen);
    properties["tracking_area_switch"] = onOrOff(parts_.people.trackAreaEnabled());
    properties["stop_tracking_switch"] = onOrOff(parts_.switches.on(ExtendFunc::TrackForbiddenArea));
    if (const auto mode = audioModeName(parts_.sound.directionMode())) properties["audio_mode"] = *mode;
    return properties;
}

EventProperties CameraProperties::presets() const {
    const std::vector<PresetSceneInfo> all = parts_.presets.presetInfos();
    EventProperties properties{{"total_presets", static_cast<int>(all.size())}};
    if (const auto preset = std::ranges::find_if(all, &PresetSceneInfo::is_default); preset != all.end()) {
        properties["default_preset_scene_id"] = QString::number(preset->id);
        properties["default_preset_scene_name"] = preset->name;
    }
    return properties;
}

// What the user adjusts

EventProperties CameraProperties::quickSettings() const {
    return {{"ai_zoom", composition()},
            {"hdr", parts_.switches.on(ExtendFunc::Hdr)},
            {"tracking_speed", kTrackingSpeedNames.value(parts_.switches.trackingSpeed())}};
}

/// What is told in the same words when a camera comes and when its settings change.
EventProperties CameraProperties::sharedSettings() const {
    const CameraSwitches& switches = parts_.switches;
    EventProperties properties = quickSettings();
    properties.insert({
        {"gesture", switches.on(ExtendFunc::AllGestures)},
        {"gesture_palm", switches.gesture(HandGesture::Palm)},
        {"gesture_l", switches.gesture(HandGesture::L)},
        {"gesture_v", switches.gesture(HandGesture::V)},
        {"streamer_mode", switches.on(ExtendFunc::VerticalMode)},
        {"smart_adjustment", switches.on(ExtendFunc::SmartAdjustment)},
        {"mirror", switches.on(ExtendFunc::Mirror)},
    });
    return properties;
}

EventProperties CameraProperties::cameraSettings() const {
    const CameraSwitches& switches = parts_.switches;
    const char* const forced = switches.on(ExtendFunc::ForcedVertical) ? "true" : "false";
    EventProperties properties = sharedSettings();
    properties.insert({
        {"af", parts_.picture.autoFocusChecked()},
        {"vertical_mode", switches.on(ExtendFunc::VerticalMode) ? forced : ""},
        {"horizontal_adjustment", parts_.ptz.roll()},
        {"anti_flicker", kAntiFlickerNames.value(switches.antiFlash())},
        {"enable_auto_tracking", switches.on(ExtendFunc::AutoTracking)},
        {"enable_single_tap_tracking", switches.on(ExtendFunc::SingleTapTracking)},
    });
    if (!parts_.picture.autoFocusChecked()) properties["mf"] = parts_.picture.manualFocusValue();
    return properties;
}

EventProperties CameraProperties::imageSettings() const {
    const CameraPicture& picture = parts_.picture;
    EventProperties properties{{"exposure_option", autoOrManual(picture.autoExposure())},
                               {"wb_mode", picture.autoWhiteBalance()},
                               {"brightness", percent(picture.brightness())},
                               {"saturation", percent(picture.saturation())},
                               {"contrast", percent(picture.contrast())},
                               {"sharpness", percent(picture.sharpeningLevel())}};
    if (picture.autoExposure()) {
        properties["ev"] = picture.compensation();
    } else {
        properties["iso"] = picture.iso();
        properties["shutter"] = picture.shutter();
        properties["curve"] = collect(EventBlock::ExposureCurve).value("curve", QStringList());
    }
    if (!picture.autoWhiteBalance()) properties["wb"] = picture.whiteBalance();
    return properties;
}

}  // namespace Webcam
