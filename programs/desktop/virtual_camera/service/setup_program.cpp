/*
 * Runs the setup program without a console and turns its exit code into true or false. runAction()
 * waits in a single call that no request to stop can reach, while runHidden() waits in short steps
 * and kills the program when it is stopped or the limit has passed. Both look for the file first,
 * so a missing program is just a false.
 */
#include "desktop/virtual_camera/service/setup_program.h"

#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "platform/system/folders.h"
#include "platform/system/process.h"
#include "uvc/camera_list.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr int kSuccess = 1;  // The setup program's exit code, unlike that of most programs.
constexpr auto kVulkanLimit = 30s;
constexpr auto kBenchmarkLimit = 30min;

}  // namespace

bool IsVirtualCameraInstalled() {
    // The list itself isn't needed here. A negative result, for a listing that failed, counts as
    // not installed.
    std::vector<uvc::UVCCameraInfo> cameras;
    bool installed = false;
    return uvc::GetCameraList(cameras, installed) >= 0 && installed;
}

SetupProgram::SetupProgram() : SetupProgram(platform::folders::program() / "InstallVcam") {}

bool SetupProgram::RegisterCom() const {
    return runAction("{install}");
}

bool SetupProgram::UnregisterCom() const {
    return runAction("{uninstall}");
}

bool SetupProgram::PrepareModels(const std::stop_token& stop) const {
    return runHidden({}, kBenchmarkLimit, stop);
}

bool SetupProgram::ProcessBokehTest(const std::stop_token& stop) const {
    return runHidden({"{bokehTest}"}, kBenchmarkLimit, stop);
}

bool SetupProgram::SupportVulkan(const std::stop_token& stop) const {
    return runHidden({"{vulkan}"}, kVulkanLimit, stop);
}

bool SetupProgram::exists() const {
    LOG_I() << "install virtual camera path: " << text::toUtf8(file_);
    // With an error code the check doesn't throw, and a path that can't be examined counts as
    // missing.
    std::error_code ignored;
    return std::filesystem::exists(file_, ignored);
}

bool SetupProgram::runAction(const char* action) const {
    if (!exists()) return false;
    const platform::ProgramStart start{
        .program = file_, .arguments = {action}, .workingFolder = file_.parent_path(), .withConsole = false};
    LOG_I() << "workdir:" << text::toUtf8(start.workingFolder);
    LOG_I() << "command:" << text::toUtf8(file_);
    LOG_I() << "param:" << action;
    auto process = platform::ChildProcess::start(start);
    // 0 isn't the code for success here, so the run counts only if the program itself has ended
    // with 1.
    int exitCode = 0;
    return process && process->wait(-1ms, exitCode) == platform::ProcessWait::Exited && exitCode == kSuccess;
}

bool SetupProgram::runHidden(std::vector<std::string> arguments, std::chrono::seconds limit,
                             const std::stop_token& stop) const {
    constexpr auto kStep = 50ms;  // The wait for a program can't be cancelled.
    if (!exists()) return false;
    auto process = platform::ChildProcess::start(
        {.program = file_, .arguments = std::move(arguments), .withConsole = false});
    if (!process) {
        LOG_E() << "failed to create process";
        return false;
    }
    int exitCode = 0;
    const auto end = platform::clock::now() + limit;
    // The limit is checked between the steps, so a run may last about 50 ms longer than it, and a
    // request to stop is noticed within about the same time.
    while (!stop.stop_requested() && platform::clock::now() < end) {
        const platform::ProcessWait waited = process->wait(kStep, exitCode);
        // Any answer but a time-out settles the run, and a wait that went wrong gives false.
        if (waited != platform::ProcessWait::TimedOut)
            return waited == platform::ProcessWait::Exited && exitCode == kSuccess;
    }
    LOG_W() << "ending the setup program, which hasn't finished";
    process->kill();
    // Gives the killed program up to a second to be gone before the caller goes on; the result is
    // false in any case.
    std::ignore = process->wait(1s, exitCode);
    return false;
}

}  // namespace Webcam
