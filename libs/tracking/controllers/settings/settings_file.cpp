/*
 * Reads a JSON settings file and gives typed access to its values. `readSettings` parses the file
 * and hands its outermost object to a callback, which asks `Settings` for what it needs. A getter
 * throws at a missing or unusable value, and the one `catch` in `readSettings` turns that into a
 * log line and a status. `Settings` holds references only, so neither it nor an inner object taken
 * from it may be kept after the callback.
 */
#include "tracking/controllers/settings/settings_file.h"

#include <limits>
#include <stdexcept>

#include <nlohmann/json.hpp>

#include "tracking/single/tracker_algorithm.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"
#include "vision/models/file_loader.h"

namespace vexa {
namespace {

using Json = nlohmann::json;

constexpr std::int64_t kRefusedSize = 10240;

[[noreturn]] void refuseValue(const char* key) {
    throw std::out_of_range(std::string("the value of \"") + key + "\" is out of range");
}

const Json& valueAt(const Json& object, const char* key) {
    // A missing inner object arrives here as null. It skips this test, and `at` throws a type
    // error for it.
    if (object.is_object() && !object.contains(key)) throw std::out_of_range("invalid map<K, T> key");
    return object.at(key);
}

template <class Number>
Number numberAt(const Json& object, const char* key) {
    const Json& value = valueAt(object, key);
    // Truth values need their own branch, since the library's `get<double>` throws for them.
    const double number = value.is_boolean() ? value.get<bool>() : value.get<double>();
    using Limits = std::numeric_limits<Number>;
    // Has to come before the cast, which is undefined for a number that doesn't fit. For `int`,
    // 2147483648 is refused, while 2.9 passes and becomes 2.
    if (!(number >= Limits::lowest() && number <= Limits::max())) refuseValue(key);
    return static_cast<Number>(number);
}

/// Null if there is no such member.
const Json& memberOf(const Json& object, const char* key) {
    // Static because callers keep a reference to it, as `operator[]` does in the `Settings` it
    // returns.
    static const Json null;
    const auto found = object.find(key);
    return found == object.end() ? null : *found;
}

}  // namespace

Settings Settings::operator[](const char* key) const {
    return {memberOf(object_, key), modelDirectory_};
}

std::string Settings::text(const char* key) const {
    // For a missing key this asks null for a string, which throws.
    return memberOf(object_, key).get<std::string>();
}

std::string Settings::modelFile(const char* key) const {
    return modelDirectory_ + text(key);
}

std::string Settings::reidTask(const char* key) const {
    std::string task = text(key);
    if (!kModelSizes.contains(task)) refuseValue(key);
    return task;
}

int Settings::integer(const char* key) const {
    return numberAt<int>(object_, key);
}

int Settings::interval(const char* key) const {
    const int value = integer(key);
    // The fraction is already cut here, so 0.9 has become 0 and is refused.
    if (value < 1) refuseValue(key);
    return value;
}

float Settings::number(const char* key) const {
    return numberAt<float>(object_, key);
}

bool Settings::flag(const char* key) const {
    return valueAt(object_, key).get<bool>();
}

EngineType Settings::engine(const char* key) const {
    const auto found = EngineTypeMap.find(integer(key));
    if (found == EngineTypeMap.end()) refuseValue(key);
    return EngineType{found->second};
}

std::string Settings::engineName(const char* key) const {
    const auto found = EngineNameMap.find(EngineType{integer(key)});
    if (found == EngineNameMap.end()) refuseValue(key);
    return found->second;
}

int readSettings(const std::string& path, const std::string& modelDirectory,
                 const std::function<void(const Settings&)>& read, const char* linePrefix) {
    FileLoader file(path);
    // Tested before the content is read. 10239 bytes still pass, 10240 don't.
    if (file.size() >= kRefusedSize) {
        VEXA_LOG_E("Read config file buffer length is beyond max num.");
        return status::kRefused;
    }
    const auto bytes = file.read();
    if (!bytes) {
        VEXA_LOG_E("Fail to open configuration file for tracker.");
        return status::kRefused;
    }
    try {
        // The parsed object is a temporary that lives until the end of this statement, and so for
        // the whole callback.
        read(Settings(Json::parse(*bytes), modelDirectory));
        return status::kOk;
    } catch (const std::exception& error) {
        VEXA_LOG_E("%sError reading configuration file for tracker: %s", linePrefix, error.what());
        return status::kRefused;
    }
}

}  // namespace vexa
