#pragma once

#include <QVariantMap>
#include <string>

namespace Webcam {

/// The properties of one usage event: numbers, flags, texts, and lists and maps of those.
using EventProperties = QVariantMap;

/// Most events tell a switch in these words.
[[nodiscard]] inline const char* onOrOff(bool on) {
    return on ? "on" : "off";
}

namespace TrackEvent {

/// Compact JSON with its keys in ascending byte order; "null" without any property.
[[nodiscard]] std::string ToJson(const EventProperties& properties);

}  // namespace TrackEvent
}  // namespace Webcam
