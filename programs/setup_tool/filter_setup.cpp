#include "setup_tool/filter_setup.h"

#include <iostream>
#include <optional>
#include <vector>

#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/devices/loopback_camera.h"
#include "platform/filter/registration.h"
#include "platform/system/process.h"
#include "vcam/feeder_control.h"
#include "vcam/virtual_camera_mode.h"

namespace korva::vcam {
namespace {

constexpr std::chrono::seconds kToolTime{30};

/// What the console is told, in the numbers of the system's starter: above 31 means that the tool runs.
constexpr int kStarted = 33;
constexpr int kNotFound = 2;

/// Nothing when the tool couldn't be started.
using Tool = std::optional<platform::ChildProcess>;

Tool startTool(std::vector<std::string> words, const std::filesystem::path& library) {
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

Tool RegisterFilterDll(const std::filesystem::path& library) {
    return startTool({"/s"}, library);
}

Tool UnregisterFilterDll(const std::filesystem::path& library) {
    return startTool({"/s", "/u"}, library);
}

/// It waits, since the desktop program looks for the device as soon as this program has ended.
void runTools(Tool (*start)(const std::filesystem::path& library)) {
    const std::filesystem::path builds = WinPathUtil::GetExecDirectory() / "VcamClient";
    std::vector<platform::ChildProcess> tools;
    for (const char* build : {"X64", "X86"}) {
        if (auto tool = start(builds / build / "VcamClient.dll")) tools.push_back(std::move(*tool));
    }
    int exitCode = 0;
    for (platform::ChildProcess& tool : tools)
        tool.wait(kToolTime, exitCode);
}

}  // namespace

void InstallFilter() {
    using State = platform::LoopbackCamera::State;
    runTools(RegisterFilterDll);
    const State loopback = platform::LoopbackCamera::state(kVirtualCameraName);
    if (loopback != State::NotNeeded) feeder::install();
    if (loopback != State::NotNeeded && loopback != State::Present)
        std::cout << feeder::kWhatToInstall << std::endl;
}

void UninstallFilter() {
    if (platform::LoopbackCamera::state(kVirtualCameraName) != platform::LoopbackCamera::State::NotNeeded)
        feeder::uninstall();
    runTools(UnregisterFilterDll);
}

}  // namespace korva::vcam
