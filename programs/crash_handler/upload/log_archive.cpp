#include "crash_handler/upload/log_archive.h"

#include <fstream>

#include "foundation/log.h"
#include "foundation/text.h"
#include "foundation/zip/zip.h"

namespace fs = std::filesystem;

namespace crashpad {
namespace {

/// Without a separator at its end.
fs::path logFolderOf(const Report& report) {
    return (report.log_directory / "").lexically_normal().parent_path();
}

/// When all names are taken, the last one is used again.
fs::path freeArchivePath(const fs::path& logs) {
    constexpr int kLastNumber = 999;
    const fs::path folder = logs.parent_path() / "archive";
    const auto named = [&](const std::string& ending) { return folder / logs.filename().concat(ending); };
    std::error_code ignored;
    fs::create_directory(folder, ignored);
    fs::path path = named("_backup.zip");
    for (int number = 1; number <= kLastNumber && fs::exists(path, ignored); ++number)
        path = named("_backup_" + std::to_string(number) + ".zip");
    return path;
}

bool writeCopy(const fs::path& file, std::string_view dump) {
    std::ofstream copy(file, std::ios::binary);
    if (copy << dump << std::flush) return true;
    LOG_E() << "Failed to open destination file: " << text::toUtf8(file);
    return false;
}

}  // namespace

bool LogArchive::canBeMadeOf(const Report& report) {
    const fs::path logs = logFolderOf(report);
    return logs.is_absolute() && logs.has_filename();
}

LogArchive::LogArchive(const Report& report, std::string_view dump) {
    const fs::path logs = logFolderOf(report);
    const fs::path dumpCopy = logs / (report.uuid.ToString() + ".dmp");
    path_ = freeArchivePath(logs);
    const bool copied = writeCopy(dumpCopy, dump);
    const bool packed = zip::ZipDirectory(logs, path_);
    if (!packed) LOG_W() << "not all logs could be packed";
    whole_ = copied && packed;
    std::error_code ignored;
    fs::remove(dumpCopy, ignored);
}

LogArchive::~LogArchive() {
    std::error_code ignored;
    fs::remove(path_, ignored);
}

}  // namespace crashpad
