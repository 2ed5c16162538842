#pragma once

#include <filesystem>
#include <optional>

#include <nlohmann/json.hpp>

namespace platform {

using Json = nlohmann::ordered_json;

/// Where a file lies in which this layer remembers something: below the user's data, or on the simulated PC.
std::filesystem::path keptFile(const char* name);

/// Empty without the file. Nothing, and a line on standard error, when it can't be read.
std::optional<Json> readJson(const std::filesystem::path& file);
/// Replaces the file whole.
[[nodiscard]] bool writeJson(const std::filesystem::path& file, const Json& content);

}  // namespace platform
