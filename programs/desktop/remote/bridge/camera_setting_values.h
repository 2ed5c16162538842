#pragma once

#include <optional>
#include <string>

#include "desktop/camera/settings/setting.h"

enum ParamType : int;

namespace Webcam {
class CameraKorva;
}

/// The camera's settings as the page knows them, by the names in their rows.
namespace Webcam::setting_values {

/// Nothing for a setting that the page isn't told of.
[[nodiscard]] std::optional<ParamType> parameterOf(const SettingRow& row);
/// Null for a type that is no setting of the camera.
[[nodiscard]] const SettingRow* settingOf(ParamType parameter);

[[nodiscard]] std::string toText(const SettingRow& row, double value);
/// Sets what the page has sent, or the nearest value within the setting's limits.
void apply(CameraKorva& camera, const SettingRow& row, const std::string& text);

}  // namespace Webcam::setting_values
