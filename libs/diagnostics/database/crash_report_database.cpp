#include "diagnostics/database/crash_report_database.h"

#include <algorithm>

#include "diagnostics/database/report_index.h"
#include "foundation/files.h"
#include "foundation/log.h"

namespace fs = std::filesystem;

namespace crashpad {
namespace {

/// A dump that no record names may be one that another handler is just filing.
constexpr std::chrono::days kLifeOfLostDumps{3};

std::chrono::sys_seconds now() {
    return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
}

std::vector<fs::path> filesIn(const fs::path& folder) {
    std::vector<fs::path> found;
    std::error_code error;
    for (fs::directory_iterator file(folder, error); !error && file != end(file); file.increment(error))
        found.push_back(file->path());
    return found;
}

/// Whoever uploads a report holds the lock of its dump.
bool uploadWasAbandoned(const Report& report) {
    return report.state == ReportState::Uploading && platform::LockedFile::tryAcquire(report.filePath);
}

int removeLostDumps(const fs::path& folder, const std::vector<Report>& reports) {
    int removed = 0;
    for (const fs::path& dump : filesIn(folder)) {
        std::error_code error;
        const bool old =
            fs::last_write_time(dump, error) < fs::file_time_type::clock::now() - kLifeOfLostDumps;
        if (old && !error && std::ranges::count(reports, dump, &Report::filePath) == 0)
            removed += fs::remove(dump, error);
    }
    return removed;
}

}  // namespace

std::optional<CrashReportDatabase> CrashReportDatabase::Initialize(const fs::path& folder) {
    for (const char* part : {"reports", "attachments"}) {
        std::error_code error;
        fs::create_directories(folder / part, error);
        if (error) return std::nullopt;
    }
    std::error_code ignored;
    fs::permissions(folder, fs::perms::owner_all,
                    ignored);  // A dump shows what a program held in its memory.
    return CrashReportDatabase(folder);
}

bool CrashReportDatabase::FinishedWritingCrashReport(const NewReport& report) const {
    const fs::path dump = reportsFolder() / (report.uuid.ToString() + ".dmp");
    if (!files::replace(dump, report.minidump)) return false;
    const bool filed = withIndex([&](std::vector<Report>& reports) {
        reports.push_back({.uuid = report.uuid,
                           .filePath = dump,
                           .creationTime = now(),
                           .log_directory = logDirectory_,
                           .is_crash = report.is_crash});
        return true;
    });
    std::error_code ignored;
    if (!filed) fs::remove(dump, ignored);
    return filed;
}

std::optional<Report> CrashReportDatabase::LookUpCrashReport(const UUID& uuid) const {
    std::optional<Report> found;
    withReport(uuid, [&](const Report& report) {
        found = report;
        return false;
    });
    return found;
}

std::vector<Report> CrashReportDatabase::GetPendingReports() const {
    return reportsIn(ReportState::Pending);
}

std::vector<Report> CrashReportDatabase::GetCompletedReports() const {
    return reportsIn(ReportState::Completed);
}

std::optional<CrashReportDatabase::ReportInUpload> CrashReportDatabase::GetReportForUploading(
    const UUID& uuid) const {
    ReportInUpload upload{.attachments = filesIn(attachmentsOf(uuid))};
    const bool taken = withReport(uuid, [&](Report& report) {
        if (report.state != ReportState::Pending) return false;
        report.state = ReportState::Uploading;
        upload.report = report;
        upload.minidump = platform::LockedFile::tryAcquire(report.filePath);
        return upload.minidump != nullptr;
    });
    return taken ? std::optional(std::move(upload)) : std::nullopt;
}

bool CrashReportDatabase::RecordUploadAttempt(ReportInUpload upload,
                                              const std::optional<std::string>& id) const {
    return withReport(upload.report.uuid, [&](Report& report) {
        report.lastUploadAttemptTime = now();
        ++report.uploadAttempts;
        report.uploaded = id.has_value();
        report.id = id.value_or("");
        report.state = id ? ReportState::Completed : ReportState::Pending;
        if (id) report.uploadExplicitlyRequested = false;
        upload.minidump.reset();
        return true;
    });
}

bool CrashReportDatabase::SkipReportUpload(const UUID& uuid) const {
    return withReport(uuid, [](Report& report) {
        if (report.state != ReportState::Pending) return false;
        report.state = ReportState::Completed;
        report.uploadExplicitlyRequested = false;
        return true;
    });
}

bool CrashReportDatabase::RequestUpload(const UUID& uuid) const {
    return withReport(uuid, [](Report& report) {
        if (report.uploaded || report.state == ReportState::Uploading) return false;
        report.state = ReportState::Pending;
        report.uploadExplicitlyRequested = true;
        return true;
    });
}

bool CrashReportDatabase::DeleteReport(const UUID& uuid) const {
    return withIndex([&](std::vector<Report>& reports) {
        const auto report = std::ranges::find(reports, uuid, &Report::uuid);
        if (report == reports.end()) return false;
        std::error_code ignored;
        fs::remove(report->filePath, ignored);
        fs::remove_all(attachmentsOf(uuid), ignored);
        reports.erase(report);
        return true;
    });
}

int CrashReportDatabase::CleanDatabase(const Limits& limits) const {
    std::vector<UUID> unwanted;
    int lost = 0;
    withIndex([&](const std::vector<Report>& reports) {
        std::uint64_t bytes = 0;
        for (auto report = reports.rbegin(); report != reports.rend(); ++report) {
            bytes += report->totalSize;
            if (report->totalSize == 0 || bytes > limits.bytes || report->creationTime < now() - limits.age)
                unwanted.push_back(report->uuid);
        }
        lost = removeLostDumps(reportsFolder(), reports);
        return false;
    });
    const auto deleted =
        std::ranges::count_if(unwanted, [this](const UUID& uuid) { return DeleteReport(uuid); });
    return lost + static_cast<int>(deleted);
}

fs::path CrashReportDatabase::attachmentsOf(const UUID& uuid) const {
    return folder_ / "attachments" / uuid.ToString();
}

std::vector<Report> CrashReportDatabase::reportsIn(ReportState state) const {
    std::vector<Report> found;
    withIndex([&](const std::vector<Report>& reports) {
        found = reports;
        return false;
    });
    std::erase_if(found, [state](const Report& report) { return report.state != state; });
    return found;
}

bool CrashReportDatabase::withIndex(const std::function<bool(std::vector<Report>&)>& use) const {
    const auto file = platform::LockedFile::acquire(folder_ / "metadata");
    const std::optional<std::string> bytes = file ? file->read() : std::nullopt;
    if (!bytes) {
        LOG_E() << "failed to acquire the index of the crash reports";
        return false;
    }
    std::vector<Report> reports = decodeIndex(*bytes, reportsFolder());
    for (Report& report : reports) {
        if (uploadWasAbandoned(report)) report.state = ReportState::Pending;
    }
    if (!use(reports)) return false;
    const bool written = file->write(encodeIndex(reports));
    if (!written) LOG_E() << "failed to write records";
    return written;
}

bool CrashReportDatabase::withReport(const UUID& uuid, const std::function<bool(Report&)>& use) const {
    return withIndex([&](std::vector<Report>& reports) {
        const auto report = std::ranges::find(reports, uuid, &Report::uuid);
        return report != reports.end() && use(*report);
    });
}

}  // namespace crashpad
