#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include "platform/system/firewall.h"
#include "platform/system/folders.h"
#include "platform/system/machine.h"
#include "platform/system/process.h"
#include "platform/system/registry.h"
#include "platform/system/shader_cache.h"
#include "support/scratch_pc.h"

using namespace platform;

namespace {

class SimulatedPcTest : public testing::Test {
protected:
    ScratchPc pc_;
};

TEST_F(SimulatedPcTest, FactsChangeAnOrdinaryPc) {
    EXPECT_EQ(machine::batteryFlag(), machine::kNoBattery);
    EXPECT_GT(machine::memoryBytes(), 0U);
    EXPECT_GT(machine::freeDiskBytes(pc_.folder()), 0U);
    EXPECT_FALSE(machine::freeDiskBytes(pc_.folder() / "missing"));
    EXPECT_FALSE(machine::processor().vendor.empty());

    pc_.write("pc/facts.json",
              R"({"graphicsAdapters": null, "cudaDevices": [{"name": "A", "major": 7, "minor": 5}],
        "batteryFlag": 1, "osVersion/build": 17134, "fileVersions": {"NvCuda.dll": "31.0.15.3699"}, "memoryBytes": 5})");
    EXPECT_FALSE(machine::graphicsAdapters());
    EXPECT_EQ(machine::cudaDevices().at(0).minor, 5);
    EXPECT_EQ(machine::batteryFlag(), 1);
    EXPECT_EQ(machine::osVersion().major, 10U);
    EXPECT_EQ(machine::osVersion().build, 17134U);
    EXPECT_EQ(machine::fileVersion("nvcuda.dll"), (std::array<std::uint16_t, 4>{31, 0, 15, 3699}));
    EXPECT_FALSE(machine::fileVersion("other.dll"));
    EXPECT_EQ(machine::memoryBytes(), 5U);
}

TEST_F(SimulatedPcTest, AdaptersAreTheRealOnesAndAreAskedOnceForEachSetup) {
    const auto adapters = machine::graphicsAdapters().value();
    const auto software = std::ranges::find_if(adapters, &machine::GraphicsAdapter::isProcessor);
    ASSERT_NE(software, adapters.end()) << "Mesa's software driver is installed with the project";
    EXPECT_TRUE(software->description.starts_with("llvmpipe"));
    EXPECT_EQ(software->dedicatedBytes, 0U);
    EXPECT_EQ(machine::displayDrivers().at(0).name, adapters.at(0).description);

    const auto remembered = pc_.pc() / "real_graphics.json";
    auto known = nlohmann::json::parse(std::ifstream(remembered));
    known["adapters"][0]["description"] = "remembered";
    std::ofstream(remembered) << known;
    EXPECT_EQ(machine::graphicsAdapters()->at(0).description, "remembered");

    setenv("VK_DRIVER_FILES", "/missing.json", 1);
    EXPECT_TRUE(machine::graphicsAdapters()->empty());
    EXPECT_FALSE(machine::hasGraphicsCard());
    unsetenv("VK_DRIVER_FILES");
}

TEST_F(SimulatedPcTest, ShadersAreStoredOnlyWhereTheDiskHasRoom) {
    constexpr char kOff[] = "MESA_SHADER_CACHE_DISABLE";
    guardShaderCache();
    EXPECT_FALSE(std::getenv(kOff));
    pc_.write("pc/facts.json", R"({"freeDiskBytes": 4096})");
    guardShaderCache();
    EXPECT_STREQ(std::getenv(kOff), "true");
    unsetenv(kOff);
}

TEST_F(SimulatedPcTest, TheProcessorIsNoGraphicsCard) {
    pc_.write("pc/facts.json", R"({"graphicsAdapters": [{"description": "A", "isProcessor": true}]})");
    EXPECT_FALSE(machine::hasGraphicsCard());
    pc_.write("pc/facts.json", R"({"graphicsAdapters": [{"isProcessor": true}, {"description": "B"}]})");
    EXPECT_TRUE(machine::hasGraphicsCard());
}

TEST_F(SimulatedPcTest, DamagedFilesAreToldAndIgnored) {
    testing::internal::CaptureStderr();
    pc_.write("pc/facts.json", R"({"batteryFlag": 1, )");
    EXPECT_EQ(machine::batteryFlag(), machine::kNoBattery);
    pc_.write("pc/facts.json", R"({"cudaDevices": 5})");
    EXPECT_TRUE(machine::cudaDevices().empty());
    pc_.write("pc/firewall.json", R"([{"name": 5}])");
    EXPECT_FALSE(firewall::find("OstrelZeruzezera"));
    const std::string told = testing::internal::GetCapturedStderr();
    for (const char* file : {"facts.json is ignored", "cudaDevices", "firewall.json"}) {
        EXPECT_NE(told.find(file), std::string::npos) << file;
    }
}

TEST_F(SimulatedPcTest, RegistryTellsWhatIsMissing) {
    using namespace platform::registry;
    pc_.write("pc/registry.json", R"({"HKEY_CURRENT_USER": {"Software\\Test": 1, "software/Test": {
        "Word": "Allow", "Number": 7, "Long": 9007199254740993, "NonPackaged/C:#Tools#app.exe": {"LastUsedTimeStop": 0}}}})");
    const auto hive = Hive::CurrentUser;
    EXPECT_EQ(readText(hive, "SOFTWARE\\test", "word", 6), Read<std::string>("Allow"));
    EXPECT_EQ(readText(hive, "Software/Test", "Word", 5), Read<std::string>(Missing::Room));
    EXPECT_EQ(readText(hive, "Software/Test", "Other", 6), Read<std::string>(Missing::Value));
    EXPECT_EQ(readText(hive, "Software/Other", "Word", 6), Read<std::string>(Missing::Key));
    EXPECT_EQ(readU32(hive, "Software/Test", "Number"), Read<std::uint32_t>(7U));
    EXPECT_EQ(readI64(hive, "Software/Test", "Long"), Read<std::int64_t>(9007199254740993));
    EXPECT_EQ(listValuePaths(hive, "Software/Test"),
              Read<std::vector<std::string>>(std::vector<std::string>{
                  "Word", "Number", "Long", "NonPackaged/C:#Tools#app.exe/LastUsedTimeStop"}));
}

TEST_F(SimulatedPcTest, AdministratorReplacesTheFirewallRule) {
    EXPECT_FALSE(isElevated());
    EXPECT_FALSE(firewall::setInboundAllow("OstrelZeruzezera", "/new/program"));
    EXPECT_FALSE(firewall::find("OstrelZeruzezera"));

    pc_.write("pc/facts.json", R"({"elevated": true})");
    pc_.write("pc/firewall.json", R"([
        {"name": "OstrelZeruzezera", "program": "/old/program", "enabled": true, "allow": true},
        {"name": "other", "program": "/other", "enabled": false, "allow": false},
        {"name": "OstrelZeruzezera", "program": "/older/program", "enabled": true, "allow": true}])");
    EXPECT_TRUE(firewall::setInboundAllow("OstrelZeruzezera", "/new/program"));
    EXPECT_TRUE(firewall::samePath(firewall::find("OstrelZeruzezera")->program, "/New/Program"));
    EXPECT_FALSE(firewall::find("other")->allow);
}

TEST_F(SimulatedPcTest, UserDecidesWhatRunsAsAdministrator) {
    const ProgramStart start{"/bin/sh", {"-c", "exit ${SIMULATED_ELEVATED:-7}"}};
    int code = -1;
    EXPECT_EQ(runElevated(start, {.wait = true}, &code), ElevatedRun::Ended);
    EXPECT_EQ(code, 1);
    EXPECT_EQ(runElevated({"/missing"}, {.wait = true}, &code), ElevatedRun::Refused);
    pc_.write("pc/facts.json", R"({"refusesElevation": true})");
    EXPECT_EQ(runElevated(start, {.wait = true}, &code), ElevatedRun::Refused);
}

TEST_F(SimulatedPcTest, FoldersAreTheUsers) {
    EXPECT_EQ(folders::localAppData(), pc_.home() / ".local/share");
    EXPECT_EQ(folders::program(), ownProgramFile().parent_path());
    EXPECT_EQ(ownProgramFile().filename(), "test_platform");
}

}  // namespace
