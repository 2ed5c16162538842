/*
 * Answers questions about the PC's hardware and system from facts: the built-in JSON, changed by
 * facts.json and put together anew for each question. When their fact is missing, processor,
 * instruction sets, memory and free disk space come from the real machine, while graphics adapters
 * and display drivers do so when their fact is the word "real". Those two come from Vulkan through
 * one record that is kept in a file and made again when the machine's setup changes.
 */
#include "platform/system/machine.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <mutex>

#include <cpuid.h>
#include <unistd.h>

#include "platform/linux/system/vulkan_adapters.h"
#include "platform/simulated/system/simulated_file.h"

namespace platform::machine {
namespace {

/// A desktop. Its graphics adapters, memory, processor and disks are those of the real machine.
constexpr const char* kOrdinaryPc = R"({
    "graphicsAdapters": "real",
    "cudaDevices": [{"name": "NVIDIA GeForce RTX 3060", "major": 8, "minor": 6}],
    "displayDrivers": "real",
    "batteryFlag": 128,
    "osVersion": {"major": 10, "minor": 0, "build": 19045},
    "fileVersions": {"kernel32": "10.0.19045.0"},
    "protectedWindows": 0,
    "elevated": false,
    "refusesElevation": false
})";

// Takes the first processor only: its block in /proc/cpuinfo ends at an empty line.
Processor realProcessor() {
    Processor processor;
    std::ifstream facts("/proc/cpuinfo");
    for (std::string line; std::getline(facts, line) && !line.empty();) {
        // The value starts two characters after the colon. A line that ends with its colon, such
        // as "power management:", has 17 characters and would give 18, at which substr throws; min
        // makes it 17 and the value empty.
        const std::string value = line.substr(std::min(line.size(), line.find(':') + 2));
        if (line.starts_with("vendor_id")) processor.vendor = value;
        if (line.starts_with("cpu family")) processor.family = std::atoi(value.c_str());
        // The tab keeps "model name" from being taken for the model number.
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
    // Comes after the assignment above, which sets the whole struct and so would reset avx2. A
    // leaf that the processor lacks leaves its flags unset.
    if (__get_cpuid_count(7, 0, &eax, &ebx, &ecx, &edx)) sets.avx2 = (ebx & bit_AVX2) != 0;
    return sets;
}

}  // namespace

// Members left out of the JSON keep their defaults, so facts.json needs to name only those that
// matter.
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(GraphicsAdapter, description, vendorId, deviceId,
                                                dedicatedBytes, sharedBytes, isProcessor)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(CudaDevice, name, major, minor)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(DisplayDriver, name, version)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(Processor, vendor, family, model)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(InstructionSets, mmx, sse, sse2, sse3, sse41, sse42, avx,
                                                avx2)
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(OsVersion, major, minor, build)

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
        return readSimulated(kRememberedGraphics).value_or(Json()).get<RealGraphics>();
    } catch (const Json::exception&) {
        return {};
    }
}

/// Asking the drivers would slow every start of every program, so their answer is kept in the PC's folder.
RealGraphics realGraphics() {
    // Threads wait here while one of them asks the drivers, and can then find its answer in the
    // file.
    static std::mutex asking;
    const std::lock_guard lock(asking);
    RealGraphics graphics{.setup = vulkanSetup()};
    if (RealGraphics known = rememberedGraphics(); known.setup == graphics.setup) return known;

    for (const auto& [adapter, driverVersion] : askVulkanForAdapters()) {
        graphics.adapters.push_back(adapter);
        // Both lists grow together, so a driver stands at the index of its adapter.
        graphics.drivers.push_back({.name = adapter.description, .version = driverVersion});
    }
    // An empty answer isn't kept, so it can't hide adapters that the drivers report later.
    if (!graphics.adapters.empty()) writeSimulated(kRememberedGraphics, nlohmann::json(graphics));
    return graphics;
}

}  // namespace

std::optional<std::vector<GraphicsAdapter>> graphicsAdapters() {
    const Json adapters = simulatedFact("graphicsAdapters");
    // Null in facts.json takes the fact away and leads here; an empty list there is an answer of
    // its own.
    if (adapters.is_null()) return std::nullopt;
    if (adapters == "real") return realGraphics().adapters;
    return simulatedFact<std::vector<GraphicsAdapter>>("graphicsAdapters");
}

bool hasGraphicsCard() {
    const auto adapters = graphicsAdapters();
    // all_of is true for an empty list, so a PC without adapters has no card, nor has one with
    // processors only.
    return adapters && !std::ranges::all_of(*adapters, &GraphicsAdapter::isProcessor);
}

std::vector<CudaDevice> cudaDevices() {
    return simulatedFact<std::vector<CudaDevice>>("cudaDevices");
}

std::vector<DisplayDriver> displayDrivers() {
    if (simulatedFact("displayDrivers") == "real") return realGraphics().drivers;
    return simulatedFact<std::vector<DisplayDriver>>("displayDrivers");
}

Processor processor() {
    return simulatedFact("processor").is_null() ? realProcessor() : simulatedFact<Processor>("processor");
}

InstructionSets instructionSets() {
    if (simulatedFact("instructionSets").is_null()) return realInstructionSets();
    return simulatedFact<InstructionSets>("instructionSets");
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
    // Finds the file's name in any case. A version needs all four numbers: "10.0.19045.0" gives
    // {10, 0, 19045, 0}, while "10.0" gives nothing.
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
    // A damaged file leaves the ordinary PC as it is. {"osVersion/build": 22000} changes the build
    // alone and keeps major 10 and minor 0; {"osVersion": null} removes the fact, and the result
    // is null.
    if (const auto changes = readSimulated("facts.json")) change(facts, *changes);
    const auto fact = findMember(facts, name);
    return fact == facts.end() ? Json() : *fact;
}

}  // namespace platform
