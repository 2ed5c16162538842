#pragma once

#include <functional>
#include <string>
#include <utility>

#include <nlohmann/json_fwd.hpp>

#include "vision/common/engine_type.h"

namespace vexa {

/// An object in a controller's settings file. Every key that is asked for must be there, with a usable value:
/// otherwise the getter throws, and `readSettings` reports it.
class Settings {
public:
    Settings(const nlohmann::json& object, const std::string& modelDirectory)
        : object_(object), modelDirectory_(modelDirectory) {}

    /// An inner object. That it is missing shows when one of its keys is asked for.
    [[nodiscard]] Settings operator[](const char* key) const;

    [[nodiscard]] std::string text(const char* key) const;
    /// The model directory followed by the text.
    [[nodiscard]] std::string modelFile(const char* key) const;
    /// The size of a re-identification model: "tiny" or "full".
    [[nodiscard]] std::string reidTask(const char* key) const;

    /// A fraction is cut toward zero, and a truth value counts as 0 or 1.
    [[nodiscard]] int integer(const char* key) const;
    /// An integer of at least 1.
    [[nodiscard]] int interval(const char* key) const;
    [[nodiscard]] float number(const char* key) const;
    /// A truth value, and no number in its place.
    [[nodiscard]] bool flag(const char* key) const;
    /// A number of `EngineTypeMap`.
    [[nodiscard]] EngineType engine(const char* key) const;
    /// The name that `EngineNameMap` has for the number.
    [[nodiscard]] std::string engineName(const char* key) const;

private:
    const nlohmann::json& object_;
    const std::string& modelDirectory_;
};

/// Hands the file's outermost object to `read`, which throws at a fault: let it read everything before it
/// stores anything. Returns 0, or 1 after an error line. `linePrefix` stands before the line about a fault in
/// the file's content.
[[nodiscard]] int readSettings(const std::string& path, const std::string& modelDirectory,
                               const std::function<void(const Settings&)>& read, const char* linePrefix = "");
/// The same for a configuration, of which `read` fills a copy. With a fault in the file it stays as it was.
template <class Config, class Read>
[[nodiscard]] int readSettings(const std::string& path, const std::string& modelDirectory, Config& config,
                               const Read& read, const char* linePrefix = "") {
    return readSettings(
        path, modelDirectory,
        [&](const Settings& file) {
            Config next = config;
            read(file, next);
            config = std::move(next);
        },
        linePrefix);
}

}  // namespace vexa
