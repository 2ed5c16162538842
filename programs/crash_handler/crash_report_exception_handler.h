#pragma once

#include "crash_handler/annotations.h"
#include "crash_handler/upload/crash_report_upload_thread.h"
#include "platform/system/crash_link.h"

namespace crashpad {

/// Makes a report of each process that asks for it.
class CrashReportExceptionHandler {
public:
    /// `uploads` may be null. The annotations go into every dump.
    CrashReportExceptionHandler(const CrashReportDatabase& database, CrashReportUploadThread* uploads,
                                Annotations annotations)
        : database_(database), uploads_(uploads), annotations_(std::move(annotations)) {}

    /// Lets the process go as soon as its report is in the database, before anything is sent.
    void ExceptionHandlerServerException(std::unique_ptr<platform::crash::DumpRequest> request) const;

private:
    static void ReportCrashEvent(const platform::crash::ProcessSnapshot& process, bool isCrash);

    const CrashReportDatabase& database_;
    CrashReportUploadThread* const uploads_;
    const Annotations annotations_;
};

}  // namespace crashpad
