#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

/// What the simulated services keep, in a folder of the simulated PC. The running server and the commands
/// that steer it meet there, so settings can be made before it runs and outlast it.
namespace store {

[[nodiscard]] std::filesystem::path folder();
/// One line of JSON for each request that came since the server started.
[[nodiscard]] std::filesystem::path requestsFile();

[[nodiscard]] std::optional<std::string> setting(const std::string& key);
/// An empty value takes the setting away. False for a key that isn't made of letters, digits, "." and "_".
[[nodiscard]] bool set(const std::string& key, const std::string& value);

/// Writes a file that other accounts of this machine can't read: programs trust the key and the addresses in
/// it.
[[nodiscard]] bool replaceForUserOnly(const std::filesystem::path& file, std::string_view content);

}  // namespace store
