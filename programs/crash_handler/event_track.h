#pragma once

#include <cstdint>
#include <string>

#include "crash_handler/handler_upload_config.h"

namespace crashpad {

struct RequestUploadInfo {
    bool status = false;
    std::string error_code;
    std::string url;
};

struct UploadResultInfo {
    bool status = false;
    std::string error_code;
    std::string oss_endpoint;
    std::string oss_bucket;
    std::string process_name;
    std::string dump_oss_url;
    std::uint64_t log_zip_file_size_kb = 0;
};

struct DumpResultInfo {
    bool status = false;
    std::string error_code;
    std::uint64_t dump_file_size_kb = 0;
    std::string sentry_url;
    std::string process_name;
    std::string dump_uuid;
};

/// Tells the analytics service of dumps and their uploads, from any thread. Each call waits for its one
/// request; an event that fails is lost.
class EventTrack {
public:
    /// The handler's own; not before its configuration is loaded.
    [[nodiscard]] static const EventTrack& Get();
    explicit EventTrack(const HandlerUploadConfig& config);

    void SendCrashOrigin(const std::string& processName) const;
    void SendLag(const std::string& processName) const;
    void SendRequestUpload(const RequestUploadInfo& info) const;
    void SendUploadResult(const UploadResultInfo& info) const;
    void SendDumpResult(const DumpResultInfo& info) const;

private:
    [[nodiscard]] std::string BuildCustom() const;
    /// `params` is JSON, and stands in the document as a text.
    [[nodiscard]] std::string BuildDocument(const std::string& event, const std::string& params) const;
    bool SendBuriedPoint(const std::string& document) const;

    const HandlerUploadConfig config_;
    const std::string event_url;  ///< Empty when there is no such service.
};

}  // namespace crashpad
