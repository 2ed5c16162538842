#pragma once

#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "platform/system/folders.h"
#include "platform/system/named_mutex.h"
#include "platform/system/process.h"
#include "vcam/frame_block.h"

/// Runs one of our programs to its end and returns its exit code; -1 when it doesn't start or end.
inline int runProgram(const std::string& name, std::vector<std::string> arguments) {
    auto process = platform::ChildProcess::start({platform::folders::program() / name, std::move(arguments)});
    int code = -1;
    if (process && process->wait(std::chrono::seconds(60), code) != platform::ProcessWait::Exited)
        process->kill();
    return code;
}

inline bool serviceRuns() {
    return platform::NamedMutex::open(korva::vcam::kServiceMutex).has_value();
}

/// The virtual camera, installed on the PC of the test's ScratchPc. The test program names it in CMake:
/// house_test(... NEEDS InstallVcam). At its end it waits for the service, which must not outlive its
/// clients.
struct InstalledVirtualCamera {
    InstalledVirtualCamera() { EXPECT_EQ(runProgram("InstallVcam", {"{install}"}), 1); }
    ~InstalledVirtualCamera() {
        for (int look = 0; look < 2000 && serviceRuns(); ++look)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_FALSE(serviceRuns());
    }
};
