/*
 * Starts real programs through ChildProcess and startDetached and judges them by what they leave
 * behind: exit codes and files in the scratch folder. Further tests cover state that belongs to
 * the whole process, such as the umask, writing to a closed pipe and the dump written on a crash,
 * which happens in a forked child so that the test itself lives on. The last one speeds up the
 * program's clock and compares it with the real one.
 */
#include "platform/system/process.h"

#include <csignal>
#include <cstdio>
#include <fstream>
#include <regex>

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/system/answer_time.h"
#include "platform/system/crash_hook.h"
#include "platform/system/private_files.h"
#include "support/scratch_pc.h"

using namespace std::chrono_literals;
using namespace platform;

namespace {

// Gives an empty string for a file that cannot be opened. On a FIFO it blocks until a writer opens
// the other end and reads until the last writer has closed it.
std::string contentOf(const std::filesystem::path& file) {
    std::ifstream stream(file);
    return {std::istreambuf_iterator<char>(stream), {}};
}

class ProcessTest : public testing::Test {
protected:
    /// Exit code of the program.
    int run(const ProgramStart& start) {
        // A program that does not start, or has not ended after 60 s, fails the test here, so
        // callers need no check of their own.
        auto process = ChildProcess::start(start);
        int code = -1;
        EXPECT_TRUE(process && process->wait(60s, code) == ProcessWait::Exited);
        return code;
    }
    ScratchPc pc_;
};

TEST_F(ProcessTest, StartsWithExactlyItsArguments) {
    std::filesystem::create_directories(pc_.folder() / "wörk folder");
    // After the script, sh takes the next argument as $0, so "a b" is printed first. A bar follows
    // each argument: the empty last one shows as the second bar after $HOME, which has to arrive
    // unexpanded.
    const std::string script = "pwd > out; printf '%s|' \"$0\" \"$@\" >> out; exit 3";
    EXPECT_EQ(run({"/bin/sh", {"-c", script, "a b", "\"c\" $HOME", ""}, pc_.folder() / "wörk folder"}), 3);
    EXPECT_EQ(contentOf(pc_.folder() / "wörk folder/out"),
              (pc_.folder() / "wörk folder").string() + "\na b|\"c\" $HOME||");

    // Without its name in front, the first argument is what the program takes for its name.
    EXPECT_EQ(run({"/bin/sh",
                   {"1280", "-c", "test \"$(tr '\\0' ' ' < /proc/$$/cmdline | cut -d' ' -f1)\" = 1280"},
                   {},
                   false}),
              0);
}

TEST_F(ProcessTest, TellsWhatWentWrong) {
    EXPECT_FALSE(ChildProcess::start({"/missing/program"}));
    EXPECT_FALSE(ChildProcess::start({"/bin/true", {}, "/missing/folder"}));
    EXPECT_FALSE(startDetached({"/missing/program"}));
    EXPECT_NE(run({"/bin/sh", {"-c", "kill -TERM $$"}}), 0);

    auto process = ChildProcess::start({"/bin/sleep", {"1000"}});
    ASSERT_TRUE(process);
    int code = 0;
    EXPECT_EQ(process->wait(1ms, code), ProcessWait::TimedOut);
    process->kill();
    // The kill may take a moment to work, so a negative time must wait for the end and not report
    // a time-out.
    EXPECT_EQ(process->wait(-1ms, code), ProcessWait::Exited);
    EXPECT_NE(code, 0);
}

TEST_F(ProcessTest, KeepsItsFilesPrivateButNotThoseOfTheUsersOtherPrograms) {
    // The mask can be read only by setting another one, so it is put back at once.
    const mode_t usual = umask(0);
    umask(usual);
    keepNewFilesPrivate();
    pc_.write("mine", "x");
    using std::filesystem::perms;
    EXPECT_EQ(status(pc_.folder() / "mine").permissions(), perms::owner_read | perms::owner_write);

    // Nobody can wait for a detached program, but opening a FIFO for reading blocks until the
    // shell opens it for writing.
    ASSERT_EQ(mkfifo((pc_.folder() / "answer").c_str(), 0600), 0);
    ASSERT_TRUE(startDetached({"/bin/sh", {"-c", "umask > answer"}, pc_.folder()}));
    EXPECT_EQ(std::stoul(contentOf(pc_.folder() / "answer"), nullptr, 8), usual);
    umask(usual);
}

TEST_F(ProcessTest, WriteToNobodyOnlyFails) {
    std::FILE* nobody = popen("exec true", "w");
    ASSERT_TRUE(nobody);
    // Without a buffer each character is a write of its own, so the failure shows in fputc and not
    // at some later flush.
    std::setvbuf(nobody, nullptr, _IONBF, 0);
    while (std::fputc('x', nobody) != EOF)
        continue;  // Until the reader has gone.
    // This line is reached only if SIGPIPE does not end the test program first.
    EXPECT_EQ(errno, EPIPE);
    pclose(nobody);
}

using ProcessDeathTest = ProcessTest;

TEST_F(ProcessDeathTest, CrashLeavesOneDump) {
    // The "fast" style forks right here, so the child uses the same scratch folder as the parent
    // that looks for the dump.
    testing::GTEST_FLAG(death_test_style) = "fast";
    const auto dumps = pc_.folder() / "service_crashes";
    EXPECT_EXIT(
        {
            writeDumpOnCrash(dumps, "service");
            std::raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "Failed to create dump file.");

    // The first crash had no folder to write to, yet still ended by its own signal. From here on
    // the dump can be written.
    std::filesystem::create_directory(dumps);
    EXPECT_EXIT(
        {
            writeDumpOnCrash(dumps, "service");
            std::terminate();
        },
        testing::KilledBySignal(SIGABRT), "terminate called");
    const std::filesystem::directory_iterator dump(dumps);
    EXPECT_TRUE(std::regex_match(dump->path().filename().string(),
                                 std::regex("service_[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\\.dmp")));
    EXPECT_NE(contentOf(dump->path()).find("(ABRT)"), std::string::npos);
    EXPECT_NE(contentOf(dump->path()).find("test_platform"), std::string::npos);
    EXPECT_EQ(std::distance(begin(std::filesystem::directory_iterator(dumps)), {}), 1);
}

TEST(ClockTest, RunsFasterForATest) {
    const auto started = std::chrono::steady_clock::now();
    const auto before = clock::now();
    {
        const clock::Faster faster(10000);
        // At 10000 times the speed, 300 s pass in about 30 ms.
        EXPECT_TRUE(clock::sleep(300s));
        EXPECT_GE(clock::now() - before, 300s);
        EXPECT_GE(clock::onMachine(clock::forAnswer(15s)), 1s)
            << "another program needs it on a busy machine";
    }
    EXPECT_EQ(clock::forAnswer(15s), 15s);
    EXPECT_GE(clock::now() - before, 300s) << "time never goes back";
    EXPECT_LT(std::chrono::steady_clock::now() - started, 60s);

    // The clock has its usual speed again, so a sleep that overlooked the earlier stop request
    // would hold the test for five minutes.
    std::stop_source stop;
    stop.request_stop();
    EXPECT_FALSE(clock::sleep(300s, stop.get_token()));
}

}  // namespace
