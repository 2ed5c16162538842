#include "crash_handler/upload/crash_report_upload_thread.h"

#include <algorithm>
#include <utility>

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/thread_name.h"

namespace crashpad {

CrashReportUploadThread::CrashReportUploadThread(const CrashReportDatabase& database, Options options)
    : database_(database),
      options_(std::move(options)),
      uploader_(options_.url, HandlerUploadConfig::Get(), EventTrack::Get()),
      thread_([this](const std::stop_token& stop) { run(stop); }) {}

void CrashReportUploadThread::reportIsPending() {
    const std::lock_guard lock(mutex_);
    hasNewReport_ = true;
    changed_.notify_one();
}

void CrashReportUploadThread::run(const std::stop_token& stop) {
    platform::nameThisThread("upload");
    sendPending(stop);
    while (true) {
        std::unique_lock lock(mutex_);
        changed_.wait_for(lock, stop, options_.retryPause, [this] { return hasNewReport_; });
        const bool isNew = std::exchange(hasNewReport_, false);
        lock.unlock();
        if (!isNew && stop.stop_requested()) return;
        // The handler is told to end right after a crash, which must not keep that report from being sent.
        sendPending(isNew ? std::stop_token() : stop);
    }
}

void CrashReportUploadThread::sendPending(const std::stop_token& stop) {
    std::vector<Report> reports = database_.GetPendingReports();
    std::ranges::reverse(reports);
    std::ranges::stable_sort(reports, {}, &Report::uploadAttempts);
    for (const Report& report : reports) {
        if (stop.stop_requested() || rateLimitReached() || !send(report)) return;
    }
}

bool CrashReportUploadThread::send(const Report& report) {
    constexpr std::size_t kLongestId = 256;
    const std::string name = report.uuid.ToString();
    const std::optional<bool> allowed = database_.GetSettings().GetUploadsEnabled();
    if (!allowed && !report.uploadExplicitlyRequested) return true;
    UploadResult result = UploadResult::PermanentFailure;
    if (allowed == true || report.uploadExplicitlyRequested) {
        auto upload = database_.GetReportForUploading(report.uuid);
        if (!upload) return true;  // Another handler has it.
        std::string response;
        result = uploader_.UploadReport(*upload, response);
        const bool sent = result == UploadResult::Success;
        LOG_I() << "report " << name << (sent ? " is uploaded" : " is not uploaded");
        const auto id = sent ? std::optional(text::oneLine(response, kLongestId)) : std::nullopt;
        if (!database_.RecordUploadAttempt(std::move(*upload), id))
            LOG_W() << "can't record the try of " << name;
    }
    if (result == UploadResult::PermanentFailure && !database_.SkipReportUpload(report.uuid))
        LOG_W() << "can't give up " << name;
    return result != UploadResult::Retry;
}

bool CrashReportUploadThread::rateLimitReached() const {
    constexpr int kReportsAnHour = 10;
    const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
    const auto isRecent = [now](const Report& report) {
        const auto tried = report.lastUploadAttemptTime;
        return report.uploaded && tried > now - std::chrono::hours(1) && tried <= now;
    };
    return options_.rateLimit &&
           std::ranges::count_if(database_.GetCompletedReports(), isRecent) >= kReportsAnHour;
}

}  // namespace crashpad
