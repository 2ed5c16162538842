/*
 * Runs camctl as a child process on a simulated camera, ends its recording by a signal and checks
 * that the file still has pictures. It runs once with SIGTERM, which a program can handle, and
 * once with SIGKILL, which it cannot.
 */
#include <csignal>

#include <gtest/gtest.h>

#include "platform/system/process.h"
#include "recorded_file.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"

namespace {

using namespace std::chrono_literals;

class CamctlRecord : public testing::TestWithParam<int> {};

TEST_P(CamctlRecord, SavesUnderAnyNameHoweverItIsEnded) {
    const ScratchPc pc;
    const Camsim camera;
    // The colon is deliberate: code that opens URLs can take what stands before it for a scheme.
    // The bare name is passed, relative to the working folder.
    const std::filesystem::path file = pc.folder() / "call-12:30.mp4";
    auto camctl = platform::ChildProcess::start(
        {.program = platform::ownProgramFile().parent_path() / "camctl",
         .arguments = {"record", file.filename(), "--seconds", "600", "--size", "1280x720"},
         .workingFolder = pc.folder()});
    ASSERT_TRUE(camctl);
    int exitCode = -1;
    const auto hasPictures = [&] {
        return std::filesystem::exists(file) && std::filesystem::file_size(file) > 10'000;
    };
    // The wait is also the pause between two looks at the file. Any result but TimedOut means that
    // camctl ended too early, and the test fails with its exit code.
    while (!hasPictures())
        ASSERT_EQ(camctl->wait(50ms, exitCode), platform::ProcessWait::TimedOut) << exitCode;

    kill(static_cast<pid_t>(camctl->id()), GetParam());
    ASSERT_EQ(camctl->wait(30s, exitCode), platform::ProcessWait::Exited);
    // Success is reported after SIGTERM and must not be after SIGKILL.
    EXPECT_EQ(exitCode == 0, GetParam() == SIGTERM);
    EXPECT_FALSE(RecordedFile(file).pictures.empty());
}

INSTANTIATE_TEST_SUITE_P(Signals, CamctlRecord, testing::Values(SIGTERM, SIGKILL));

}  // namespace
