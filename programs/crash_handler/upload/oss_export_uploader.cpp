#include "crash_handler/upload/oss_export_uploader.h"

#include <algorithm>
#include <fstream>

#include <nlohmann/json.hpp>

#include "crash_handler/json_post.h"
#include "crash_handler/upload/user_retry_strategy.h"
#include "foundation/log.h"
#include "foundation/services_file.h"
#include "foundation/text.h"

namespace crashpad {
namespace {

using Json = nlohmann::json;

constexpr int kCredentialAttempts = 3;
constexpr std::chrono::milliseconds kFirstPause{300};

}  // namespace

std::uint64_t DumpFileSizeKb(const std::filesystem::path& file) {
    std::error_code error;
    const std::uint64_t bytes = std::filesystem::file_size(file, error);
    return error ? 0 : bytes / 1024;
}

bool OssExportUploader::SendTaskToOss(const TaskInfo& task) {
    requestCredential();
    events_.SendRequestUpload({.status = request_oss_success_, .url = config_.request_upload_url});
    if (request_oss_success_) return put(task);
    LOG_E() << "request_oss_success_ fail";
    return false;
}

void OssExportUploader::requestCredential() {
    request_oss_success_ = false;
    for (int attempt = 0; attempt < kCredentialAttempts && !request_oss_success_; ++attempt)
        ProcessJsonResponse(FetchJsonFromServer());
}

std::string OssExportUploader::BuildRequestBody() const {
    return compactText({{"appLocalId", 0},
                        {"country", config_.is_china ? "CN" : "US"},
                        {"fileType", "zip"},
                        {"type", "dekto"}});
}

std::string OssExportUploader::FetchJsonFromServer() const {
    return postJson(config_.request_upload_url, BuildRequestBody()).value_or("");
}

void OssExportUploader::ProcessJsonResponse(const std::string& body) {
    if (body.empty()) return;
    Json reply = Json::parse(body, nullptr, false);
    const Json data = reply.is_object() ? std::move(reply["data"]) : Json();
    if (!std::ranges::all_of(oss::kReplyMembers,
                             [&](const auto& member) { return data.contains(member.name); })) {
        LOG_W() << "Data block is not integrete.";
        return;
    }
    upload_param_ = {};
    for (const auto& [name, field] : oss::kReplyMembers) {
        if (!data[name].is_string()) return;
        upload_param_.*field = data[name].get<std::string>();
    }
    request_oss_success_ = !upload_param_.endpoint.empty() && !upload_param_.accessKeyId.empty() &&
                           !upload_param_.accessKeySecret.empty() && !upload_param_.securityToken.empty();
}

bool OssExportUploader::put(const TaskInfo& task) const {
    const std::filesystem::path archive = text::pathFromUtf8(task.archive_path);
    const UserRetryStrategy retries(kFirstPause, config_.oss_retry_times);
    std::ifstream content(archive, std::ios::binary);
    const std::optional<oss::OssError> error = oss::PutObject(
        upload_param_, content, {.retryStrategy = &retries, .extraCaFile = services_file::extraCaFile()});
    if (error) {
        LOG_E() << "Failed to upload app log.Error code: " << error->code
                << "Error message: " << error->message;
    } else {
        LOG_I() << "Upload log successfully. Report " << task.dump_uuid;
    }
    events_.SendUploadResult({.status = !error,
                              .error_code = error ? error->code : "",
                              .oss_endpoint = upload_param_.endpoint,
                              .oss_bucket = upload_param_.bucket,
                              .process_name = task.process_name,
                              .dump_oss_url = upload_param_.url,
                              .log_zip_file_size_kb = DumpFileSizeKb(archive)});
    return !error;
}

}  // namespace crashpad
