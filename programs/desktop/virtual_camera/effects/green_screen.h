#pragma once

#include <QColor>
#include <QVariantMap>
#include <array>

#include "desktop/common/settings/virtual_cam_params.h"

enum ControlParamType : int;

namespace Webcam {

using korva::vcam::ChromaKeyConfig;

/// One of the four values by which a green screen is told from the person.
struct KeyParameter {
    const char* nameInLog;
    const char* nameInEvents;
    const char* nameInViews;
    ControlParamType command;
    std::int32_t ChromaKeyConfig::*value;
    std::int32_t VirtualCamParam::*ofGreen;  ///< Pure green and pure blue each remember their own.
    std::int32_t VirtualCamParam::*ofBlue;
    int factoryOfOtherColors;  ///< Those of green and blue are the values of a new record.
};
extern const std::array<KeyParameter, 4> kKeyParameters;

/// The key's colour with the values that it remembers; other colours than green and blue keep the present
/// ones.
[[nodiscard]] ChromaKeyConfig rememberedKey(const VirtualCamParam& record, ChromaKeyConfig key);
/// The same with the factory's values.
[[nodiscard]] ChromaKeyConfig factoryKey(ChromaKeyConfig key);
/// Lets the key's colour remember what differs from the record, if it is one that remembers.
void rememberKey(const ChromaKeyConfig& key, VirtualCamParam& record);

/// "green", "blue" or "custom".
[[nodiscard]] QString colorNameInEvents(const QColor& color);
/// What usage events tell of the green screen of the camera with this record.
[[nodiscard]] QVariantMap greenScreenProperties(const VirtualCamParam& record);

}  // namespace Webcam
