#include <cstdlib>

#include "platform/simulated/system/facts.h"
#include "platform/system/process.h"
#include "platform/system/simulated_pc.h"

/// Only a PC that is named has programs that run as administrator: on Linux nothing of ours needs it. Being
/// root says nothing, since tests run as root. facts.json says how this PC's programs run, and a program that
/// was started as administrator finds it in its environment.
namespace platform {
namespace {

constexpr const char* kElevated = "SIMULATED_ELEVATED";

}  // namespace

bool isElevated() {
    return std::getenv(kElevated) || simulatedFact<bool>("elevated");
}

ElevatedRun runElevated(const ProgramStart& start, const ElevatedOptions& options, int* exitCode) {
    std::error_code missing;
    if (!simulatedPcIsNamed() || simulatedFact<bool>("refusesElevation") ||
        !std::filesystem::exists(start.program, missing)) {
        return ElevatedRun::Refused;
    }
    ProgramStart elevated{
        "/usr/bin/env", {std::string(kElevated) + "=1", start.program.string()}, start.workingFolder};
    elevated.arguments.insert(elevated.arguments.end(), start.arguments.begin(), start.arguments.end());
    if (!options.wait) return startDetached(elevated) ? ElevatedRun::Started : ElevatedRun::Refused;

    auto process = ChildProcess::start(elevated);
    int code = 0;
    if (!process || process->wait(std::chrono::milliseconds(-1), code) != ProcessWait::Exited) {
        return ElevatedRun::Refused;
    }
    if (exitCode) *exitCode = code;
    return ElevatedRun::Ended;
}

}  // namespace platform
