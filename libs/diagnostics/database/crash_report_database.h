#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "diagnostics/database/report.h"
#include "diagnostics/database/settings.h"
#include "platform/system/locked_file.h"

namespace crashpad {

/// The folder of crash reports. Any number of threads and programs may use it at once: each call locks the
/// index, reads it, and writes what it has changed.
class CrashReportDatabase {
public:
    using Report = crashpad::Report;

    /// A report that is being put together. Nothing of it is on the disk before it is finished.
    struct NewReport {
        UUID uuid;
        std::string minidump;
        bool is_crash = false;
    };

    /// A report that nobody else uploads while this lives. One that is dropped without a recorded attempt, or
    /// whose process dies, is pending again.
    struct ReportInUpload {
        Report report;
        std::unique_ptr<platform::LockedFile> minidump;
        std::vector<std::filesystem::path> attachments;
    };

    struct Limits {
        std::chrono::days age{365};
        std::uint64_t bytes = 128 << 20;
    };

    /// Creates what is missing; nothing when that fails.
    [[nodiscard]] static std::optional<CrashReportDatabase> Initialize(const std::filesystem::path& folder);

    [[nodiscard]] Settings GetSettings() const { return Settings(folder_ / "settings.dat"); }

    /// The folder of the logs that belong to the reports which this object files from now on.
    void SetLogDirectory(const std::filesystem::path& folder) { logDirectory_ = folder; }
    [[nodiscard]] std::filesystem::path GetLogDirectory() const { return logDirectory_; }

    [[nodiscard]] static NewReport PrepareNewCrashReport() { return {.uuid = UUID::random()}; }
    /// Files the report as pending; on failure nothing of it stays.
    [[nodiscard]] bool FinishedWritingCrashReport(const NewReport& report) const;

    [[nodiscard]] std::optional<Report> LookUpCrashReport(const UUID& uuid) const;
    /// These two have the oldest report first.
    [[nodiscard]] std::vector<Report> GetPendingReports() const;
    [[nodiscard]] std::vector<Report> GetCompletedReports() const;

    /// Nothing unless the report is pending.
    [[nodiscard]] std::optional<ReportInUpload> GetReportForUploading(const UUID& uuid) const;
    /// With the server's id the report is completed, without one it is pending again.
    [[nodiscard]] bool RecordUploadAttempt(ReportInUpload upload, const std::optional<std::string>& id) const;
    /// Completes a report without its upload.
    [[nodiscard]] bool SkipReportUpload(const UUID& uuid) const;
    /// Makes a report that wasn't uploaded pending, also while uploads are off.
    [[nodiscard]] bool RequestUpload(const UUID& uuid) const;

    [[nodiscard]] bool DeleteReport(const UUID& uuid) const;
    /// Deletes the oldest reports beyond the limits, reports without their dump, and dumps that the index has
    /// lost. Returns how many.
    int CleanDatabase(const Limits& limits) const;

private:
    explicit CrashReportDatabase(std::filesystem::path folder) : folder_(std::move(folder)) {}

    [[nodiscard]] std::filesystem::path reportsFolder() const { return folder_ / "reports"; }
    [[nodiscard]] std::filesystem::path attachmentsOf(const UUID& uuid) const;
    [[nodiscard]] std::vector<Report> reportsIn(ReportState state) const;
    /// Lets `use` have the index, and writes it when `use` says that it has changed it. True when written.
    bool withIndex(const std::function<bool(std::vector<Report>&)>& use) const;
    /// The same for one report.
    bool withReport(const UUID& uuid, const std::function<bool(Report&)>& use) const;

    std::filesystem::path folder_;
    std::filesystem::path logDirectory_;
};

}  // namespace crashpad
