#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <stop_token>
#include <thread>

namespace korva::vcam {

/// What the graphics hardware of this PC can do for the effects.
struct Capabilities {
    bool amd_only = false;    ///< An AMD card, and none of NVIDIA.
    bool intel_only = false;  ///< Intel graphics that are fast enough, and no other card.
    bool bokeh_supported = false;
    bool bokeh_4k_supported = false;
    /// What the setup program's benchmark has found; read only where `bokeh_supported` is false.
    bool bench_1080_ok = false;
    bool bench_4k_ok = false;
    /// Vulkan works, and on a graphics card: where the processor only plays one, its own code is faster.
    bool vulkan_ok = false;
};

/// Asks the machine, which may take seconds. After a stop request the answer is worthless.
[[nodiscard]] Capabilities DetectCapabilities(std::stop_token stop);

/// Whether the setup program's test of Vulkan succeeds. It runs in a process of its own, since a driver may
/// crash or hang; when it takes too long, or a stop is requested, it is ended and the answer is no.
[[nodiscard]] bool DetectVulkanSupport(const std::filesystem::path& setupProgram, std::stop_token stop);

/// Runs a detection on a thread of its own, so that pictures without an effect needn't wait for it.
class CapabilityDetection {
public:
    using Detect = std::function<Capabilities(std::stop_token)>;

    /// Without a function the PC counts as one that can do nothing, and that is known at once.
    explicit CapabilityDetection(Detect detect);
    ~CapabilityDetection();

    /// Any thread.
    [[nodiscard]] bool done() const { return done_; }
    /// To be asked only when the detection is done.
    [[nodiscard]] const Capabilities& result() const { return result_; }
    /// Only when it is done, and on the thread that uses the result.
    void rereadBenchmark();

private:
    void run(const Detect& detect, std::stop_token stop);

    Capabilities result_;
    std::atomic<bool> done_;
    std::jthread thread_;
};

}  // namespace korva::vcam
