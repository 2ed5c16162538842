/*
 * Checks how crash reports are kept on disk and how their annotations are read back from
 * minidumps. The index tests work on bytes in memory, whereas DatabaseTest runs a whole database
 * in a scratch folder, with its dumps in "reports" beside the index. A report there goes from
 * pending to uploading to completed, and the tests disturb that path with parallel writers, a
 * killed process and missing files. The minidump tests damage a written dump and expect bounded
 * results.
 */
#include <thread>

#include <gmock/gmock.h>

#include "diagnostics/bytes.h"
#include "diagnostics/database/crash_report_database.h"
#include "diagnostics/database/report_index.h"
#include "diagnostics/minidump/minidump.h"
#include "foundation/number.h"
#include "support/other_process.h"
#include "support/scratch_pc.h"

namespace fs = std::filesystem;
using namespace crashpad;
using namespace std::chrono_literals;
using namespace std::string_literals;
using namespace testing;

namespace {

// Spaces only group the digits for the reader. Anything else that isn't hex throws while the
// constant is built.
std::string fromHex(std::string digits) {
    std::erase(digits, ' ');
    const auto bytes = text::hexBytes(digits).value();
    return {bytes.begin(), bytes.end()};
}

// A header of 16 bytes, one record of 64 and from byte 80 the texts, which the record names by
// their offsets 0, 6 and 9. The s suffix keeps the zeros inside the literal, which would otherwise
// end at the first one.
const std::string kIndex = fromHex(
                               "44415043 03000000 01000000 00000000"
                               "04030201 0605 0807 090a0b0c0d0e0f10 00000000 06000000 09000000 01000000"
                               "00f1536500000000 0200000000000000 03000000 02000000 03 00000000000000") +
                           "a.dmp\0id\0C:/logs\0"s;

TEST(ReportIndex, HasItsFixedForm) {
    const std::vector<Report> reports = decodeIndex(kIndex, "/db/reports");
    const Report& report = reports.at(0);
    // The first three groups are stored with their lowest byte first, so 04030201 reads as
    // 01020304; the last eight bytes keep their order.
    EXPECT_EQ(report.uuid.ToString(), "01020304-0506-0708-090a-0b0c0d0e0f10");
    EXPECT_EQ(report.filePath, "/db/reports/a.dmp");
    EXPECT_EQ(report.id, "id");
    EXPECT_EQ(report.log_directory, "C:/logs");
    EXPECT_EQ(report.creationTime.time_since_epoch(), 1'700'000'000s);
    EXPECT_EQ(report.uploadAttempts, 3);
    EXPECT_EQ(report.state, ReportState::Completed);
    EXPECT_TRUE(report.is_crash && report.uploaded && report.uploadExplicitlyRequested);
    EXPECT_EQ(encodeIndex(reports), kIndex);
    EXPECT_THAT(encodeIndex({}), SizeIs(16));
}

TEST(ReportIndex, RefusesWhatIsDamaged) {
    const auto with = [](std::size_t at, const std::string& bytes) {
        return std::string(kIndex).replace(at, bytes.size(), bytes);
    };
    // Byte 11 is the highest of the record count. With 4 there, the count times 64 no longer fits
    // 32 bits; with 3 it does, but the records aren't there. The texts take 17 bytes, so offset
    // 0x11 is the first one outside. The paths at 80 are as long as "a.dmp" and would lead out of
    // the reports folder.
    const std::pair<std::string, const char*> cases[] = {
        {kIndex.substr(0, 15), "failed to read header"},  {with(4, "\2"), "unexpected header"},
        {with(11, "\4"), "record size out of range"},     {with(11, "\3"), "failed to read records"},
        {kIndex.substr(0, 80), "bad string table"},       {kIndex + "x", "bad string table"},
        {with(40, "\x11"), "invalid string table index"}, {with(80, "../.."), "expected to start with"},
        {with(80, "/e/tc"), "expected to start with"},
    };
    for (const auto& [bytes, complaint] : cases) {
        internal::CaptureStderr();
        EXPECT_THAT(decodeIndex(bytes, "/db/reports"), IsEmpty()) << complaint;
        EXPECT_THAT(internal::GetCapturedStderr(), HasSubstr(complaint));
    }
}

class DatabaseTest : public Test {
protected:
    UUID add(const std::string& dump = "dump") const {
        const UUID uuid = UUID::random();
        EXPECT_TRUE(database_.FinishedWritingCrashReport({.uuid = uuid, .minidump = dump}));
        return uuid;
    }

    // The order matters: the folder lies in the scratch PC, and the database is opened in the
    // folder. They are destroyed the other way round.
    ScratchPc pc_;
    fs::path folder_ = pc_.folder() / "crashes";
    CrashReportDatabase database_ = CrashReportDatabase::Initialize(folder_).value();
};

TEST_F(DatabaseTest, WritersAtOnceLoseNothing) {
    database_.SetLogDirectory("/日志");
    {
        // Leaving the block joins all the writers, so the count below is final. A second database
        // is opened to read what is on disk.
        std::vector<std::jthread> writers;
        for (int count = 0; count < 40; ++count)
            writers.emplace_back([this] { add(); });
    }
    EXPECT_THAT(CrashReportDatabase::Initialize(folder_)->GetPendingReports(),
                AllOf(SizeIs(40), Each(Field(&Report::log_directory, "/日志"))));
}

TEST_F(DatabaseTest, AnUploadThatDiesIsPendingAgain) {
    const UUID uuid = add();
    std::optional<CrashReportDatabase::ReportInUpload> held;
    // The other process keeps the upload in held, so the report stays taken until the process is
    // killed.
    OtherProcess uploader([&] { return (held = database_.GetReportForUploading(uuid)).has_value(); });
    ASSERT_TRUE(uploader.succeeded());
    EXPECT_FALSE(database_.GetReportForUploading(uuid));
    EXPECT_EQ(database_.LookUpCrashReport(uuid)->state, ReportState::Uploading);
    uploader.kill();

    // The index still says Uploading, but its holder is dead, so the report can be taken again.
    ASSERT_TRUE(database_.SkipReportUpload(uuid));
    ASSERT_TRUE(database_.RequestUpload(uuid));
    ASSERT_TRUE(database_.RecordUploadAttempt(database_.GetReportForUploading(uuid).value(), "17"));
    EXPECT_EQ(database_.GetCompletedReports().at(0).id, "17");
    EXPECT_FALSE(database_.RequestUpload(uuid));
}

TEST_F(DatabaseTest, AReportThatCanNotBeFiledLeavesNoDump) {
    // A directory of this name stands in the way of the index, so filing fails after the dump was
    // handed over.
    fs::create_directory(folder_ / "metadata");
    EXPECT_FALSE(database_.FinishedWritingCrashReport({.minidump = "dump"}));
    EXPECT_TRUE(fs::is_empty(folder_ / "reports"));
}

TEST_F(DatabaseTest, CleaningKeepsTheNewest) {
    add("oldest");
    const UUID kept = add("newer");
    fs::remove(database_.LookUpCrashReport(add())->filePath);
    pc_.write("crashes/reports/being-filed.dmp", "x");
    pc_.write("crashes/reports/lost.dmp", "x");
    fs::last_write_time(folder_ / "reports/lost.dmp", fs::file_time_type::clock::now() - 100h);
    // The three are the oldest report, the report without its dump and the stray dump of 100
    // hours. "newer" takes 5 of the 10 bytes, and the 6 of "oldest" would make 11. The fresh stray
    // file stays, as its report may still be on the way.
    EXPECT_EQ(database_.CleanDatabase({.bytes = 10}), 3);
    EXPECT_THAT(database_.GetPendingReports(), ElementsAre(Field(&Report::uuid, kept)));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder_ / "reports"), {}), 2);
}

TEST(Minidump, GivesBackItsAnnotationsAndSurvivesDamage) {
    const ProcessSnapshot process{.threads = {{}},
                                  .modules = {{.annotations = {{"a", "module"}, {"b", "first"}}},
                                              {},
                                              {.annotations = {{"b", "x"}, {"c", ""}}}}};
    const UUID client = UUID::random();
    const std::string dump = writeMinidump(process, {.client = client, .annotations = {{"a", "handler"}}});
    // The handler's value wins over a module's, and an earlier module wins over a later one. Empty
    // values are kept.
    EXPECT_EQ(readFormParameters(dump),
              (Annotations{{"a", "handler"}, {"b", "first"}, {"c", ""}, {"guid", client.ToString()}}));
    EXPECT_THAT(readFormParameters("no dump"), IsEmpty());
    // Tries every position, once with a spoiled byte and once cut off there. The reader has to
    // return each time, with few entries.
    for (std::size_t at = 0; at < dump.size(); ++at) {
        EXPECT_LE(readFormParameters(std::string(dump).replace(at, 1, "\xff")).size(), 6U);
        EXPECT_LE(readFormParameters(dump.substr(0, at)).size(), 4U);
    }
}

TEST(Minidump, OneTextUnderManyNamesDoesNotFillTheMemory) {
    const std::string longText(10'000, 'x');
    Annotations annotations{{"long", longText}};
    for (char name = 'a'; name <= 'z'; ++name)
        annotations[{name}] = std::string(5, name);
    std::string dump = writeMinidump({.threads = {{}}, .modules = {{}}}, {.annotations = annotations});
    // The dump refers to a text by the 32-bit offset of its length, which stands four bytes before
    // the text.
    const auto placeOf = [&](const std::string& text) {
        return std::string(bytesOf(static_cast<std::uint32_t>(dump.find(text) - sizeof(std::uint32_t))));
    };
    for (char name = 'a'; name <= 'z'; ++name)
        dump.replace(dump.rfind(placeOf(std::string(5, name))), 4, placeOf(longText));
    // All 26 names now point to the long text. Read in full, that would be 27 * 10,000 characters
    // from a small dump.
    EXPECT_LE(readFormParameters(dump).size(), 3U);
}

}  // namespace
