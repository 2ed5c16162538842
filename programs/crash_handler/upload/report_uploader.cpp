#include "crash_handler/upload/report_uploader.h"

#include <sstream>

#include <nlohmann/json.hpp>

#include "crash_handler/json_post.h"
#include "crash_handler/upload/log_archive.h"
#include "crash_handler/upload/multipart_form.h"
#include "diagnostics/minidump/minidump.h"
#include "foundation/files.h"
#include "foundation/log.h"
#include "foundation/services_file.h"
#include "foundation/text.h"
#include "foundation/zip/zip.h"
#include "platform/system/http.h"

namespace crashpad {
namespace {

namespace http = platform::http;

constexpr char kDumpField[] = "upload_file_minidump";
constexpr std::chrono::seconds kRequestTimeout{300};

/// The parameters by which the crash server sorts reports.
constexpr const char* kTags[] = {"kor_app_version_short",
                                 "kor_app_traffic",
                                 "kor_build_number",
                                 "kor_os",
                                 "kor_os_version",
                                 "kor_sys_locale",
                                 "kor_process_name",
                                 "process_status",
                                 "user_unique_id",
                                 "kor_cpu",
                                 "kor_gpu",
                                 "device_id_1",
                                 "device_id_2",
                                 "device_name_1",
                                 "device_name_2",
                                 "disable_1",
                                 "disable_2",
                                 "driver_date_1",
                                 "driver_date_2",
                                 "driver_version_1",
                                 "driver_version_2",
                                 "dedicated_memory_mb_1",
                                 "dedicated_memory_mb_2"};

const char* dumpType(bool isCrash) {
    return isCrash ? "crash_dump" : "lag_dump";
}

MultipartForm formOf(const CrashReportDatabase::ReportInUpload& upload, const Annotations& parameters) {
    MultipartForm form;
    for (const auto& [key, value] : parameters) {
        if (key == kDumpField) {
            LOG_W() << "reserved key " << key << ", discarding value " << text::oneLine(value);
        } else {
            form.setText(key, value);
        }
    }
    for (const std::filesystem::path& attachment : upload.attachments) {
        const std::string name = text::toUtf8(attachment.filename());
        if (const auto content = files::read(attachment)) form.setFile(name, name, *content);
    }
    const std::chrono::milliseconds created = upload.report.creationTime.time_since_epoch();
    form.setText("local_time_ms", std::to_string(created.count()));
    form.setText("dump_type", dumpType(upload.report.is_crash));
    return form;
}

std::string withClientQuery(std::string url, const Annotations& parameters) {
    for (const auto& [key, name] : {std::pair("prod", "product="), {"ver", "version="}, {"guid", "guid="}}) {
        if (!parameters.contains(key)) continue;
        url += url.find('?') == url.npos ? '?' : '&';
        url += name + http::escaped(parameters.at(key));
    }
    return url;
}

http::Reply post(const std::string& url, const MultipartForm& form) {
    std::istringstream body(zip::gzip(form.body()));
    http::Reply reply =
        http::send({.url = url,
                    .headers = {{"Content-Type", form.contentType()}, {"Content-Encoding", "gzip"}},
                    .timeout = kRequestTimeout,
                    .extraCaFile = services_file::extraCaFile()},
                   body);
    if (!reply.succeeded())
        LOG_E() << "the report wasn't taken: status " << reply.status << ' ' << reply.transportMessage;
    return reply;
}

}  // namespace

UploadResult ReportUploader::UploadReport(const CrashReportDatabase::ReportInUpload& upload,
                                          std::string& response) {
    const Report& report = upload.report;
    const std::optional<std::string> dump = upload.minidump->read();
    if (!dump) return UploadResult::PermanentFailure;
    const Annotations parameters = readFormParameters(*dump);
    const std::string processName = valueOf(parameters, kProcessNameKey);

    MultipartForm form = formOf(upload, parameters);
    const bool withLogs = config_.enable_oss && LogArchive::canBeMadeOf(report);
    const bool dumpIsStored = withLogs && sendLogs(report, *dump, processName, form);
    const bool dumpIsInForm = config_.enable_sentry || !withLogs;
    if (dumpIsInForm) form.setFile(kDumpField, report.uuid.ToString() + ".dmp", *dump);
    if (config_.enable_sentry) form.setText("sentry", BuildSentryField(parameters, report.is_crash));

    const std::string url = withClientQuery(url_, parameters);
    const http::Reply reply = post(url, form);
    response = reply.body;
    events_.SendDumpResult({.status = reply.succeeded(),
                            .error_code = reply.succeeded() ? "" : reply.body,
                            .dump_file_size_kb = DumpFileSizeKb(report.filePath),
                            .sentry_url = url,
                            .process_name = processName,
                            .dump_uuid = report.uuid.ToString()});
    return reply.succeeded() && (dumpIsInForm || dumpIsStored) ? UploadResult::Success : UploadResult::Retry;
}

bool ReportUploader::sendLogs(const Report& report, const std::string& dump, const std::string& processName,
                              MultipartForm& form) {
    const LogArchive archive(report, dump);
    if (!logUploader_.SendTaskToOss({.archive_path = text::toUtf8(archive.path()),
                                     .dump_uuid = report.uuid.ToString(),
                                     .process_name = processName}))
        return false;
    if (const std::string url = logUploader_.GetOssUrl(); !url.empty()) form.setText("log_oss_url", url);
    return archive.isWhole();
}

std::string ReportUploader::BuildSentryField(const Annotations& parameters, bool isCrash) const {
    Annotations tags{{"dump_type", dumpType(isCrash)}};
    for (const char* key : kTags) {
        if (parameters.contains(key)) tags[key] = parameters.at(key);
    }
    return compactText(
        {{"release", config_.app_version_short}, {"tags", tags}, {"user", {{"id", config_.user_unique_id}}}});
}

}  // namespace crashpad
