#pragma once

#include "crash_handler/upload/oss_export_uploader.h"
#include "diagnostics/database/crash_report_database.h"

namespace crashpad {

class MultipartForm;

enum class UploadResult { Success, PermanentFailure, Retry };

/// Sends one report: its logs to the object storage, then its dump and annotations to the crash server.
class ReportUploader {
public:
    ReportUploader(std::string url, const HandlerUploadConfig& config, const EventTrack& events)
        : url_(std::move(url)), config_(config), events_(events), logUploader_(config, events) {}

    /// Blocks until all is sent or has failed. `response` gets the body of the crash server's reply.
    [[nodiscard]] UploadResult UploadReport(const CrashReportDatabase::ReportInUpload& upload,
                                            std::string& response);

private:
    /// Names the stored archive in the form. True when the dump is stored with it.
    bool sendLogs(const Report& report, const std::string& dump, const std::string& processName,
                  MultipartForm& form);
    [[nodiscard]] std::string BuildSentryField(const Annotations& parameters, bool isCrash) const;

    const std::string url_;
    const HandlerUploadConfig& config_;
    const EventTrack& events_;
    OssExportUploader logUploader_;
};

}  // namespace crashpad
