#pragma once

#include <filesystem>
#include <string>
#include <vector>

/// Which effects the graphics hardware of this PC can run. The hardware is asked once per process.
namespace Util {

/// Names of the graphics adapters as they are now, the primary one first.
std::vector<std::string> EnumerateAdapters();
/// The same, asked only once and logged then.
const std::vector<std::string>& GetCachedGPUNames();

struct GpuVendors {
    bool amd = false;
    bool nvidia = false;
    bool intel = false;  ///< Only kinds that are fast enough for effects.
};
GpuVendors DetectGpuVendors();

namespace SystemContex {

/// Whether a name has "amd" or "radeon" in it; the first such is logged.
[[nodiscard]] bool HasAmdGPU();

bool IsSupportBokeh();
bool IsSupport4kBokeh();
bool IsSupportChromaKey();
bool IsSupport4KChromaKey();

/// The frames a second that the blur must reach in its benchmark.
inline constexpr int kMinimumBokehFps = 15;

/// Where the blur benchmark's result lies. Its folder is created when missing.
[[nodiscard]] std::filesystem::path bokehTestFile();
/// Replaces that file: the two rates, and the adapters as they are now.
void WriteBokehTestResult(int fps4k, int fps1080);

/// What the blur benchmark has found, which counts where IsSupportBokeh says no.
struct BokehTestResult {
    bool support1080 = false;
    bool support4k = false;
};
BokehTestResult GetBokenSupportInfoFromBokehTestJsonFile(const std::filesystem::path& file);
/// The adapters of the machine on which the benchmark ran.
std::vector<std::string> GetGPUNameListFromBokehTestJsonFile(const std::filesystem::path& file);

}  // namespace SystemContex
}  // namespace Util
