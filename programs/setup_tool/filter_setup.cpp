#include "setup_tool/filter_setup.h"

#include <iostream>
#include <optional>
#include <vector>

#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/filter/registration.h"
#include "platform/system/process.h"

namespace korva::vcam {
namespace {

constexpr std::chrono::seconds kToolTime{30};

/// What the console is told, in the numbers of the system's starter: above 31 means that the tool runs.
constexpr int kStarted = 33;
constexpr int kNotFound = 2;

std::optional<platform::ChildProcess> startTool(std::vector<std::string> words,
                                                const std::filesystem::path& library) {
    const std::filesystem::path tool = platform::filter::registrationTool();
    const std::string file = text::toUtf8(library);
    std::cout << file << '\n' << text::toUtf8(tool);
    for (const std::string& word : words)
        std::cout << ' ' << word;
    std::cout << " \"" << file << '"' << std::endl;
    words.push_back(file);
    auto process = platform::ChildProcess::start({.program = tool, .arguments = std::move(words)});
    std::cout << (process ? kStarted : kNotFound) << std::endl;
    return process;
}

/// It waits, since the desktop program looks for the device as soon as this program has ended.
void runTools(const std::vector<std::string>& switches) {
    const std::filesystem::path builds = WinPathUtil::GetExecDirectory() / "VcamClient";
    std::vector<platform::ChildProcess> tools;
    for (const char* build : {"X64", "X86"}) {
        if (auto tool = startTool(switches, builds / build / "VcamClient.dll"))
            tools.push_back(std::move(*tool));
    }
    int exitCode = 0;
    for (platform::ChildProcess& tool : tools)
        tool.wait(kToolTime, exitCode);
}

}  // namespace

void InstallFilter() {
    runTools({"/s"});
}

void UninstallFilter() {
    runTools({"/s", "/u"});
}

}  // namespace korva::vcam
