/*
 * Checks that an address from services.ini counts only while the named mutex of the simulated
 * services exists.
 */
#include "foundation/services_file.h"

#include <gtest/gtest.h>

#include "platform/system/environment.h"
#include "platform/system/named_mutex.h"
#include "support/scratch_pc.h"

namespace {

TEST(ServicesFile, SimulatedAddressesCountOnAPcInUseOnlyWhileTheirServicesRun) {
    const ScratchPc pc;
    ASSERT_TRUE(platform::setEnvironmentVariable("SIMULATED_PC", ""));
    ASSERT_TRUE(platform::setEnvironmentVariable("XDG_RUNTIME_DIR", pc.folder().c_str()));
    const std::string help = "http://127.0.0.1:1";
    pc.write("korvel/services.ini", "[all]\nhelp=" + help + "\n");
    EXPECT_EQ(services_file::common("help"), "");
    {
        // The mutex lives until the end of this block. The same lookup is made before, during and
        // after, so an answer remembered from inside the block would fail the last check.
        const auto cloudsim = platform::NamedMutex::create(services_file::kSimulatedServices);
        EXPECT_EQ(services_file::common("help"), help);
    }
    EXPECT_EQ(services_file::common("help"), "");
}

}  // namespace
