/*
 * Lets a helper program crash for real and checks what ends up in the report database and at the
 * simulated cloud. CrashTest::run passes options_ to the program and returns only when both the
 * program and its handler are gone, so the checks that follow see finished work. Annotations and
 * cloud settings must therefore be changed before run is called. The tests near the end drive the
 * upload thread and the client directly, within the test's own process.
 */
#include <csignal>

#include <gmock/gmock.h>

#include "crash_handler/upload/crash_report_upload_thread.h"
#include "diagnostics/client/crashpad_client.h"
#include "foundation/files.h"
#include "foundation/services_file.h"
#include "support/cloudsim.h"
#include "support/command_output.h"
#include "support/eventually.h"
#include "support/scratch_pc.h"

namespace fs = std::filesystem;
using namespace crashpad;
using namespace std::chrono_literals;
using namespace testing;
using Json = nlohmann::json;

namespace {

/// A real program crashes under the real handler.
class CrashTest : public Test {
protected:
    // Writes the log into the folder that the log_dir annotation names. Uploads are switched on
    // because reports would otherwise wait for the user's answer.
    CrashTest() {
        pc_.write("log/2024_01_31/run.log", "the last words");
        EXPECT_TRUE(database_.GetSettings().SetUploadsEnabled(true));
    }

    /// Returns the program's exit code, when the handler has done all and is gone too.
    int run(const std::string& how) {
        std::vector<std::string> words = options_.toArguments();
        // The way to crash goes first, ahead of the handler's options.
        words.insert(words.begin(), how);
        auto program = platform::ChildProcess::start(
            {platform::ownProgramFile().replace_filename("crashing_program"), words});
        int code = -1;
        EXPECT_EQ(program.value().wait(60s, code), platform::ProcessWait::Exited);
        // The bracket keeps pgrep from finding the shell that runs it: the pattern matches
        // "--database=", but its own text does not contain that. The database's path restricts the
        // search to this test's handler.
        const std::string handlers = "pgrep -f '[-]-database=" + options_.database.string() + "'";
        EXPECT_TRUE(eventually([&] { return commandOutput(handlers).empty(); }));
        return code;
    }

    /// The parameters of the events that came, by the events' names.
    static Json events() {
        Json byName = Json::object();
        for (const Json& request : Cloudsim::requests("events")) {
            const Json event = Json::parse(request["body"].get<std::string>())["events"][0];
            // The parameters are JSON within a JSON string, so they need a second parse.
            byName[event["event"].get<std::string>()] = Json::parse(event["params"].get<std::string>());
        }
        return byName;
    }

    // Needs at least one request for a crash, since back() of an empty list is undefined.
    static Json lastForm() { return Cloudsim::requests("crashes").back()["form"]; }

    // Members are initialised in this order, and it matters: options_ needs the folder and
    // origin_, and database_ needs options_.
    ScratchPc pc_;
    // Optional, so that a test can replace the cloud by one with other settings while the rest of
    // the fixture stays.
    std::optional<Cloudsim> cloud_{std::in_place};
    const std::string origin_ = services_file::regional("crash_report");
    // The last annotation holds quotes, a comma and a byte that is not valid UTF-8, to test how
    // values are written into the form. The key in the URL serves to check that it stays out of
    // the handler's log.
    HandlerOptions options_{.database = pc_.folder() / "crashes",
                            .metricsDir = pc_.folder() / "crashes",
                            .url = origin_ + "/api/3/minidump/?sentry_key=k",
                            .annotations = {{"log_dir", (pc_.folder() / "log/2024_01_31/").string()},
                                            {"kor_enable_oss", "true"},
                                            {"enable_crash_event_origin", "1"},
                                            {"kor_app_version_short", "2.2"},
                                            {"user_unique_id", "me"},
                                            {"kor_gpu", "a=\"b\", \xff"}},
                            .pipeName = "chosen by the client"};
    CrashReportDatabase database_ = CrashReportDatabase::Initialize(options_.database).value();
};

// Covers a bad write, an uncaught exception and a stack that runs out. The last is the hardest,
// since a signal handler cannot run on a stack that is already full.
TEST_F(CrashTest, ADebuggerShowsWhereItCrashed) {
    // Without a URL nothing is sent and the report stays pending, where the test can pick it up.
    options_.url.clear();
    const std::tuple<const char*, int, const char*> cases[] = {{"write", SIGSEGV, "writeToNowhere"},
                                                               {"throw", SIGABRT, "throwUncaught"},
                                                               {"overflow", SIGSEGV, "callForEver"}};
    for (const auto& [how, signal, function] : cases) {
        // An end by signal is told as 128 plus its number: 139 for SIGSEGV, 134 for SIGABRT.
        EXPECT_EQ(run(how), 128 + signal);
        const Report report = database_.GetPendingReports().back();
        EXPECT_TRUE(report.is_crash);
        const std::string calls = backtracesIn(report.filePath);
        EXPECT_THAT(calls, HasSubstr(std::string("stop reason = signal SIG") + sigabbrev_np(signal)));
        // The pattern does not cross a line break, so function and source line must stand in the
        // same frame.
        EXPECT_THAT(calls, ContainsRegex(std::string(function) + "[^\n]* at crashing_program.cpp:[0-9]+"));
        EXPECT_THAT(calls, HasSubstr("standBy")) << "the other threads are there too";
    }
    EXPECT_THAT(Cloudsim::requests("crashes"), IsEmpty());
}

TEST_F(CrashTest, ADumpHoldsNeitherTheEnvironmentNorTheHeapNorTheUsersFolder) {
    options_.url.clear();
    // The program's own folder is made the home folder, so its path would surely be in the dump if
    // paths were copied as they are.
    const std::string home = platform::ownProgramFile().parent_path();
    setenv("HOME", home.c_str(), 1);
    // Set before the program starts, because a child inherits its environment at that moment.
    setenv("PASSWORD_OF_THE_USER", "open sesame", 1);
    run("private");
    const std::string dump = files::read(database_.GetPendingReports().at(0).filePath).value();
    EXPECT_EQ(dump.find("open sesame"), dump.npos);
    // A run of 64 equal signs is long enough not to turn up by chance.
    EXPECT_EQ(dump.find(std::string(64, '#')), dump.npos);
    EXPECT_EQ(dump.find(home), dump.npos);
    EXPECT_THAT(backtracesIn(database_.GetPendingReports().at(0).filePath), HasSubstr("crashing_program.cpp"))
        << "the debugger still finds the program there";
}

// A handler that waited for a lock held by the interrupted code would never finish, and run would
// report the timeout. Exactly one report shows that the crash was also written down once.
TEST_F(CrashTest, ASignalInTheMidstOfAnnotatingEndsTheProgram) {
    options_.url.clear();
    EXPECT_EQ(run("annotating"), 128 + SIGSEGV);
    EXPECT_THAT(database_.GetPendingReports(), SizeIs(1));
}

// Follows one crash through all its destinations: the form with the dump, the archive in storage
// and the events. Comparing the files byte by byte shows that the dump arrives unchanged on both
// ways.
TEST_F(CrashTest, SendsTheReportItsLogsAndTheEvents) {
    // Lies beside the folder of logs, not in it. It must be neither packed nor removed.
    pc_.write("log/archive/2024_01_31_backup.zip", "somebody's");
    run("write");
    const Report report = database_.GetCompletedReports().at(0);
    const std::string uuid = report.uuid.ToString();
    EXPECT_EQ(report.id, "report-1");

    const Json request = Cloudsim::requests("crashes").at(0);
    const Json form = request["form"];
    EXPECT_EQ(request["query"]["guid"], database_.GetSettings().GetClientID().ToString());
    EXPECT_EQ(form["upload_file_minidump"]["name"], uuid + ".dmp");
    EXPECT_EQ(files::read(form["upload_file_minidump"]["file"]), files::read(report.filePath));
    // Dividing a duration by a duration gives a plain number, here the milliseconds since the
    // epoch.
    EXPECT_EQ(form["local_time_ms"]["body"], std::to_string(report.creationTime.time_since_epoch() / 1ms));
    // The quotes are escaped and the invalid byte becomes the replacement character, so the text
    // remains valid JSON. Settings such as log_dir and kor_enable_oss are not among the tags.
    EXPECT_EQ(
        form["sentry"]["body"],
        R"({"release":"2.2","tags":{"dump_type":"crash_dump","kor_app_version_short":"2.2",)"
        R"("kor_gpu":"a=\"b\", �","kor_process_name":"crasher","user_unique_id":"me"},"user":{"id":"me"}})");
    // Annotations have bounds: the long value arrives with 255 characters, the fillers end at 161,
    // and one without a name is left out.
    EXPECT_EQ(form["long"]["size"], 255);
    EXPECT_TRUE(form.contains("filler161") && !form.contains("filler162") && !form.contains(""));

    EXPECT_EQ(Cloudsim::requests("credentials").at(0)["body"],
              R"({"appLocalId":0,"country":"US","fileType":"zip","type":"dekto"})");
    const Json stored = Cloudsim::requests("storage").at(0);
    const std::string archive = stored["file"];
    EXPECT_EQ(form["log_oss_url"]["body"], origin_ + stored["path"].get<std::string>());
    // The log lies at the top of the archive, without its folders.
    EXPECT_EQ(commandOutput("unzip -p " + archive + " run.log"), "the last words");
    EXPECT_EQ(commandOutput("unzip -p " + archive + " " + uuid + ".dmp"), files::read(report.filePath));
    // After the upload the user's logs are as before, and no archive is left among them.
    EXPECT_EQ(commandOutput("cd " + pc_.folder().string() + " && find log -type f | sort"),
              "log/2024_01_31/run.log\nlog/archive/2024_01_31_backup.zip\n");

    const Json told = events();
    EXPECT_EQ(told["app_crashed_origin"], Json({{"kor_process_name", "crasher"}}));
    EXPECT_EQ(told["crashpad_request_upload"],
              Json({{"status", true}, {"error_code", ""}, {"url", origin_ + "/app/service/common/info"}}));
    // Whole kilobytes, rounded down by the integer division.
    EXPECT_EQ(told["crashpad_upload_result"]["log_zip_file_size_kb"], stored["size"].get<int>() / 1024);
    EXPECT_EQ(told["senty_dump_result"]["dump_uuid"], uuid);
    const Json document = Json::parse(Cloudsim::requests("events").at(0)["body"].get<std::string>());
    EXPECT_EQ(document["user"],
              Json({{"user_unique_id", "me"}, {"user_unique_id_type", "shushu_distinct_id"}}));
    EXPECT_EQ(Json::parse(document["header"]["custom"].get<std::string>()).size(), 13U);

    // The handler's log may be passed on, so neither credentials nor the key from the URL may be
    // written there.
    for (const char* secret : {"simulated-key", "simulated-security-token", "sentry_key"})
        EXPECT_THAT(files::read(options_.metricsDir / "handler_log.txt").value(), Not(HasSubstr(secret)));
}

// A lag is reported while the program runs on and ends with 0. With both the archive and sentry
// switched off, the dump still goes out in the form, but without the sentry field.
TEST_F(CrashTest, AProgramThatOnlyLagsGoesOn) {
    options_.annotations["kor_enable_oss"] = "false";
    options_.annotations["kor_enable_sentry"] = "false";
    options_.annotations["app_domain"] = origin_ + "/";
    EXPECT_EQ(run("lag"), 0);
    EXPECT_FALSE(database_.GetCompletedReports().at(0).is_crash);
    EXPECT_EQ(lastForm()["dump_type"]["body"], "lag_dump");
    EXPECT_TRUE(lastForm().contains("upload_file_minidump") && !lastForm().contains("sentry"));
    EXPECT_THAT(Cloudsim::requests("credentials"), IsEmpty());
    EXPECT_TRUE(events().contains("app_lag") && !events().contains("app_crashed_origin"));
}

// Three reports meet three states of the cloud: unreachable, answering with errors, and well
// again. None may be lost, and the last run must also send the two that waited.
TEST_F(CrashTest, AReportWaitsWhileTheServerIsDown) {
    cloud_->goDown();
    run("write");
    EXPECT_GE(database_.GetPendingReports().at(0).uploadAttempts, 1);

    // The new cloud refuses crashes with the text "busy" and answers requests for credentials with
    // something unreadable.
    cloud_.emplace(
        std::vector<std::string>{"fail.crashes=503", "reply.crashes=busy", "fail.credentials=garbage"});
    run("nameless");
    EXPECT_THAT(database_.GetPendingReports(), SizeIs(2));
    EXPECT_EQ(events()["senty_dump_result"]["error_code"], "busy");
    EXPECT_EQ(events()["app_crashed_origin"]["kor_process_name"], "unknown");
    // Unreadable credentials are asked for three times per attempt. After that the form goes out
    // without a link to the logs.
    EXPECT_EQ(Cloudsim::requests("credentials").size(), 3 * Cloudsim::requests("crashes").size());
    EXPECT_FALSE(lastForm().contains("log_oss_url"));

    // An empty value removes a setting, and "503*1" makes just the first put fail.
    Cloudsim::set({"fail.crashes=", "reply.crashes=", "fail.credentials=", "fail.storage=503*1"});
    run("write");
    EXPECT_THAT(database_.GetCompletedReports(), AllOf(SizeIs(3), Each(Field(&Report::uploaded, true))));
    // Three reports need three puts, and the failed one makes four.
    EXPECT_THAT(Cloudsim::requests("storage"), SizeIs(4)) << "one put is tried again";
}

// With sentry off, the dump travels in the archive alone. When storage refuses that with 403, the
// form still arrives, but the report must stay pending because nobody has the dump.
TEST_F(CrashTest, ADumpThatReachedNobodyIsNotCountedAsSent) {
    options_.annotations["kor_enable_sentry"] = "false";
    Cloudsim::set({"fail.storage=403"});
    run("write");
    EXPECT_FALSE(lastForm().contains("upload_file_minidump"));
    EXPECT_THAT(database_.GetPendingReports(), SizeIs(1));
    EXPECT_EQ(events()["crashpad_upload_result"]["error_code"], "ServerError:403");
}

// With sentry off the form normally leaves the dump to the archive. Here no archive is made, so
// the dump has to be in the form or it would be lost.
TEST_F(CrashTest, NothingIsPackedWithoutAFolderOfLogs) {
    options_.annotations["kor_enable_sentry"] = "false";
    for (const char* folder : {"", "/", "."}) {
        options_.annotations["log_dir"] = folder;
        run("write");
        EXPECT_TRUE(lastForm().contains("upload_file_minidump")) << folder;
    }
    EXPECT_THAT(Cloudsim::requests("credentials"), IsEmpty());
}

// No answer yet is not the same as a refusal: the first keeps the report pending, the second
// completes it without sending. The later refusal also settles the report that was already
// waiting.
TEST_F(CrashTest, AReportWaitsForTheUsersAnswerAndFollowsIt) {
    ASSERT_TRUE(database_.GetSettings().SetUploadsEnabled(std::nullopt));
    run("write");
    EXPECT_THAT(database_.GetPendingReports(), SizeIs(1));
    ASSERT_TRUE(database_.GetSettings().SetUploadsEnabled(false));
    run("write");
    EXPECT_THAT(database_.GetCompletedReports(), AllOf(SizeIs(2), Each(Field(&Report::uploaded, false))));
    EXPECT_THAT(Cloudsim::requests(), IsEmpty());
}

TEST_F(CrashTest, TriesAgainAfterAPauseButSendsOnlyTenAnHour) {
    for (int count = 0; count < 11; ++count)
        ASSERT_TRUE(database_.FinishedWritingCrashReport({.uuid = UUID::random(), .minidump = "no dump"}));
    const UUID newest = database_.GetPendingReports().back().uuid;
    // Attachments are found by the report's identifier, in a folder of their own within the
    // database.
    pc_.write("crashes/attachments/" + newest.ToString() + "/note.txt", "attached");
    Cloudsim::set({"fail.crashes=500*2"});
    {
        CrashReportUploadThread uploads(database_, {.url = options_.url, .retryPause = 1ms});
        ASSERT_TRUE(eventually([&] { return database_.GetCompletedReports().size() == 10; }));
        // Wakes the thread once more, so that the eleventh report would go out now if the limit
        // did not hold. The end of the block ends the thread before anything is counted.
        uploads.reportIsPending();
    }
    EXPECT_THAT(database_.GetPendingReports(), SizeIs(1));
    EXPECT_EQ(lastForm()["note.txt"]["body"], "attached");
    // Without the limit the remaining report goes out, which shows that only the limit held it
    // back.
    const CrashReportUploadThread uploads(database_, {.url = options_.url, .rateLimit = false});
    EXPECT_TRUE(eventually([&] { return database_.GetCompletedReports().size() == 11; }));
}

// Each of the two rounds stops at its first failure, so two of the three reports have one attempt
// and the first has none. Going on to another report keeps a single bad one from blocking the
// rest.
TEST_F(CrashTest, AFailureEndsTheRoundAndTheNextBeginsWithAnotherReport) {
    for (int count = 0; count < 3; ++count)
        ASSERT_TRUE(database_.FinishedWritingCrashReport({.uuid = UUID::random(), .minidump = "no dump"}));
    Cloudsim::set({"fail.crashes=503"});
    {
        CrashReportUploadThread uploads(database_, {.url = options_.url});
        ASSERT_TRUE(eventually([] { return !Cloudsim::requests("crashes").empty(); }));
        // Starts the second round; waiting for the first request before it keeps the two rounds
        // apart.
        uploads.reportIsPending();
    }
    const auto tried = [](int times) { return Field(&Report::uploadAttempts, times); };
    EXPECT_THAT(database_.GetPendingReports(), ElementsAre(tried(0), tried(1), tried(1)));
}

// Two ways to fail: a program that does not exist fails at the start, while a handler that starts
// but cannot use its database is noticed only by waiting.
TEST_F(CrashTest, TheProgramLearnsAtOnceThatItsHandlerFailed) {
    CrashpadClient client;
    EXPECT_FALSE(client.StartHandler(pc_.folder() / "missing", options_));
    EXPECT_FALSE(client.WaitForHandlerStart());
    // No folder can be made below /dev/null, since that is a device.
    options_.database = "/dev/null/crashes";
    EXPECT_TRUE(
        client.StartHandler(platform::ownProgramFile().replace_filename("crashpad_handler"), options_));
    EXPECT_FALSE(client.WaitForHandlerStart());
    EXPECT_EQ(client.GetHandlerIPCPipe(), "");
}

}  // namespace
