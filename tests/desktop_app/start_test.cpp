/*
 * Runs the built programs as separate processes and judges them by what they leave outside
 * themselves: exit codes, standard error, log lines, settings and saved files. The fixture's
 * scratch PC provides the home folder, and the helpers search the program's data folder below it.
 * Tests wait for a log text before they act, so the wording of those log messages is part of what
 * is tested. Children inherit the environment of the test process, so variables have to be set
 * before a program is started.
 */
#include <QCoreApplication>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QRegularExpression>
#include <QSet>
#include <QThread>
#include <csignal>

#include <gtest/gtest.h>

#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

namespace {

class StartTest : public testing::Test {
protected:
    StartTest() {
        // Set anew for each test, which also undoes the "xcb" that the test with a screen of its
        // own leaves in this process.
        qputenv("QT_QPA_PLATFORM", "offscreen");
        qputenv("QT_QUICK_BACKEND", "software");
    }

    // Doesn't wait for the start, so a program that can't be started shows up in a later wait.
    // Output goes to the null device, and a test that wants to read it needs its own QProcess.
    // Dropping the returned pointer kills a program that still runs.
    static std::unique_ptr<QProcess> start(const QString& program, const QStringList& arguments = {}) {
        auto process = std::make_unique<QProcess>();
        process->setProcessChannelMode(QProcess::MergedChannels);
        process->setStandardOutputFile(QProcess::nullDevice());
        process->start(QCoreApplication::applicationDirPath() + "/" + program, arguments);
        return process;
    }
    /// Runs to its end; returns the exit code.
    static int run(const QString& program, const QStringList& arguments) {
        // -1 stands for a failed start, a crash and a timeout alike; after a timeout, the process
        // is killed when the pointer goes out of scope.
        const auto process = start(program, arguments);
        return process->waitForFinished(kPatience) && process->exitStatus() == QProcess::NormalExit
                   ? process->exitCode()
                   : -1;
    }

    // Gives full paths from all subfolders, in no particular order, and an empty list while the
    // folder doesn't exist yet.
    QStringList files(const QString& pattern) const {
        QStringList found;
        QDirIterator all(data_, {pattern}, QDir::Files, QDirIterator::Subdirectories);
        while (all.hasNext())
            found += all.next();
        return found;
    }
    // Joins the matching files in the order of files(). Text from different files therefore has no
    // reliable sequence, and a pattern that spans lines is meaningful just within one file.
    QString content(const QString& pattern) const {
        QString text;
        for (const QString& path : files(pattern)) {
            QFile file(path);
            if (file.open(QIODevice::ReadOnly)) text += QString::fromUtf8(file.readAll());
        }
        return text;
    }
    // Reads the logs afresh every 50 ms until the text occurs often enough or kPatience is over.
    // Occurrences are added up over all log files, so two processes count together even if each
    // writes its own.
    bool waitForLog(const QString& text, int times = 1) const {
        QElapsedTimer waited;
        for (waited.start(); waited.elapsed() < kPatience; QThread::msleep(50))
            if (content("*.log").count(text) >= times) return true;
        return false;
    }

    void comesBack(const QStringList& arguments) const;

    ScratchPc pc_;
    // Needs pc_ to be declared above it, since members are initialised in the order of
    // declaration.
    const QString data_ =
        QString::fromStdString((pc_.home() / ".local/share/Korvel/OstrelZeruzezera").string());
};

TEST_F(StartTest, EndsInOrderWhenTheSystemAsks) {
    const auto program = start("OstrelZeruzezera");
    ASSERT_TRUE(waitForLog("UI load OK"));
    program->terminate();
    ASSERT_TRUE(program->waitForFinished(kPatience));
    // terminate() sends SIGTERM. A process that doesn't handle it counts as crashed, so a normal
    // exit with code 0 proves that the program shut itself down.
    EXPECT_EQ(program->exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program->exitCode(), 0);
    // (?s) lets the dot match line breaks, so this checks the order of two messages on different
    // lines.
    EXPECT_TRUE(content("*.log").contains(QRegularExpression("(?s)asks the program to end.*close Preview")))
        << "where recordings are saved";
}

TEST_F(StartTest, OneProgramRunsAndTakesOverWhatALaterStartBrings) {
    const auto first = start("OstrelZeruzezera");
    ASSERT_TRUE(waitForLog("UI load OK"));
    const QString log = content("*.log");
    EXPECT_TRUE(
        log.contains(QRegularExpression("(?s)app version: v2.2.5_build14.*begin load qml.*UI load OK")));
    EXPECT_FALSE(log.contains("QML error")) << log.toStdString();
    EXPECT_EQ(files("startup.ini"), QStringList(data_ + "/startup.ini"));

    const QString secret = QByteArray("token=letmein&region=eu").toBase64();
    // The later start has to end by itself with 0 while the first one runs on. What it brought
    // must then appear in the log of the first, and a single log file shows that it wrote none of
    // its own.
    EXPECT_EQ(run("OstrelZeruzezera", {"korvel://login?secret=" + secret}), 0);
    EXPECT_TRUE(waitForLog("a login is ignored, since no sign-in is pending"));
    EXPECT_TRUE(waitForLog("Visibility type: ")) << "shows its window";
    EXPECT_EQ(files("*.log").size(), 1);
    // Looks for the secret both as plain text and in its Base64 form.
    EXPECT_FALSE((content("*.log") + content("*.ini")).contains(QRegularExpression("letmein|" + secret)));

    first->terminate();
    first->waitForFinished(kPatience);
    EXPECT_EQ(run("OstrelZeruzezera", {"--hwcodec-probe"}), 2) << "a worker without its task";
    EXPECT_EQ(files("*.log").size(), 1);
}

TEST_F(StartTest, KeepsTheUsersFilesAndSignInFromOtherUsers) {
    const std::filesystem::path folders[] = {pc_.home() / ".local/share/Korvel",
                                             pc_.home() / "Documents/Korvel"};
    for (const auto& folder : folders)
        create_directories(folder);  // As earlier versions left them.
    const auto program = start("OstrelZeruzezera", {"korvel://login?secret=bGV0bWVpbg"});
    ASSERT_TRUE(waitForLog("UI load OK"));
    // Linux shows a process's arguments here to other users. "login?" must still be there, which
    // proves that the right argument was read, while the secret behind it must have been
    // overwritten.
    QFile commandLine("/proc/" + QString::number(program->processId()) + "/cmdline");
    ASSERT_TRUE(commandLine.open(QIODevice::ReadOnly));
    const QByteArray words = commandLine.readAll();
    EXPECT_TRUE(words.contains("login?") && !words.contains("bGV0bWVpbg")) << words.toStdString();
    for (const QString& file : files("*"))
        EXPECT_FALSE(QFile::permissions(file) & (QFile::ReadGroup | QFile::ReadOther)) << file.toStdString();
    // The folders were made above with default permissions, so exactly owner_all means that the
    // program itself has narrowed them.
    for (const auto& folder : folders)
        EXPECT_EQ(status(folder).permissions(), std::filesystem::perms::owner_all) << folder;
}

TEST_F(StartTest, AProgramThatHangsIsToldOfAndStillEnds) {
    const auto hanging = start("restarting_desktop", {"hang"});
    ASSERT_TRUE(waitForLog("the program hangs from now on"));
    // Not started with start(), because that would discard the standard error that is checked
    // below.
    QProcess second;
    second.start(QCoreApplication::applicationDirPath() + "/restarting_desktop", {"hang"});
    ASSERT_TRUE(second.waitForFinished(kPatience));
    EXPECT_TRUE(second.readAllStandardError().contains("doesn't answer"));
    hanging->terminate();
    EXPECT_TRUE(hanging->waitForFinished(kPatience));
    EXPECT_EQ(hanging->exitStatus(), QProcess::NormalExit);
}

TEST_F(StartTest, SavesAMeetingAndAScriptWhenTheScreenGoes) {
    const Camsim camera;
    QProcess screen;
    // With -displayfd, Xvfb picks a free display number and writes it to standard output once it
    // accepts connections. Waiting for that line is thus also waiting for the server; "99" becomes
    // DISPLAY ":99".
    screen.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1440x900x24", "-nolisten", "tcp"});
    ASSERT_TRUE(screen.waitForReadyRead(kPatience));
    qputenv("DISPLAY", ":" + screen.readLine().trimmed());
    qputenv("QT_QPA_PLATFORM", "xcb");
    // Gets the process id of the X server. This test doesn't end the server itself, it just waits
    // for that at the end.
    const auto program = start("restarting_desktop", {"work", QString::number(screen.processId())});
    ASSERT_TRUE(program->waitForFinished(kPatience));
    EXPECT_TRUE(content("*.json").contains("the last words"));
    EXPECT_TRUE(content("meeting.json").contains("finished"));
    screen.waitForFinished(kPatience);
}

TEST_F(StartTest, SaysWhyItCannotStart) {
    const auto reasonFor = [](const char* variable, const std::filesystem::path& value) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(variable, value.c_str());
        QProcess process;
        process.setProcessEnvironment(environment);
        process.start(QCoreApplication::applicationDirPath() + "/OstrelZeruzezera", QStringList());
        EXPECT_TRUE(process.waitForFinished(kPatience));
        EXPECT_EQ(process.exitCode(), 1) << variable;
        return process.readAllStandardError();
    };
    // A plain file in place of a folder makes creating "file/pc" fail whatever the user's rights
    // are, even for root.
    pc_.write("file", "nothing can be made below it");
    EXPECT_TRUE(reasonFor("SIMULATED_PC", pc_.folder() / "file/pc").contains("can't write to its folder"));

    // The module is found, but the type it promises points to a file that doesn't exist, so
    // loading fails at this import.
    pc_.write("imports/QtQuick/Layouts/qmldir", "module QtQuick.Layouts\nRowLayout 6.0 Missing.qml\n");
    EXPECT_TRUE(reasonFor("QML_IMPORT_PATH", pc_.folder() / "imports").contains("windows can't be loaded"));

    // Only what is loaded after the first frame needs this module.
    pc_.write("late/QtMultimedia/qmldir", "module QtMultimedia\nVideoOutput 6.0 Missing.qml\n");
    const QString reason = reasonFor("QML_IMPORT_PATH", pc_.folder() / "late");
    EXPECT_TRUE(reason.contains(QRegularExpression("windows can't be loaded: .*qml")))
        << reason.toStdString();
}

/// Runs restarting_desktop, which must leave one new process behind.
void StartTest::comesBack(const QStringList& arguments) const {
    const auto old = start("restarting_desktop", arguments);
    // processId() is 0 before the process has started and again after it has ended, so the id must
    // be fetched in between.
    ASSERT_TRUE(old->waitForStarted(kPatience));
    const qint64 oldProcess = old->processId();
    ASSERT_TRUE(old->waitForFinished(kPatience));
    EXPECT_EQ(old->exitCode(), 0);
    // The second occurrence comes from the new process. It isn't a child of this test, so the log
    // is the one sign of its progress.
    ASSERT_TRUE(waitForLog("end load qml", 2)) << content("*.log").toStdString();

    EXPECT_TRUE(content("startup.ini").contains("close_window_type=0"));

    // Lines begin with "[time]  process thread ". Both processes log, perhaps into files of their own.
    static const QRegularExpression process(R"(^\[[^\]]+\] +(\d+) )", QRegularExpression::MultilineOption);
    const QString log = content("*.log");
    QSet<int> processes;
    for (const QRegularExpressionMatch& line : process.globalMatch(log))
        processes.insert(line.captured(1).toInt());
    processes.remove(int(oldProcess));
    EXPECT_EQ(processes.size(), 1);
    // No QProcess owns the new process, so it would outlive the test if it weren't ended by its
    // id. The count above is an EXPECT so that this also happens after a wrong number.
    for (const int id : processes)
        kill(id, SIGTERM);
}

TEST_F(StartTest, RestartsAfterTheOldProcessAndLosesNoSetting) {
    comesBack({});
}

TEST_F(StartTest, ComesBackWhenItIsStartedAgainWhileItEnds) {
    comesBack({"quit"});
}

}  // namespace
