#include "platform/system/machine.h"

#include <algorithm>
#include <fstream>
#include <map>
#include <mutex>

#include <cpuid.h>
#include <sys/utsname.h>
#include <systemd/sd-id128.h>
#include <unistd.h>

#include "platform/linux/system/attribute.h"
#include "platform/linux/system/cuda_devices.h"
#include "platform/linux/system/kept_file.h"
#include "platform/linux/system/vulkan_adapters.h"
#include "platform/simulated/system/facts.h"

namespace platform::machine {
namespace {

Processor realProcessor() {
    Processor processor;
    std::ifstream facts("/proc/cpuinfo");
    for (std::string line; std::getline(facts, line) && !line.empty();) {
        const std::string value = line.substr(std::min(line.size(), line.find(':') + 2));
        if (line.starts_with("vendor_id")) processor.vendor = value;
        if (line.starts_with("model name")) processor.name = value;
        if (line.starts_with("cpu family")) processor.family = std::atoi(value.c_str());
        if (line.starts_with("model\t")) processor.model = std::atoi(value.c_str());
    }
    return processor;
}

InstructionSets realInstructionSets() {
    unsigned eax = 0, ebx = 0, ecx = 0, edx = 0;
    InstructionSets sets;
    if (__get_cpuid(1, &eax, &ebx, &ecx, &edx)) {
        sets = {.mmx = (edx & bit_MMX) != 0,
                .sse = (edx & bit_SSE) != 0,
                .sse2 = (edx & bit_SSE2) != 0,
                .sse3 = (ecx & bit_SSE3) != 0,
                .sse41 = (ecx & bit_SSE4_1) != 0,
                .sse42 = (ecx & bit_SSE4_2) != 0,
                .avx = (ecx & bit_AVX) != 0};
    }
    if (__get_cpuid_count(7, 0, &eax, &ebx, &ecx, &edx)) sets.avx2 = (ebx & bit_AVX2) != 0;
    return sets;
}

}  // namespace

NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(GraphicsAdapter, description, vendorId, dedicatedBytes,
                                                sharedBytes, isProcessor)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(CudaDevice, name, major, minor)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(DisplayDriver, name, version)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(Processor, name, vendor, family, model)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(InstructionSets, mmx, sse, sse2, sse3, sse41, sse42, avx,
                                                avx2)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(OperatingSystem, name, shortName, fullName)

namespace {

struct RealGraphics {
    std::string setup;  ///< The machine's drivers and cards when the lists were made.
    std::vector<GraphicsAdapter> adapters;
    std::vector<DisplayDriver> drivers;
};
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(RealGraphics, setup, adapters, drivers)

constexpr const char* kRememberedGraphics = "real_graphics.json";

RealGraphics rememberedGraphics() {
    try {
        return readJson(keptFile(kRememberedGraphics)).value_or(Json()).get<RealGraphics>();
    } catch (const Json::exception&) {
        return {};
    }
}

/// Asking the drivers would slow every start of every program, so their answer is remembered.
RealGraphics realGraphics() {
    static std::mutex asking;
    const std::lock_guard lock(asking);
    RealGraphics graphics{.setup = vulkanSetup()};
    if (RealGraphics known = rememberedGraphics(); known.setup == graphics.setup) return known;

    for (const auto& [adapter, driverVersion] : askVulkanForAdapters()) {
        graphics.adapters.push_back(adapter);
        graphics.drivers.push_back({.name = adapter.description, .version = driverVersion});
    }
    if (!graphics.adapters.empty())
        std::ignore = writeJson(keptFile(kRememberedGraphics), nlohmann::json(graphics));
    return graphics;
}

/// A wireless mouse has a battery too, and says that it is a device's.
bool realBattery() {
    std::error_code none;
    const std::filesystem::directory_iterator supplies("/sys/class/power_supply", none);
    return std::ranges::any_of(supplies, [](const auto& supply) {
        return readAttribute(supply.path() / "type") == "Battery" &&
               readAttribute(supply.path() / "scope") != "Device";
    });
}

OperatingSystem realSystem() {
    std::map<std::string, std::string> words;
    std::ifstream file("/etc/os-release");
    for (std::string line; std::getline(file, line);) {
        const std::size_t end = line.find('=');
        std::string value = end == std::string::npos ? "" : line.substr(end + 1);
        std::erase(value, '"');
        words[line.substr(0, end)] = value;
    }
    utsname kernel{};
    uname(&kernel);
    const std::string name = words["NAME"].empty() ? "Linux" : words["NAME"];
    return {.name = name,
            .shortName = name + " " + words["VERSION_ID"],
            .fullName = words["PRETTY_NAME"] + ", " + kernel.sysname + " " + kernel.release};
}

}  // namespace

std::optional<std::vector<GraphicsAdapter>> graphicsAdapters() {
    const Json fact = simulatedFact("graphicsAdapters");
    if (fact.is_null()) return realGraphics().adapters;
    if (!fact.is_array()) return std::nullopt;
    return simulatedFact<std::vector<GraphicsAdapter>>("graphicsAdapters");
}

bool hasGraphicsCard() {
    const auto adapters = graphicsAdapters();
    return adapters && !std::ranges::all_of(*adapters, &GraphicsAdapter::isProcessor);
}

std::vector<CudaDevice> cudaDevices() {
    return factOr("cudaDevices", askCudaForDevices);
}

std::vector<DisplayDriver> displayDrivers() {
    return factOr("displayDrivers", [] { return realGraphics().drivers; });
}

Processor processor() {
    return factOr("processor", realProcessor);
}

InstructionSets instructionSets() {
    return factOr("instructionSets", realInstructionSets);
}

bool hasBattery() {
    return factOr("hasBattery", realBattery);
}

std::uint64_t memoryBytes() {
    return factOr("memoryBytes", [] {
        return static_cast<std::uint64_t>(sysconf(_SC_PHYS_PAGES)) *
               static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
    });
}

OperatingSystem operatingSystem() {
    return factOr("operatingSystem", realSystem);
}

std::string installationId() {
    constexpr sd_id128_t kProgram =
        SD_ID128_MAKE(3e, 0b, 5d, 1f, 7c, 92, 4a, 68, 9d, 27, e1, 50, 8f, 36, c4, ba);
    sd_id128_t id{};
    if (sd_id128_get_machine_app_specific(kProgram, &id) < 0) return {};
    std::array<char, SD_ID128_UUID_STRING_MAX> text{};
    return sd_id128_to_uuid_string(id, text.data());
}

std::optional<std::uint64_t> freeDiskBytes(const std::filesystem::path& path) {
    if (!simulatedFact("freeDiskBytes").is_null()) return simulatedFact<std::uint64_t>("freeDiskBytes");
    std::error_code error;
    const std::filesystem::space_info space = std::filesystem::space(path, error);
    return error ? std::nullopt : std::optional<std::uint64_t>(space.available);
}

}  // namespace platform::machine
