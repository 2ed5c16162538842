#include "platform/system/machine.h"

#include <cstdio>
#include <fstream>

#include <unistd.h>

#include "platform/simulated/system/simulated_file.h"

namespace platform::machine {
namespace {

/// A desktop that can run every effect. Memory, processor and disks are those of the real machine.
constexpr const char* kOrdinaryPc = R"({
    "graphicsAdapters": [{"description": "NVIDIA GeForce RTX 3060", "vendorId": 4318, "deviceId": 9475,
                          "dedicatedBytes": 12884901888, "sharedBytes": 8589934592}],
    "cudaDevices": [{"name": "NVIDIA GeForce RTX 3060", "major": 8, "minor": 6}],
    "displayDrivers": [{"name": "NVIDIA GeForce RTX 3060", "version": "31.0.15.3699"}],
    "batteryFlag": 128,
    "osVersion": {"major": 10, "minor": 0, "build": 19045},
    "fileVersions": {"kernel32": "10.0.19045.0"},
    "elevated": false,
    "refusesElevation": false
})";

Processor realProcessor() {
    Processor processor;
    std::ifstream facts("/proc/cpuinfo");
    for (std::string line; std::getline(facts, line) && !line.empty();) {
        const std::string value = line.substr(std::min(line.size(), line.find(':') + 2));
        if (line.starts_with("vendor_id")) processor.vendor = value;
        if (line.starts_with("cpu family")) processor.family = std::atoi(value.c_str());
        if (line.starts_with("model\t")) processor.model = std::atoi(value.c_str());
    }
    return processor;
}

}  // namespace

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(GraphicsAdapter, description, vendorId, deviceId,
                                                dedicatedBytes, sharedBytes)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(CudaDevice, name, major, minor)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(DisplayDriver, name, version)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(Processor, vendor, family, model)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(OsVersion, major, minor, build)

std::optional<std::vector<GraphicsAdapter>> graphicsAdapters() {
    const Json adapters = simulatedFact("graphicsAdapters");
    if (adapters.is_null()) return std::nullopt;
    return simulatedFact<std::vector<GraphicsAdapter>>("graphicsAdapters");
}

std::vector<CudaDevice> cudaDevices() {
    return simulatedFact<std::vector<CudaDevice>>("cudaDevices");
}

std::vector<DisplayDriver> displayDrivers() {
    return simulatedFact<std::vector<DisplayDriver>>("displayDrivers");
}

Processor processor() {
    return simulatedFact("processor").is_null() ? realProcessor() : simulatedFact<Processor>("processor");
}

std::uint8_t batteryFlag() {
    return simulatedFact<std::uint8_t>("batteryFlag");
}

std::uint64_t memoryBytes() {
    if (!simulatedFact("memoryBytes").is_null()) return simulatedFact<std::uint64_t>("memoryBytes");
    return static_cast<std::uint64_t>(sysconf(_SC_PHYS_PAGES)) *
           static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
}

OsVersion osVersion() {
    return simulatedFact<OsVersion>("osVersion");
}

std::optional<std::array<std::uint16_t, 4>> fileVersion(const std::string& name) {
    Json versions = simulatedFact("fileVersions");
    const auto version = findMember(versions, name);
    if (version == versions.end() || !version->is_string()) return std::nullopt;
    std::array<std::uint16_t, 4> parts{};
    if (std::sscanf(version->get_ref<const std::string&>().c_str(), "%hu.%hu.%hu.%hu", &parts[0], &parts[1],
                    &parts[2], &parts[3]) != 4) {
        return std::nullopt;
    }
    return parts;
}

std::optional<std::uint64_t> freeDiskBytes(const std::filesystem::path& path) {
    if (!simulatedFact("freeDiskBytes").is_null()) return simulatedFact<std::uint64_t>("freeDiskBytes");
    std::error_code error;
    const std::filesystem::space_info space = std::filesystem::space(path, error);
    return error ? std::nullopt : std::optional<std::uint64_t>(space.available);
}

}  // namespace platform::machine

namespace platform {

Json simulatedFact(const char* name) {
    Json facts = Json::parse(machine::kOrdinaryPc);
    if (const auto changes = readSimulated("facts.json")) change(facts, *changes);
    const auto fact = findMember(facts, name);
    return fact == facts.end() ? Json() : *fact;
}

}  // namespace platform
