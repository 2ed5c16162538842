/*
 * Finds out which effects this PC can carry, from its graphics vendors, the bokeh checks, a stored
 * benchmark and a Vulkan test in a child process. CapabilityDetection runs such a detection on its
 * own thread and publishes the answer through an atomic flag, which readers must see set before
 * they touch the result. A stop request ends the wait for the child process early and leaves the
 * flag unset.
 */
#include "service/stages/capabilities.h"

#include <chrono>
#include <exception>

#include "effects/system_contex.h"
#include "foundation/log.h"
#include "foundation/paths.h"
#include "platform/system/clock.h"
#include "platform/system/machine.h"
#include "platform/system/process.h"
#include "platform/system/thread_name.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;

constexpr auto kLongestVulkanTest = 10s;
constexpr int kVulkanWorks = 1;  // The test's exit code.

void LoadBenchmarkResult(Capabilities& can) {
    // Where bokeh is supported the two benchmark fields keep their values, so a reread changes
    // nothing there.
    if (can.bokeh_supported) return;
    const auto result =
        Util::SystemContex::GetBokenSupportInfoFromBokehTestJsonFile(Util::SystemContex::bokehTestFile());
    can.bench_1080_ok = result.support1080;
    can.bench_4k_ok = result.support4k;
}

}  // namespace

Capabilities DetectCapabilities(std::stop_token stop) {
    const Util::GpuVendors vendors = Util::DetectGpuVendors();
    // With AMD and Intel together only amd_only is set; with AMD and NVIDIA neither flag is.
    Capabilities can{.amd_only = vendors.amd && !vendors.nvidia,
                     .intel_only = vendors.intel && !vendors.amd && !vendors.nvidia,
                     .bokeh_supported = Util::SystemContex::IsSupportBokeh(),
                     .bokeh_4k_supported = Util::SystemContex::IsSupport4kBokeh()};
    LoadBenchmarkResult(can);
    can.vulkan_ok = DetectVulkanSupport(WinPathUtil::GetExecDirectory() / "InstallVcam", stop) &&
                    platform::machine::hasGraphicsCard();
    return can;
}

bool DetectVulkanSupport(const std::filesystem::path& setupProgram, std::stop_token stop) {
    // The overload with an error code doesn't throw, so a path that can't be examined counts as a
    // missing program.
    if (std::error_code ignored; !std::filesystem::exists(setupProgram, ignored)) return false;
    auto test = platform::ChildProcess::start(
        {.program = setupProgram, .arguments = {"{vulkan}"}, .workingFolder = setupProgram.parent_path()});
    if (!test) {
        LOG_E() << "failed to create process";
        return false;
    }
    int exitCode = 0;
    const auto end = platform::clock::now() + kLongestVulkanTest;
    while (!stop.stop_requested() && platform::clock::now() < end) {
        // Waiting in slices of 50 ms lets a stop request take effect soon, instead of after the
        // full ten seconds.
        const auto waited = test->wait(50ms, exitCode);
        if (waited != platform::ProcessWait::TimedOut)
            return waited == platform::ProcessWait::Exited && exitCode == kVulkanWorks;
    }
    if (!stop.stop_requested()) LOG_E() << "the Vulkan test doesn't end; going on without Vulkan";
    test->kill();
    test->wait(1s, exitCode);
    return false;
}

CapabilityDetection::CapabilityDetection(Detect detect) : done_(!detect) {
    if (!detect) return;
    // Started last, when the other members already exist, because the thread writes to them.
    thread_ = std::jthread([this, detect = std::move(detect)](std::stop_token stop) { run(detect, stop); });
}

CapabilityDetection::~CapabilityDetection() {
    // Assigning an empty thread requests a stop and joins, so the line below is logged after the
    // detection has ended.
    thread_ = {};
    LOG_I() << "capability_detect_thread exit";
}

void CapabilityDetection::rereadBenchmark() {
    LoadBenchmarkResult(result_);
}

void CapabilityDetection::run(const Detect& detect, std::stop_token stop) {
    platform::nameThisThread("capabilities");
    const auto start = std::chrono::steady_clock::now();
    try {
        result_ = detect(stop);
    } catch (const std::exception& error) {
        LOG_E() << "capability detection: " << error.what();
    }
    if (stop.stop_requested()) return;
    // Set after the result is written, so a thread that sees true also sees the whole result.
    // After an exception it is set too, with all capabilities still false.
    done_ = true;
    const std::chrono::duration<double, std::milli> cost = std::chrono::steady_clock::now() - start;
    LOG_I() << "capability detection cost : " << cost.count()
            << "; enable_support_gpu_mode : " << result_.bokeh_supported;
}

}  // namespace korva::vcam
