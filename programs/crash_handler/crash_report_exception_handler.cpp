#include "crash_handler/crash_report_exception_handler.h"

#include "crash_handler/event_track.h"
#include "diagnostics/minidump/minidump.h"
#include "foundation/log.h"

namespace crashpad {

void CrashReportExceptionHandler::ExceptionHandlerServerException(
    std::unique_ptr<platform::crash::DumpRequest> request) const {
    const ProcessSnapshot process = request->snapshot();
    CrashReportDatabase::NewReport report = CrashReportDatabase::PrepareNewCrashReport();
    report.is_crash = process.exceptionCode != platform::crash::kNoCrashCode;
    report.minidump = writeMinidump(process, {.report = report.uuid,
                                              .client = database_.GetSettings().GetClientID(),
                                              .annotations = annotations_});
    if (!database_.FinishedWritingCrashReport(report)) return;
    request.reset();
    LOG_I() << "report " << report.uuid.ToString() << " of process " << process.processId << ", exception "
            << process.exceptionCode;
    if (process.threads.front().stack.empty())
        LOG_W() << "the dump has no stack: the system may forbid one process to read another";
    if (uploads_) uploads_->reportIsPending();
    if (HandlerUploadConfig::Get().enable_crash_event && database_.GetSettings().GetUploadsEnabled() == true)
        ReportCrashEvent(process, report.is_crash);
}

void CrashReportExceptionHandler::ReportCrashEvent(const ProcessSnapshot& process, bool isCrash) {
    Annotations merged;
    for (const platform::crash::ModuleSnapshot& module : process.modules)
        merged.insert(module.annotations.begin(), module.annotations.end());
    const std::string name = merged.contains(kProcessNameKey) ? merged[kProcessNameKey] : "unknown";
    if (isCrash) {
        EventTrack::Get().SendCrashOrigin(name);
    } else {
        EventTrack::Get().SendLag(name);
    }
}

}  // namespace crashpad
