/*
 * Runs the program as a child process without a display, kills it with SIGSEGV, and reads what the
 * crash handler left in the database of a scratch home folder. The first test then starts the
 * program again with consent and a simulated server, and follows the report until it is uploaded.
 * The second attaches the test process itself to the handler that the running program has started.
 */
#include <QLocalSocket>
#include <QProcess>
#include <QSettings>
#include <csignal>

#include "desktop/support/crash_monitor/app_monitor.h"
#include "diagnostics/database/crash_report_database.h"
#include "diagnostics/minidump/minidump.h"
#include "foundation/files.h"
#include "platform/system/crash_link.h"
#include "platform/system/local_socket.h"
#include "support/cloudsim.h"
#include "support/command_output.h"
#include "support/running_program.h"

using namespace testing;

namespace {

/// The real program, with its window up.
class CrashMonitorTest : public Test {
protected:
    void startProgram() {
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("QT_QUICK_BACKEND", "software");
        program_.setProcessChannelMode(QProcess::MergedChannels);
        program_.start(QCoreApplication::applicationDirPath() + "/OstrelZeruzezera", QStringList());
        // Gathered over the polls, since the awaited text may arrive split between two reads.
        QByteArray output;
        ASSERT_TRUE(eventually([&] { return (output += program_.readAll()).contains("UI load OK"); }));
    }
    void crashProgram() {
        kill(static_cast<pid_t>(program_.processId()), SIGSEGV);
        // QProcess refuses to start while it still runs, and the first test uses the same object
        // for its second start.
        ASSERT_TRUE(program_.waitForFinished());
    }
    ~CrashMonitorTest() override {
        program_.kill();
        program_.waitForFinished();
    }

    // Stands first because folder_ is built from its home and database_ from folder_; it is also
    // destroyed last, after the program has ended.
    ScratchPc pc_;
    const std::filesystem::path folder_ = pc_.home() / ".local/share/Korvel/OstrelZeruzezera/crashes";
    const crashpad::CrashReportDatabase database_ =
        crashpad::CrashReportDatabase::Initialize(folder_).value();
    QProcess program_;
};

TEST_F(CrashMonitorTest, ACrashIsKeptAndSentByTheNextStartThatMayAndHasAServer) {
    startProgram();
    crashProgram();
    const crashpad::Report report = database_.GetPendingReports().at(0);
    EXPECT_THAT(backtracesIn(report.filePath), AllOf(HasSubstr("SIGSEGV"), HasSubstr("at start.cpp:")));

    EXPECT_EQ(database_.GetSettings().GetUploadsEnabled(), std::nullopt) << "the user wasn't asked yet";

    QSettings answer(QString::fromStdString(folder_.parent_path() / "startup.ini"), QSettings::IniFormat);
    answer.setValue("enable_report_settings", false);
    answer.setValue("enable_data_report", true);
    // QSettings writes late by itself, but the program has to find the answer when it starts.
    answer.sync();
    // Created after the crash, so the first run had no server to send to.
    const Cloudsim cloud;
    startProgram();
    ASSERT_TRUE(eventually([&] { return database_.GetCompletedReports().size() == 1; }));
    const nlohmann::json form = Cloudsim::requests("crashes").at(0)["form"];
    EXPECT_EQ(form["kor_process_name"]["body"], "main_process");
    const std::string archive = Cloudsim::requests("storage").at(0)["file"];
    EXPECT_THAT(commandOutput("unzip -p " + archive + " '*.log'"), HasSubstr("CreateOrGetAppMonitor cost: "));
}

TEST_F(CrashMonitorTest, AnotherProcessAttachesToTheSameHandler) {
    startProgram();
    QLocalSocket stranger;  // Other people's accounts reach it too, and mustn't use up what it can open.
    stranger.setSocketOptions(QLocalSocket::AbstractNamespaceOption);
    stranger.connectToServer(
        QString::fromStdString(platform::localSocketName("korva_ostrel_crashpad_server_name")));
    // This is false for a socket that isn't connected, so it also shows that the connection was
    // accepted before it was closed.
    EXPECT_TRUE(stranger.waitForDisconnected(kPatience));
    dekto::IAppMonitor* const monitor = dekto::CreateOrGetAppMonitor(dekto::kCrashMonitor);
    EXPECT_EQ(monitor, dekto::CreateOrGetAppMonitor(dekto::kCrashMonitor));
    EXPECT_FALSE(dekto::CreateOrGetAppMonitor(1)->Init(true, "none", {}, {}));
    EXPECT_TRUE(monitor->Init(false, "child", {{"of_child", "yes"}}, {}));
    // Each poll asks for another dump, so there may be several; the program itself hasn't crashed,
    // and the first one is enough.
    EXPECT_TRUE(eventually([&] {
        platform::crash::dumpWithoutCrash();
        return !database_.GetPendingReports().empty();
    }));
    dekto::DestroyAppMonitor(monitor);
    const std::string dump = files::read(database_.GetPendingReports().at(0).filePath).value();
    EXPECT_EQ(crashpad::readFormParameters(dump)["of_child"], "yes");
}

}  // namespace
