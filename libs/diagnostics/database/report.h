#pragma once

#include <chrono>
#include <filesystem>
#include <string>

#include "diagnostics/uuid.h"

namespace crashpad {

/// The numbers are those of the index file.
enum class ReportState : std::int32_t { Pending = 0, Uploading = 1, Completed = 2 };

/// One dump, and how far its upload has come.
struct Report {
    UUID uuid;
    std::filesystem::path filePath;
    std::string id;  ///< What the server calls it; empty until it is uploaded.
    std::chrono::sys_seconds creationTime{};
    bool uploaded = false;
    std::chrono::sys_seconds lastUploadAttemptTime{};
    std::int32_t uploadAttempts = 0;
    bool uploadExplicitlyRequested = false;
    std::uint64_t totalSize = 0;          ///< Of the dump's file.
    std::filesystem::path log_directory;  ///< Of the run that crashed.
    bool is_crash = false;                ///< False for a dump that was asked for without a crash.
    ReportState state = ReportState::Pending;
};

}  // namespace crashpad
