/*
 * Gathers facts about the PC from the registry, a system library and the graphics adapters, and
 * puts them into words for reports. Each function asks the system anew and keeps nothing between
 * calls. A value that can't be read turns into an empty or substitute one, so a report can be
 * written regardless.
 */
#include "desktop/common/machine_facts.h"

#include "foundation/log.h"
#include "platform/system/machine.h"
#include "platform/system/registry.h"

namespace Webcam::Helper {
namespace {

using namespace platform;
using registry::Hive;

constexpr char kWindowsKey[] = "SOFTWARE/Microsoft/Windows NT/CurrentVersion";

/// The version of the system's own library; all 0 when it can't be read.
std::array<std::uint32_t, 4> windowsVersion() {
    std::array<std::uint32_t, 4> version{};
    if (const auto library = machine::fileVersion("kernel32"))
        std::copy(library->begin(), library->end(), version.begin());
    // The registry is asked only when version 10 comes without a revision: 10.0.19045.0 with a UBR
    // of 3803 becomes 10.0.19045.3803. If that can't be read, the revision stays 0.
    if (version[0] != 10 || version[3] != 0) return version;
    const auto revision = registry::readU32(Hive::LocalMachine, kWindowsKey, "UBR");
    if (const auto* number = std::get_if<std::uint32_t>(&revision)) version[3] = *number;
    return version;
}

}  // namespace

std::string GetCpuName() {
    const auto name = registry::readText(Hive::LocalMachine, "HARDWARE/DESCRIPTION/System/CentralProcessor/0",
                                         "ProcessorNameString", 1024);
    if (const auto* text = std::get_if<std::string>(&name)) return *text;
    // A missing key gives "Unknown"; when the text is missing for another reason, the name is
    // empty.
    return std::get<registry::Missing>(name) == registry::Missing::Key ? "Unknown" : "";
}

std::string GetOSVersion() {
    const auto [major, minor, build, revision] = windowsVersion();
    return qelog::StringPrintf("Windows %u.%u Build %u (revision: %u; 64bit)", major, minor, build, revision);
}

// Windows 11 also has the major version 10 and reads "Windows 10.0" here; only the build number in
// the long form tells them apart.
std::string GetOSVersionShort() {
    const auto version = windowsVersion();
    return qelog::StringPrintf("Windows %u.%u", version[0], version[1]);
}

std::string GetMachineGuid() {
    const auto guid =
        registry::readText(Hive::LocalMachine, "SOFTWARE/Microsoft/Cryptography", "MachineGuid", 512);
    const auto* const text = std::get_if<std::string>(&guid);
    return text ? *text : std::string();
}

float GetTotalMemoryMB() {
    // The shift drops a started MiB before the conversion: one byte less than 16384 MiB gives
    // 16383.
    return float(machine::memoryBytes() >> 20);
}

std::vector<std::string> GetGraphicsCards() {
    constexpr std::uint32_t microsoft = 0x1414, basicRenderer = 0x8C;
    const auto adapters = machine::graphicsAdapters();
    if (!adapters) {
        LOG_W() << "The graphics adapters can't be listed";
        return {};
    }
    std::vector<std::string> names;
    for (const machine::GraphicsAdapter& adapter : *adapters)
        if (!adapter.description.empty() &&
            !(adapter.vendorId == microsoft && adapter.deviceId == basicRenderer))
            names.push_back(adapter.description);
    return names;
}

// Nothing is filtered here, so the entries need not line up with those of GetGraphicsCards().
std::vector<std::string> GetGPUDriverVersion() {
    std::vector<std::string> drivers;
    for (const machine::DisplayDriver& driver : machine::displayDrivers())
        drivers.push_back(driver.name + ", driver version: " + driver.version);
    return drivers;
}

}  // namespace Webcam::Helper
