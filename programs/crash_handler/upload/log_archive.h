#pragma once

#include <string_view>

#include "diagnostics/database/report.h"

namespace crashpad {

/// The logs of a report's run, packed with a copy of its dump. The archive lies in the folder "archive"
/// beside that of the logs, and goes with this object.
class LogArchive {
public:
    /// False without a folder of logs: what would be packed then is none of ours.
    [[nodiscard]] static bool canBeMadeOf(const Report& report);

    LogArchive(const Report& report, std::string_view dump);
    ~LogArchive();
    LogArchive(const LogArchive&) = delete;
    LogArchive& operator=(const LogArchive&) = delete;

    [[nodiscard]] const std::filesystem::path& path() const { return path_; }
    /// False when the dump or a log may be missing in it.
    [[nodiscard]] bool isWhole() const { return whole_; }

private:
    std::filesystem::path path_;
    bool whole_ = false;
};

}  // namespace crashpad
