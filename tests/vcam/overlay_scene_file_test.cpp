#include "vcam/overlay_scene_file.h"

#include <fstream>

#include <gtest/gtest.h>

#include "support/scratch_pc.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;

TEST(OverlaySceneFile, HasAFileForEachShapeOfThePicture) {
    const struct {
        int width, height;
        const char* aspect;
    } cases[] = {{1920, 1080, "16_9"}, {2560, 1080, "16_9"}, {1080, 1920, "9_16"}, {1088, 1920, "9_16"},
                 {736, 1280, "9_16"},  {2176, 3840, "9_16"}, {1920, 1440, "4_3"},  {480, 640, "3_4"}};
    for (const auto& one : cases)
        EXPECT_EQ(GetOverlayAspectName(one.width, one.height), one.aspect) << one.width;

    EXPECT_EQ(OverlaySceneFile("ABC123", "16_9").filename(), "ABC123_overlay_scene.pb");
    EXPECT_EQ(OverlaySceneFile("ABC123", "9_16").filename(), "ABC123_overlay_scene_9_16.pb");
    EXPECT_EQ(OverlaySceneFile("ABC123", "9_16").parent_path().filename(), "overlay");
    EXPECT_TRUE(OverlaySceneFile("", "16_9").empty());
    EXPECT_EQ(OverlaySceneFile("../a\\b:c-1", "16_9").filename(), "_._a_b_c-1_overlay_scene.pb");
}

TEST(OverlaySceneFile, SurvivesWritingAndTellsDamage) {
    const ScratchPc pc;
    const auto file = OverlaySceneFile("SN1", "16_9");
    OverlayScene scene;
    EXPECT_EQ(ReadOverlayScene(file, scene), OverlaySceneRead::NoFile);

    scene.set_enabled(true);
    ASSERT_TRUE(WriteOverlayScene(file, scene));
    OverlayScene read;
    EXPECT_EQ(ReadOverlayScene(file, read), OverlaySceneRead::Ok);
    EXPECT_TRUE(read.enabled());

    scene.add_items()->set_id(1);  // All other required fields are missing.
    ASSERT_TRUE(WriteOverlayScene(file, scene));
    EXPECT_EQ(ReadOverlayScene(file, read), OverlaySceneRead::Damaged);
    std::ofstream(file) << "no scene";
    EXPECT_EQ(ReadOverlayScene(file, read), OverlaySceneRead::Damaged);
}
