/*
 * Translates between the camera's settings, held as numbers, and the texts and parameter types
 * that the remote page uses. The row of a setting decides how: its unit picks the conversion, its
 * phone names link it to the protobuf enum. What the page sends goes through apply(), which brings
 * it within the limits and then sets it.
 */
#include "desktop/remote/bridge/camera_setting_values.h"

#include <algorithm>
#include <cmath>

#include "WebTransport.pb.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/remote/bridge/value_text.h"

namespace Webcam::setting_values {
namespace {

int asInteger(const SettingRow& row, double value) {
    // Levels are 0 to 1 here and 0 to 100 on the page. Rounding matters: 0.29 * 100 is slightly
    // below 29 and would be cut to 28.
    return static_cast<int>(row.unit == SettingRow::Level ? std::round(value * 100) : value);
}

/// What is beyond the limits of a setting comes out as the nearest value within.
double fromText(const SettingRow& row, const Reading& limits, const std::string& text) {
    if (row.unit == SettingRow::Switch) return value_text::toTruth(text) ? 1 : 0;
    // A text of 150 becomes 100 and then 1.0; -5 becomes 0.
    if (row.unit == SettingRow::Level) return std::clamp(value_text::toInteger(text), 0, 100) / 100.0;
    const double number =
        row.unit == SettingRow::Decimal ? value_text::toNumber(text) : value_text::toInteger(text);
    // Without a real range, with least not below most, the number passes as it is.
    return limits.least < limits.most ? std::clamp(number, limits.least, limits.most) : number;
}

}  // namespace

std::optional<ParamType> parameterOf(const SettingRow& row) {
    ParamType parameter{};
    // The field is checked first, so a row without one is never parsed; a name that the enum lacks
    // also gives nothing.
    const bool told = row.phone.field && ParamType_Parse(row.phone.parameter, &parameter);
    return told ? std::optional(parameter) : std::nullopt;
}

const SettingRow* settingOf(ParamType parameter) {
    const std::string& name = ParamType_Name(parameter);
    const auto rows = settingRows();
    // Rows without a parameter name are skipped, as comparing a string with a null pointer is
    // undefined. Unlike parameterOf(), this doesn't ask for a field.
    const auto row = std::ranges::find_if(
        rows, [&](const SettingRow& each) { return each.phone.parameter && name == each.phone.parameter; });
    return row != rows.end() ? &*row : nullptr;
}

std::string toText(const SettingRow& row, double value) {
    if (row.unit == SettingRow::Switch) return value_text::from(value != 0);
    // The page is used to decimals in the focus, though it has none.
    if (row.unit == SettingRow::Decimal || row.setting == CameraSetting::ManualFocus)
        return value_text::from(value);
    return value_text::from(asInteger(row, value));
}

void apply(CameraKorva& camera, const SettingRow& row, const std::string& text) {
    using enum CameraSetting;
    const bool isQuick = row.setting == TrackingSpeed || row.setting == AiZoom || row.setting == Hdr;
    // The page's own usage events stand for some changes; the others count as the user's.
    const Asker asker = isQuick || row.has(SettingRow::AdjustsPicture) ? Asker::RemoteControl : Asker::User;
    CameraSettings& settings = camera.settings();
    // The limits are those that the camera has told for this setting, read anew for each change.
    settings.set(row.setting, fromText(row, settings.told(row.setting), text), asker);
    if (row.setting == Mirror || row.setting == VerticalMirror) camera.events().remoteTouchpadAdjusted(false);
    if (isQuick) camera.events().remoteSettingsAdjusted();
}

}  // namespace Webcam::setting_values
