#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

namespace platform {

struct OtherProgram {
    std::filesystem::path file;
    /// What its file is called on Windows, with ".exe", so that one list of names serves every system.
    std::string name;
};

/// What a process runs. Nothing when it has ended, or may not be looked at.
[[nodiscard]] std::optional<OtherProgram> programOfProcess(std::uint32_t processId);

/// Ends another process of this user at once, whatever it does.
void endProcess(std::uint32_t processId);

}  // namespace platform
