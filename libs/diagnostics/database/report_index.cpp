#include "diagnostics/database/report_index.h"

#include <algorithm>

#include "diagnostics/bytes.h"
#include "foundation/log.h"
#include "foundation/text.h"

namespace fs = std::filesystem;

namespace crashpad {
namespace {

constexpr std::uint32_t kMagic = 0x43504144;
constexpr std::uint32_t kVersion = 3;
constexpr std::uint32_t kTooManyRecords = 1 << 26;
constexpr std::uint8_t kUploaded = 1;
constexpr std::uint8_t kExplicitlyRequested = 2;

struct Header {
    std::uint32_t magic = kMagic;
    std::uint32_t version = kVersion;
    std::uint32_t records = 0;
    std::uint32_t padding = 0;
};

struct Record {
    UUID uuid;
    std::uint32_t fileName;  ///< This and the next two are offsets in the table of texts.
    std::uint32_t id;
    std::uint32_t logDirectory;
    std::uint32_t isCrash;
    std::int64_t creationTime;
    std::int64_t lastUploadAttemptTime;
    std::int32_t uploadAttempts;
    ReportState state;
    std::uint8_t flags;
    std::array<std::uint8_t, 7> padding;
};
static_assert(sizeof(Header) == 16 && sizeof(Record) == 64);

Record recordOf(const Report& report, std::string& texts) {
    const auto add = [&texts](const std::string& text) {
        const auto offset = static_cast<std::uint32_t>(texts.size());
        texts.append(text.c_str()).push_back('\0');
        return offset;
    };
    return {
        .uuid = report.uuid,
        .fileName = add(text::toUtf8(report.filePath.filename())),
        .id = add(report.id),
        .logDirectory = add(text::toUtf8(report.log_directory)),
        .isCrash = report.is_crash,
        .creationTime = report.creationTime.time_since_epoch().count(),
        .lastUploadAttemptTime = report.lastUploadAttemptTime.time_since_epoch().count(),
        .uploadAttempts = report.uploadAttempts,
        .state = report.state,
        .flags = static_cast<std::uint8_t>((report.uploaded ? kUploaded : 0) |
                                           (report.uploadExplicitlyRequested ? kExplicitlyRequested : 0))};
}

std::uint64_t sizeOf(const fs::path& dump) {
    std::error_code error;
    const std::uint64_t size = fs::file_size(dump, error);
    if (error) LOG_E() << "failed to stat report";
    return error ? 0 : size;
}

/// `texts` ends with a zero byte, and the record's offsets lie within it.
Report reportOf(const Record& record, std::string_view texts, const fs::path& reportsFolder) {
    using std::chrono::seconds, std::chrono::sys_seconds;
    const fs::path dump = reportsFolder / text::pathFromUtf8(&texts[record.fileName]);
    return {.uuid = record.uuid,
            .filePath = dump,
            .id = &texts[record.id],
            .creationTime = sys_seconds(seconds(record.creationTime)),
            .uploaded = (record.flags & kUploaded) != 0,
            .lastUploadAttemptTime = sys_seconds(seconds(record.lastUploadAttemptTime)),
            .uploadAttempts = record.uploadAttempts,
            .uploadExplicitlyRequested = (record.flags & kExplicitlyRequested) != 0,
            .totalSize = sizeOf(dump),
            .log_directory = text::pathFromUtf8(&texts[record.logDirectory]),
            .is_crash = record.isCrash != 0,
            .state = record.state};
}

std::vector<Report> refuse(const char* reason) {
    LOG_E() << reason;
    return {};
}

}  // namespace

std::string encodeIndex(const std::vector<Report>& reports) {
    std::string bytes(bytesOf(Header{.records = static_cast<std::uint32_t>(reports.size())}));
    std::string texts;
    for (const Report& report : reports)
        bytes += bytesOf(recordOf(report, texts));
    return bytes + texts;
}

std::vector<Report> decodeIndex(std::string_view bytes, const fs::path& reportsFolder) {
    if (bytes.empty()) return {};
    const auto header = recordAt<Header>(bytes, 0);
    if (!header) return refuse("failed to read header");
    if (header->magic != kMagic || header->version != kVersion) return refuse("unexpected header");
    if (header->records >= kTooManyRecords) return refuse("record size out of range");
    if (header->records == 0) return {};
    const std::size_t recordsEnd = sizeof(Header) + header->records * sizeof(Record);
    if (recordsEnd > bytes.size()) return refuse("failed to read records");
    const std::string_view texts = bytes.substr(recordsEnd);
    if (!texts.ends_with('\0')) return refuse("bad string table");

    std::vector<Report> reports;
    for (std::size_t at = sizeof(Header); at < recordsEnd; at += sizeof(Record)) {
        const Record record = recordAt<Record>(bytes, at).value();
        if (std::max({record.fileName, record.id, record.logDirectory}) >= texts.size())
            return refuse("invalid string table index");
        Report report = reportOf(record, texts, reportsFolder);
        if (report.filePath.parent_path() == reportsFolder) {
            reports.push_back(std::move(report));
        } else {
            LOG_E() << text::toUtf8(report.filePath) << " expected to start with "
                    << text::toUtf8(reportsFolder);
        }
    }
    return reports;
}

}  // namespace crashpad
