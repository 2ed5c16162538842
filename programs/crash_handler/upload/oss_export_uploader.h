#pragma once

#include <filesystem>

#include "crash_handler/event_track.h"
#include "diagnostics/storage/oss_upload_param.h"

namespace crashpad {

/// The logs of one report.
struct TaskInfo {
    std::string archive_path;
    std::string dump_uuid;
    std::string process_name;
};

/// In whole KiB; 0 when there is no such file.
[[nodiscard]] std::uint64_t DumpFileSizeKb(const std::filesystem::path& file);

/// Puts archives into the object storage, each with a new credential, and tells both steps as events.
class OssExportUploader {
public:
    OssExportUploader(const HandlerUploadConfig& config, const EventTrack& events)
        : config_(config), events_(events) {}

    /// Blocks through all tries. True when the archive is stored.
    [[nodiscard]] bool SendTaskToOss(const TaskInfo& task);
    /// Of the last credential; empty before the first.
    [[nodiscard]] std::string GetOssUrl() const { return upload_param_.url; }

private:
    void requestCredential();
    [[nodiscard]] std::string BuildRequestBody() const;
    /// Empty on failure.
    [[nodiscard]] std::string FetchJsonFromServer() const;
    void ProcessJsonResponse(const std::string& body);
    [[nodiscard]] bool put(const TaskInfo& task) const;

    const HandlerUploadConfig& config_;
    const EventTrack& events_;
    oss::OssUploadParam upload_param_;
    bool request_oss_success_ = false;
};

}  // namespace crashpad
