#include "desktop/remote/bridge/camera_setting_values.h"

#include <algorithm>
#include <cmath>

#include "WebTransport.pb.h"
#include "desktop/remote/bridge/value_text.h"

namespace Webcam::setting_values {
namespace {

int asInteger(const SettingRow& row, double value) {
    return static_cast<int>(row.unit == SettingRow::Level ? std::round(value * 100) : value);
}

}  // namespace

std::optional<ParamType> parameterOf(const SettingRow& row) {
    ParamType parameter{};
    const bool told = row.phone.field && ParamType_Parse(row.phone.parameter, &parameter);
    return told ? std::optional(parameter) : std::nullopt;
}

const SettingRow* settingOf(ParamType parameter) {
    const std::string& name = ParamType_Name(parameter);
    const auto rows = settingRows();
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

double fromText(const SettingRow& row, const Reading& limits, const std::string& text) {
    switch (row.unit) {
        case SettingRow::Switch:
            return value_text::toTruth(text) ? 1 : 0;
        case SettingRow::Level:
            return std::clamp(value_text::toInteger(text), 0, 100) / 100.0;
        case SettingRow::Decimal:
            return std::clamp(value_text::toNumber(text), limits.least, limits.most);
        default:
            return value_text::toInteger(text);
    }
}

void describe(google::protobuf::Message& message, const SettingRow& row, double value) {
    using google::protobuf::FieldDescriptor;
    const FieldDescriptor* const field =
        row.phone.field ? message.GetDescriptor()->FindFieldByName(row.phone.field) : nullptr;
    if (!field) return;
    const google::protobuf::Reflection& fields = *message.GetReflection();
    switch (field->cpp_type()) {
        case FieldDescriptor::CPPTYPE_BOOL:
            return fields.SetBool(&message, field, value != 0);
        case FieldDescriptor::CPPTYPE_FLOAT:
            return fields.SetFloat(&message, field, static_cast<float>(value));
        default:
            return fields.SetInt32(&message, field, asInteger(row, value));
    }
}

}  // namespace Webcam::setting_values
