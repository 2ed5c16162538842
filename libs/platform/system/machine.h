#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

/// Facts of the machine that this program runs on.
namespace platform::machine {

struct GraphicsAdapter {
    std::string description;
    std::uint32_t vendorId = 0;
    std::uint32_t deviceId = 0;
    std::uint64_t dedicatedBytes = 0;
    std::uint64_t sharedBytes = 0;
    bool isProcessor = false;  ///< A driver that does a graphics card's work on the processor.
};
/// All adapters, the primary one first; nothing when the system can't be asked.
std::optional<std::vector<GraphicsAdapter>> graphicsAdapters();
/// False when there is no adapter, or only the processor itself: GPU work is then slower than plain code.
bool hasGraphicsCard();

struct CudaDevice {
    std::string name;
    int major = 0;
    int minor = 0;
};
/// Empty without a driver.
std::vector<CudaDevice> cudaDevices();

struct DisplayDriver {
    std::string name;
    std::string version;
};
std::vector<DisplayDriver> displayDrivers();

struct Processor {
    std::string vendor;  ///< As the processor gives it, for example "GenuineIntel".
    int family = 0;
    int model = 0;
};
Processor processor();

/// What the processor offers, whether or not the operating system lets programs use it.
struct InstructionSets {
    bool mmx = false;
    bool sse = false;
    bool sse2 = false;
    bool sse3 = false;
    bool sse41 = false;
    bool sse42 = false;
    bool avx = false;
    bool avx2 = false;
};
InstructionSets instructionSets();

inline constexpr std::uint8_t kNoBattery = 128;
std::uint8_t batteryFlag();

std::uint64_t memoryBytes();

struct OsVersion {
    std::uint32_t major = 0;
    std::uint32_t minor = 0;
    std::uint32_t build = 0;
};
OsVersion osVersion();

/// Four-part version of a system file such as a driver library.
std::optional<std::array<std::uint16_t, 4>> fileVersion(const std::string& name);

/// Free bytes of the volume that holds the path; nothing when it can't be told.
std::optional<std::uint64_t> freeDiskBytes(const std::filesystem::path& path);

}  // namespace platform::machine
