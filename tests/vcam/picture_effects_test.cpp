#include "support/picture_effects.h"

#include <gtest/gtest.h>

#include "support/scratch_pc.h"
#include "vcam/virtual_cam_param.h"

using namespace korva::vcam;

namespace {

const PictureEffects kEvery = everyPictureEffect();

PictureEffects after(const std::vector<CameraControl>& commands, PictureEffects applied) {
    for (const CameraControl& command : commands)
        applyCommand(command, applied);
    return applied;
}

}  // namespace

TEST(PictureEffects, EachHasItsOwnPlaceInTheParameterFile) {
    const ScratchPc pc;
    VirtualCamParam param;
    static_cast<PictureEffects&>(param) = kEvery;
    ASSERT_TRUE(WriteVirtualCamParams(pc.folder() / "params.json", {&param, 1}));
    const PictureEffects read = ReadVirtualCamParams(pc.folder() / "params.json")->at(0);
    EXPECT_EQ(read, kEvery);
}

TEST(PictureEffects, CommandsLeadTheServiceToEachAndBack) {
    EXPECT_EQ(after(commandsBetween({}, kEvery), {}), kEvery);
    EXPECT_FALSE(after(commandsBetween(kEvery, {}), kEvery).any());
    PictureEffects changed = kEvery;
    changed.beaty_template = "another";
    changed.beaty_strength = 7;
    EXPECT_EQ(after(commandsBetween(kEvery, changed), kEvery), changed);
    EXPECT_TRUE(commandsBetween(kEvery, kEvery).empty());
}
