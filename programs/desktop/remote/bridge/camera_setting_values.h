#pragma once

#include <optional>
#include <string>

#include "desktop/camera/settings/setting.h"

enum ParamType : int;

namespace google::protobuf {
class Message;
}

/// The camera's settings as the page knows them, by the names in their rows.
namespace Webcam::setting_values {

/// Nothing for a setting that the page isn't told of.
[[nodiscard]] std::optional<ParamType> parameterOf(const SettingRow& row);
/// Null for a type that is no setting of the camera.
[[nodiscard]] const SettingRow* settingOf(ParamType parameter);

[[nodiscard]] std::string toText(const SettingRow& row, double value);
/// What is beyond the limits of a setting comes out as the nearest value within.
[[nodiscard]] double fromText(const SettingRow& row, const Reading& limits, const std::string& text);

/// Fills the setting's field, if the message has it.
void describe(google::protobuf::Message& message, const SettingRow& row, double value);

}  // namespace Webcam::setting_values
