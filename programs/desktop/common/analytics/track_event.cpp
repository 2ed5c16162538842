/*
 * Turns a map of Qt variants into JSON text by recursion: jsonOf() picks the JSON type by the
 * variant's type and hands lists and maps to arrayOf() and objectOf(), which call it again for
 * their members.
 */
#include "desktop/common/analytics/track_event.h"

#include <nlohmann/json.hpp>

namespace Webcam::TrackEvent {
namespace {

using Json = nlohmann::json;

Json jsonOf(const QVariant& value);

// Json keeps its members in a std::map, which sorts the names by their UTF-8 bytes, whatever their
// order in the QVariantMap.
Json objectOf(const QVariantMap& members) {
    Json object = Json::object();
    for (const auto& [name, value] : members.asKeyValueRange())
        object[name.toStdString()] = jsonOf(value);
    return object;
}

Json arrayOf(const QVariantList& values) {
    Json array = Json::array();
    for (const QVariant& value : values)
        array.push_back(jsonOf(value));
    return array;
}

/// Qt's own JSON would write the floating-point number 1.0 as the integer 1.
Json jsonOf(const QVariant& value) {
    switch (value.typeId()) {
        case QMetaType::UnknownType:
        case QMetaType::Nullptr:
            return nullptr;
        case QMetaType::Bool:
            return value.toBool();
        case QMetaType::Int:
        case QMetaType::LongLong:
            return value.toLongLong();
        // Kept apart from the signed types, since values above 9223372036854775807 don't fit a
        // signed 64-bit number.
        case QMetaType::UInt:
        case QMetaType::ULongLong:
            return value.toULongLong();
        case QMetaType::Float:
        case QMetaType::Double:
            return value.toDouble();
        case QMetaType::QStringList:
        case QMetaType::QVariantList:
            return arrayOf(value.toList());
        case QMetaType::QVariantMap:
            return objectOf(value.toMap());
        // Strings come here too. A type that Qt can't turn into text gives an empty string.
        default:
            return value.toString().toStdString();
    }
}

}  // namespace

std::string ToJson(const EventProperties& properties) {
    // Only an empty outermost map becomes null; an empty map inside it is written as {}.
    const Json json = properties.isEmpty() ? Json() : objectOf(properties);
    return json.dump(-1, ' ', false, Json::error_handler_t::replace);
}

}  // namespace Webcam::TrackEvent
