#pragma once

#include <filesystem>
#include <optional>
#include <utility>

#include "media/hwaccel.h"
#include "media/result.h"

/// The hardware probe: tries the encoders of graphics cards in a process of its own, since a driver may crash
/// or hang.
namespace hwcodec {

/// The first argument of a program that is to work as the probe's worker.
inline constexpr const char* kProbeWorkerArgument = "--hwcodec-probe";

class ProbeMaster {
public:
    /// The folder gets one for the time of the probe.
    explicit ProbeMaster(std::filesystem::path baseFolder) : baseFolder_(std::move(baseFolder)) {}

    /// The whole probe; takes up to three minutes. On success the result is also the process's hint
    /// (HwaccelHintStore). `program` is the worker's program, the running one when empty.
    int Run(const std::filesystem::path& program = {});
    const std::optional<HwaccelHint>& GetResult() const { return result_; }

private:
    std::filesystem::path baseFolder_;
    std::optional<HwaccelHint> result_;
};

/// The worker: main() calls it before anything else when its first argument is kProbeWorkerArgument, and
/// returns what it returns.
int RunProbeWorkerMain(int count, char** arguments);

}  // namespace hwcodec
