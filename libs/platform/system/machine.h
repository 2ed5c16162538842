#pragma once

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
    std::string name;    ///< As its maker sells it.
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

/// Whether it is a laptop.
bool hasBattery();

std::uint64_t memoryBytes();

/// The operating system in words for reports.
struct OperatingSystem {
    std::string name;       ///< "Debian GNU/Linux"
    std::string shortName;  ///< "Debian GNU/Linux 12"
    std::string fullName;   ///< "Debian GNU/Linux 12 (bookworm), Linux 6.1.0-18-amd64"
};
OperatingSystem operatingSystem();

/// Tells this installation of the system from all others, to our programs only. Empty when it has no
/// identity.
std::string installationId();

/// Free bytes of the volume that holds the path; nothing when it can't be told.
std::optional<std::uint64_t> freeDiskBytes(const std::filesystem::path& path);

}  // namespace platform::machine
