#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include "crash_handler/upload/report_uploader.h"

namespace crashpad {

/// Sends the pending reports: at its start, after each new one, and again after each pause. A report that
/// can't be sent waits, also for a later run of the handler, and ends the round, since each try costs an
/// upload of logs. The newest of those that were tried least goes first, so none holds up the others for
/// good. All wait until the user has said whether they may be sent.
class CrashReportUploadThread {
public:
    struct Options {
        std::string url;
        /// So that a program that crashes at each start doesn't flood the server: ten reports an hour.
        bool rateLimit = true;
        std::chrono::milliseconds retryPause = std::chrono::minutes(15);
    };

    /// The handler's configuration must be loaded.
    CrashReportUploadThread(const CrashReportDatabase& database, Options options);
    /// Waits for the report in hand, and for the round that a new report has asked for.
    ~CrashReportUploadThread() = default;

    void reportIsPending();

private:
    void run(const std::stop_token& stop);
    void sendPending(const std::stop_token& stop);
    /// False when the report has to be tried again.
    [[nodiscard]] bool send(const Report& report);
    [[nodiscard]] bool rateLimitReached() const;

    const CrashReportDatabase& database_;
    const Options options_;
    ReportUploader uploader_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    bool hasNewReport_ = false;
    std::jthread thread_;
};

}  // namespace crashpad
