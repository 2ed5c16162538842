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
};
/// All adapters, the primary one first; nothing when the system can't be asked.
std::optional<std::vector<GraphicsAdapter>> graphicsAdapters();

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
