/*
 * Checks the log by writing through its macros and reading the log file back, or by capturing
 * stderr where no file can be opened. Each test opens its own file in a ScratchPc before it logs.
 * The tests cover the form of a line, what replaces the home folder, appending, bad paths, whole
 * lines from several threads, the filter for repeated lines and the failed check that ends the
 * process.
 */
#include "foundation/log.h"

#include <fstream>
#include <map>
#include <regex>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "foundation/log_repeats.h"
#include "support/scratch_pc.h"

namespace {

std::vector<std::string> linesOf(const std::filesystem::path& file) {
    std::ifstream stream(file);
    std::vector<std::string> lines;
    for (std::string line; std::getline(stream, line);)
        lines.push_back(line);
    return lines;
}

class LogTest : public testing::Test {
protected:
    ScratchPc pc_;
    std::filesystem::path file_ = pc_.folder() / "log ü.log";
};

TEST_F(LogTest, LineHasItsDocumentedForm) {
    qelog::OpenLogFile(file_.string(), false);
    // Both null pointers must come out as "null" instead of being followed. std::hex stays in
    // force once streamed, so 255 is expected as ff, while the numbers before it are decimal.
    const char* missing = nullptr;
    std::ios_base& (*noManipulator)(std::ios_base&) = nullptr;
    qelog::LogMessage("C:\\source\\main.cc", 57, qelog::Level::Warning)
        << "cost: " << 35 << " ms " << true << ' ' << 1.5 << ' ' << std::hex << 255 << ' ' << missing << ' '
        << noManipulator;
    qelog::LogMessage("source/main.cc", 12345, qelog::Level::Verbose) << std::string(5000, 'x');

    const auto lines = linesOf(file_);
    ASSERT_EQ(lines.size(), 2U);
    EXPECT_TRUE(std::regex_match(
        lines[0],
        std::regex(
            R"(\[\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\]  \d+ \d+ W main\.cc:0057:  cost: 35 ms 1 1\.5 ff null null)")))
        << lines[0];
    EXPECT_NE(lines[1].find(" V source/main.cc:12345:  xxx"), std::string::npos);
    EXPECT_TRUE(lines[1].ends_with(std::string(5000, 'x')));
}

TEST_F(LogTest, DoesNotNameTheUsersFolder) {
    qelog::OpenLogFile(file_.string(), false);
    const std::string home = pc_.home();
    // Home is shortened to ~ when it stands alone or a slash follows. With "2" behind it, the same
    // text begins the name of another folder, so it has to stay whole.
    LOG_I() << home << ", file://" << home << "/a.mp4 and " << home << "2/b.mp4";
    EXPECT_TRUE(linesOf(file_).at(0).ends_with(":  ~, file://~/a.mp4 and " + home + "2/b.mp4"));
}

TEST_F(LogTest, FileKeepsItsContentOnlyWhenAsked) {
    pc_.write("log ü.log", "before\n");
    qelog::OpenLogFile(file_.string(), true);
    LOG_I() << "one";
    EXPECT_EQ(linesOf(file_).size(), 2U);
    qelog::OpenLogFile(file_.string(), false);
    LOG_I() << "two";
    EXPECT_EQ(linesOf(file_).size(), 1U);
}

TEST_F(LogTest, RefusesWhatIsNoPath) {
    testing::internal::CaptureStderr();
    // The first two paths fail at conversion, one by its length of 1024 and one as invalid UTF-8.
    // The folder converts but can't be opened as a file, hence the different third message.
    qelog::OpenLogFile(std::string(1024, 'a'), true);
    qelog::OpenLogFile("\xFF", true);
    qelog::OpenLogFile(pc_.folder().string(), true);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "qelog: failed to convert path to wchar_t array ........\n"
              "qelog: failed to convert path to wchar_t array ........\n"
              " open log file err........\n");
}

TEST_F(LogTest, ThreadsWriteWholeLines) {
    constexpr int kThreads = 8;
    constexpr int kLines = 100'000;
    qelog::OpenLogFile(file_.string(), false);
    testing::internal::CaptureStdout();
    {
        // The jthreads join when the vector is destroyed at the end of this block, so the file is
        // read only after the last line was logged.
        std::vector<std::jthread> threads;
        for (int thread = 0; thread < kThreads; ++thread) {
            threads.emplace_back([thread] {
                for (int i = 0; i < kLines; ++i)
                    LOG_I() << "thread " << thread << " line " << i << " end";
            });
        }
    }
    testing::internal::GetCapturedStdout();

    const std::regex form(
        R"(\[\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\]  \d+ \d+ I log_test\.cpp:\d{4}:  thread (\d) line (\d+) end)");
    std::map<int, int> next;
    for (const std::string& line : linesOf(file_)) {
        const std::size_t message = line.find("thread ");
        ASSERT_NE(message, std::string::npos) << line;
        const int thread = line[message + 7] - '0';
        const int number = std::stoi(line.substr(message + 14));
        // The map starts each thread at 0, so a lost, doubled or swapped line of a thread fails
        // here. Lines of different threads may mix freely.
        ASSERT_EQ(number, next[thread]++) << line;
        if (number % 1000 == 0) {
            ASSERT_TRUE(std::regex_match(line, form)) << line;
        }
    }
    ASSERT_EQ(next.size(), static_cast<std::size_t>(kThreads));
    for (const auto& [thread, count] : next)
        EXPECT_EQ(count, kLines) << thread;
}

TEST_F(LogTest, WritesTheLinesOfEachFrameOnceInTenSeconds) {
    qelog::OpenLogFile(file_.string(), false);
    qelog::RepeatFilter repeats;
    const auto frames = [&](int count) {
        for (int frame = 0; frame < count; ++frame) {
            const qelog::RepeatFilter::Round round(repeats);
            LOG_E() << "failed after " << frame * 1.5 << " ms";
            if (frame % 2 == 1) LOG_RARELY(LOG_I()) << "most frames";
            if (frame % 50 == 10) LOG_I() << "news";
        }
    };
    // Four lines remain of 100 frames: "failed after" once although its number changes, "most
    // frames" once, and "news" twice, at frames 10 and 60. After the pause, ten frames add the
    // first two again and never reach "news", which makes six.
    frames(100);
    EXPECT_EQ(linesOf(file_).size(), 4U);
    {
        const platform::clock::Faster faster(1000);
        platform::clock::sleep(qelog::kRepeatPause);
    }
    frames(10);
    EXPECT_EQ(linesOf(file_).size(), 6U);
}

using LogDeathTest = LogTest;

// EXPECT_EXIT runs the statement in a child process and matches the pattern against its stderr.
// GoogleTest runs suites whose names end in DeathTest first, before other tests start threads.
TEST_F(LogDeathTest, FailedCheckEndsTheProcess) {
    const void* frame = nullptr;
    EXPECT_EXIT(
        LOG_CHECK(frame != nullptr) << "alloc frame nullptr", testing::KilledBySignal(SIGABRT),
        R"(E log_test\.cpp:[0-9]{4}:  \[Check failed \(frame != nullptr\) log_test\.cpp:[0-9]+\]alloc frame nullptr)");
}

}  // namespace
