/*
 * Checks that listing video inputs fails while no Camsim runs, gives its cameras in the order of
 * its arguments while it does, and fails again after its end.
 */
#include "support/camsim.h"

#include <gmock/gmock.h>

#include "platform/devices/video_input.h"
#include "support/scratch_pc.h"

using namespace platform;

TEST(Camsim, ListsItsCamerasAsLongAsItRuns) {
    ScratchPc pc;
    std::vector<VideoInputEntry> inputs;
    EXPECT_EQ(listVideoInputs(inputs), device_result::kFailed);
    Camsim camsim({"--camera", "4c05", "--camera", "4c02"});
    EXPECT_EQ(listVideoInputs(inputs), device_result::kOk);
    ASSERT_EQ(inputs.size(), 2u);
    EXPECT_EQ(inputs[0].friendlyName, "Korvel Ostrel 2C Pro");
    EXPECT_EQ(inputs[0].displayName,
              "@device:pnp:\\\\?\\usb#vid_2e1a&pid_4c05&mi_00#7&2b3c4d5e&0&0000#{65e8773d-8f56-11d0-a3b9-"
              "00a0c9223196}"
              "\\global");

    inputs.clear();
    // SIGKILL cannot be caught, so Camsim gets no chance to sign off.
    camsim.end(SIGKILL);
    EXPECT_EQ(listVideoInputs(inputs), device_result::kFailed);
}
