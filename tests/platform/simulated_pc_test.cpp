/*
 * Checks what the machine functions tell about a PC whose facts a test can replace. ScratchPc
 * gives each test its own folders, and a test writes pc/facts.json there; the next question has to
 * see the new facts, so a test can write the file several times. Facts that are not in the file
 * keep their ordinary answers. One test leaves the simulation and asks a driver library instead.
 */
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

#include "platform/system/folders.h"
#include "platform/system/machine.h"
#include "platform/system/process.h"
#include "platform/system/shader_cache.h"
#include "platform/system/shared_library.h"
#include "support/scratch_pc.h"

using namespace platform;

namespace {

class SimulatedPcTest : public testing::Test {
protected:
    ScratchPc pc_;
};

TEST_F(SimulatedPcTest, FactsChangeAnOrdinaryPc) {
    EXPECT_FALSE(machine::hasBattery());
    EXPECT_EQ(machine::cudaDevices().at(0).minor, 6);
    EXPECT_GT(machine::memoryBytes(), 0U);
    EXPECT_GT(machine::freeDiskBytes(pc_.folder()), 0U);
    // A folder that does not exist has no value, which is something else than 0 free bytes.
    EXPECT_FALSE(machine::freeDiskBytes(pc_.folder() / "missing"));

    pc_.write("pc/facts.json", R"({"graphicsAdapters": "unknown", "hasBattery": true, "memoryBytes": 5,
                                   "cudaDevices": [{"name": "A", "major": 7, "minor": 5}]})");
    // "unknown" means that the adapters could not be found out, so there is no list at all, not an
    // empty one.
    EXPECT_FALSE(machine::graphicsAdapters());
    EXPECT_TRUE(machine::hasBattery());
    EXPECT_EQ(machine::cudaDevices().at(0).minor, 5);
    EXPECT_EQ(machine::memoryBytes(), 5U);
}

TEST(RealPc, AsksNvidiasDriverForItsCards) {
    const ScratchPc pc;
    // Has to come after ScratchPc and before the question, which then goes to the driver's library
    // and not to the simulated cards.
    unsetenv("SIMULATED_PC");
    // The handle must live until cudaDevices has asked: the loader gives out a library that is
    // already loaded by its name, without searching the folders for it.
    const auto driver = SharedLibrary::open(folders::program() / "test_platform_files/libcuda.so.1");
    ASSERT_TRUE(driver) << "while it is loaded, it is found by its name";
    const auto cards = machine::cudaDevices();
    ASSERT_EQ(cards.size(), 1U);
    EXPECT_EQ(cards[0].name, "NVIDIA GeForce GT 710");
    EXPECT_EQ(cards[0].major, 3);
    EXPECT_EQ(cards[0].minor, 5);
}

TEST_F(SimulatedPcTest, AdaptersAreTheRealOnesAndAreAskedOnceForEachSetup) {
    const auto adapters = machine::graphicsAdapters().value();
    const auto software = std::ranges::find_if(adapters, &machine::GraphicsAdapter::isProcessor);
    ASSERT_NE(software, adapters.end()) << "Mesa's software driver is installed with the project";
    EXPECT_TRUE(software->description.starts_with("llvmpipe"));
    EXPECT_EQ(software->dedicatedBytes, 0U);
    EXPECT_EQ(machine::displayDrivers().at(0).name, adapters.at(0).description);

    // The answer is kept in this file. A description changed here and then returned shows that the
    // drivers were not asked a second time.
    const auto remembered = pc_.pc() / "real_graphics.json";
    auto known = nlohmann::json::parse(std::ifstream(remembered));
    known["adapters"][0]["description"] = "remembered";
    // The stream is a temporary, so the file is complete and closed before the next line reads it.
    std::ofstream(remembered) << known;
    EXPECT_EQ(machine::graphicsAdapters()->at(0).description, "remembered");

    // This variable tells the Vulkan loader which drivers to use. Changing it makes another setup,
    // for which the remembered adapters must not be given; with no driver the list is there but
    // empty.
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
    // The environment outlives the test, so the variable must not stay for the others.
    unsetenv(kOff);
}

TEST_F(SimulatedPcTest, TheProcessorIsNoGraphicsCard) {
    pc_.write("pc/facts.json", R"({"graphicsAdapters": [{"description": "A", "isProcessor": true}]})");
    EXPECT_FALSE(machine::hasGraphicsCard());
    // An adapter that says nothing of isProcessor counts as a card, also when a processor stands
    // before it in the list.
    pc_.write("pc/facts.json", R"({"graphicsAdapters": [{"isProcessor": true}, {"description": "B"}]})");
    EXPECT_TRUE(machine::hasGraphicsCard());
}

TEST_F(SimulatedPcTest, DamagedFilesAreToldAndIgnored) {
    testing::internal::CaptureStderr();
    // The text breaks off, so even the battery that can still be read from it must not count.
    pc_.write("pc/facts.json", R"({"hasBattery": true, )");
    EXPECT_FALSE(machine::hasBattery());
    // This is whole JSON with a wrong type in one fact, which must be named in the message and
    // give an empty list.
    pc_.write("pc/facts.json", R"({"cudaDevices": 5})");
    EXPECT_TRUE(machine::cudaDevices().empty());
    const std::string told = testing::internal::GetCapturedStderr();
    for (const char* file : {"facts.json is ignored", "cudaDevices"}) {
        EXPECT_NE(told.find(file), std::string::npos) << file;
    }
}

TEST_F(SimulatedPcTest, FoldersAreTheUsers) {
    EXPECT_EQ(folders::localAppData(), pc_.home() / ".local/share");
    EXPECT_EQ(folders::program(), ownProgramFile().parent_path());
    EXPECT_EQ(ownProgramFile().filename(), "test_platform");
}

}  // namespace
