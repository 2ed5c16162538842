/*
 * Turns the settings that the program holds for a camera into named values for usage events. Small
 * functions translate modes, filters and numbers into fixed words, and statistic() does so for a
 * setting by its row in the table. The public methods put their blocks together from private ones:
 * sharedSettings() builds on quickSettings() and serves both connection() and cameraSettings(),
 * while GetBasicProperties() joins the table's rows with the picture values. What other parts
 * know, such as presets or the exposure curve, comes through collect(). Values that apply only to
 * manual operation are mostly left out while the automatic is on.
 */
#include "desktop/camera/device/camera_properties.h"

#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"

namespace Webcam {

namespace {

// The place in the list is the number of the composition setting, so the order must stay.
const QStringList kCompositionNames{"none", "head", "half_body", "whole_body"};

/// A value of a setting in the words of the basic block.
QVariant statistic(const SettingRow& row, double value) {
    // Tested first, so a level is told in percent even if its row has words. The fraction is cut
    // off: 0.258 gives 25.
    if (row.unit == SettingRow::Level) return static_cast<int>(value * 100);
    // Without words a switch becomes on or off, and other units keep their plain number.
    if (row.statistics.words.empty())
        return row.unit == SettingRow::Switch ? QVariant(onOrOff(value != 0)) : value;
    // The value is the index of its word: with three words, 2 gives the last one and 3 an empty
    // text.
    const auto place = static_cast<std::size_t>(value);
    return place < row.statistics.words.size() ? row.statistics.words[place] : "";
}

bool isGesture(CameraSetting setting) {
    // Relies on the order of the enumeration: whatever stands between these two counts as a
    // gesture, and basicSettings() tells it as 0 while gestures are off altogether.
    return setting >= CameraSetting::PalmGesture && setting <= CameraSetting::RockGesture;
}

int percent(double level) {
    // Cuts off the fraction as statistic() does, so 0.258 gives 25 in both.
    return static_cast<int>(level * 100);
}

}  // namespace

// Names

QString VideoModeName(VideoMode mode) {
    switch (mode) {
        // Both ways of following people share one word here; trackingTypeName() tells them apart
        // as "single" and "multiple".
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
        // Whoever has no case of its own counts as a gesture, also an asker added later.
        default:
            return "gesture";
    }
}

QString FilterTypeName(int filter) {
    // The filter's number is the index, so a name put in between would rename those after it. A
    // number outside the list, also a negative one, gives the first name.
    static const QStringList names{"不使用", "预留1", "预留2", "人像", "质感",
                                   "复古1",  "复古2", "氛围",  "清澈"};
    return names.value(filter, names.front());
}

QString trackingTypeName(VideoMode mode) {
    if (mode == VideoMode::AutoTracking) return "single";
    return mode == VideoMode::AutoFraming ? "multiple" : "none";
}

std::optional<QString> audioModeName(int directionMode) {
    // 0 to 3 have names. Any other number, such as 4 or -1, gives an empty text and so no value,
    // and thirdGeneration() then leaves the property out.
    const QString name = QStringList{"standard", "wide", "focus", "original"}.value(directionMode);
    return name.isEmpty() ? std::nullopt : std::optional(name);
}

QString CameraProperties::composition() const {
    const CameraSettings& settings = parts_.settings;
    // The composition counts only while AiZoom is on; otherwise index 0 gives "none". A number
    // beyond the list gives an empty text.
    return kCompositionNames.value(
        settings.on(CameraSetting::AiZoom) ? settings.number(CameraSetting::Composition) : 0);
}

QVariant CameraProperties::word(CameraSetting setting) const {
    // Uses the same conversion as basicSettings(), so a setting has the same word in both. Unlike
    // there, a gesture isn't told as off when gestures are off altogether.
    return statistic(rowOf(setting), parts_.settings.value(setting));
}

EventProperties CameraProperties::collect(EventBlock block) const {
    // The display name of the link's record serves as the device path; with the serial number it
    // tells the tracker which camera is meant.
    return EventTracker::instance()->collect(
        block, {.devicePath = QString::fromStdString(link_.record.display_name), .serial = link_.serial});
}

// The basic block

EventProperties CameraProperties::GetBasicProperties() const {
    EventProperties properties{
        {"camera_model", link_.model().inEvents},
        {"set_position_zoom", parts_.ptz.zoom()},
        {"position_preset_number", collect(EventBlock::Presets).value("total_presets").toInt()},
        {"grading_preset_number", static_cast<uint>(parts_.looks.imageTemplateInfos().size())},
        {"filter_type", FilterTypeName(parts_.looks.filterTypeInUse())},
    };
    // These blocks are kept apart because their keys depend on the table, on what is automatic and
    // on what the tracker collects.
    properties.insert(basicSettings());
    properties.insert(manualPicture());
    properties.insert(collect(EventBlock::Background));
    return properties;
}

EventProperties CameraProperties::basicSettings() const {
    const CameraSettings& settings = parts_.settings;
    const bool firstGeneration = !link_.can(Capability::ExtendedSettings);
    // Both are set by hand because they depend on more than one row: the composition on AiZoom,
    // the portrait lock on the camera. A camera with ExtendedSettings gets "none" for the lock,
    // whatever the setting holds.
    EventProperties properties{
        {"set_tracking_object", composition()},
        {"set_lock_portrait", firstGeneration ? onOrOff(settings.on(CameraSetting::ForcedVertical)) : "none"},
    };
    for (const SettingRow& row : settingRows()) {
        // A row without a name isn't meant for the statistics. To have a setting told in the basic
        // block, giving its row a name is enough.
        if (!row.statistics.name) continue;
        // The stored value of a gesture outlives the common switch. With PalmGesture at 1 and
        // AllGestures off, the event gets the word for 0, which is what the user experiences.
        const bool off = isGesture(row.setting) && !settings.on(CameraSetting::AllGestures);
        properties[row.statistics.name] = statistic(row, off ? 0 : settings.value(row.setting));
    }
    return properties;
}

EventProperties CameraProperties::manualPicture() const {
    const CameraSettings& settings = parts_.settings;
    // Stays at 0 with manual exposure, so this key is there in either case, unlike those below.
    EventProperties properties{{"set_exposure_auto_ev", 0.0F}};
    if (settings.on(CameraSetting::AutoExposure)) {
        properties["set_exposure_auto_ev"] = settings.value(CameraSetting::Compensation);
    } else {
        properties["set_exposure_manual_iso"] = settings.iso();
        // The setting holds the denominator: 50 becomes "1/50s". imageSettings() tells the bare
        // number instead.
        properties["set_exposure_manual_shutter_speed"] = QString("1/%1s").arg(settings.shutter());
        // The curve isn't among the settings but comes from the tracker; if its block has none, an
        // empty list is told.
        properties["set_exposure_manual_curve"] =
            collect(EventBlock::ExposureCurve).value("curve", QStringList());
    }
    // A missing key means that the camera focuses by itself. White balance below follows the same
    // rule.
    if (!settings.on(CameraSetting::AutoFocus))
        properties["set_focus_manual"] = settings.value(CameraSetting::ManualFocus);
    if (!settings.on(CameraSetting::AutoWhiteBalance))
        properties["set_temperature_manual"] = settings.number(CameraSetting::WhiteBalance);
    return properties;
}

// A camera that has just come

EventProperties CameraProperties::connection() const {
    // The shared part tells its switches as true or false, whereas the ones added here use the
    // words of the table. So focus is a word here, but a plain truth value under "af" in
    // cameraSettings().
    EventProperties properties = sharedSettings();
    properties.insert({
        {"kor_app_version", AppSettings::getVersion()},
        {"anti_flicker", word(CameraSetting::AntiFlash)},
        {"camera_focus", word(CameraSetting::AutoFocus)},
        {"exposure_option", word(CameraSetting::AutoExposure)},
        {"white_balance", word(CameraSetting::AutoWhiteBalance)},
        {"firmware_version", link_.version},
        {"gimbal_version", link_.ptzVersion},
        {"current_mode", VideoModeName(parts_.modes.mode())},
    });
    // SoundWall stands for the whole group: without it the keys of thirdGeneration() are missing,
    // not empty.
    if (link_.can(Capability::SoundWall)) properties.insert(thirdGeneration());
    properties.insert(collect(EventBlock::Presets));
    properties.insert(collect(EventBlock::Connection));
    return properties;
}

EventProperties CameraProperties::thirdGeneration() const {
    // The collected block is the base, and the switches are written into it afterwards, so they
    // win over keys of the same name.
    EventProperties properties = collect(EventBlock::GreenScreen);
    properties["tracking_area_switch"] = onOrOff(parts_.people.trackAreaEnabled());
    properties["stop_tracking_switch"] = onOrOff(parts_.settings.on(CameraSetting::ForbiddenArea));
    if (const auto mode = audioModeName(parts_.settings.number(CameraSetting::DirectionMode)))
        properties["audio_mode"] = *mode;
    return properties;
}

// What the user adjusts

EventProperties CameraProperties::quickSettings() const {
    // The keys differ from those of the basic block, though the composition is the same: "ai_zoom"
    // here is "set_tracking_object" there.
    return {{"ai_zoom", composition()},
            {"hdr", parts_.settings.on(CameraSetting::Hdr)},
            {"tracking_speed", word(CameraSetting::TrackingSpeed)}};
}

/// What is told in the same words when a camera comes and when its settings change.
EventProperties CameraProperties::sharedSettings() const {
    const CameraSettings& settings = parts_.settings;
    // connection() and cameraSettings() both contain this block, so a key added or renamed here
    // changes both events.
    EventProperties properties = quickSettings();
    properties.insert({
        {"gesture", settings.on(CameraSetting::AllGestures)},
        {"gesture_palm", settings.on(CameraSetting::PalmGesture)},
        {"gesture_l", settings.on(CameraSetting::LGesture)},
        {"gesture_v", settings.on(CameraSetting::VGesture)},
        {"streamer_mode", settings.on(CameraSetting::VerticalMode)},
        {"smart_adjustment", settings.on(CameraSetting::SmartAdjustment)},
        {"mirror", settings.on(CameraSetting::Mirror)},
    });
    return properties;
}

EventProperties CameraProperties::cameraSettings() const {
    const CameraSettings& settings = parts_.settings;
    // Gives "vertical_mode" three values: empty while VerticalMode is off, otherwise "true" or
    // "false" by ForcedVertical. They are texts, not truth values like their neighbours.
    const char* const forced = settings.on(CameraSetting::ForcedVertical) ? "true" : "false";
    EventProperties properties = sharedSettings();
    properties.insert({
        {"af", settings.on(CameraSetting::AutoFocus)},
        {"vertical_mode", settings.on(CameraSetting::VerticalMode) ? forced : ""},
        {"horizontal_adjustment", settings.value(CameraSetting::Roll)},
        {"anti_flicker", word(CameraSetting::AntiFlash)},
        {"enable_auto_tracking", settings.on(CameraSetting::AutoTracking)},
        {"enable_single_tap_tracking", settings.on(CameraSetting::SingleTapTracking)},
    });
    // Present only with manual focus, as a focus value says nothing while the camera sets it
    // itself.
    if (!settings.on(CameraSetting::AutoFocus)) properties["mf"] = settings.value(CameraSetting::ManualFocus);
    return properties;
}

EventProperties CameraProperties::imageSettings() const {
    const CameraSettings& settings = parts_.settings;
    // The four picture levels are told in percent, so 0.5 becomes 50. Exposure is a word of the
    // table, white balance a truth value.
    EventProperties properties{{"exposure_option", word(CameraSetting::AutoExposure)},
                               {"wb_mode", settings.on(CameraSetting::AutoWhiteBalance)},
                               {"brightness", percent(settings.value(CameraSetting::Brightness))},
                               {"saturation", percent(settings.value(CameraSetting::Saturation))},
                               {"contrast", percent(settings.value(CameraSetting::Contrast))},
                               {"sharpness", percent(settings.value(CameraSetting::Sharpness))}};
    // Either "ev" or the three manual values are present, never both. manualPicture() differs: it
    // keeps its compensation key at 0 with manual exposure.
    if (settings.on(CameraSetting::AutoExposure)) {
        properties["ev"] = static_cast<float>(settings.value(CameraSetting::Compensation));
    } else {
        properties["iso"] = settings.iso();
        properties["shutter"] = settings.shutter();
        properties["curve"] = collect(EventBlock::ExposureCurve).value("curve", QStringList());
    }
    // As with the focus, the number is told only when the user sets it; "wb_mode" above says which
    // case it is.
    if (!settings.on(CameraSetting::AutoWhiteBalance))
        properties["wb"] = settings.number(CameraSetting::WhiteBalance);
    return properties;
}

}  // namespace Webcam
