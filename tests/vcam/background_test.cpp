/*
 * Checks that a background comes back unchanged after being stored in a camera's entry, and which
 * one is read when the entry names several. `storeBackground` spreads a `Background` over the
 * flags and paths of a `VirtualCamParam`, and `backgroundOf` gathers it again. Since the entry can
 * hold traces of several kinds at once, the order in which they count decides the result.
 */
#include "vcam/background.h"

#include <gtest/gtest.h>

#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;

namespace {

TEST(Background, SurvivesTheEntryOfACamera) {
    Background background{.blurMode = kProBlur,
                          .strength = 33,
                          .spot = true,
                          .file = "beach.png",
                          .key = {.keyColor = "#0000ff", .similarity = 1, .smoothness = 2, .spill = 3}};
    // One entry serves all rows without being reset, so each kind must win over what the earlier
    // ones left behind.
    VirtualCamParam param;
    for (const auto& [kind, file, hides] : {std::tuple{USE_BACKGROUND_REPLACE_IMAGE, "beach.png", true},
                                            {USE_BACKGROUND_BLUR, "beach.png", true},
                                            {USE_CHROMA_KEY, "waves.mp4", true},
                                            {USE_BACKGROUND_REPLACE_VIDEO, "waves.mp4", true},
                                            {USE_CHROMA_KEY, "beach.png", true},
                                            {USE_NORMAL, "beach.png", false}}) {
        background.kind = kind;
        background.file = file;
        storeBackground(background, param);
        EXPECT_EQ(backgroundOf(param), background) << ControlType_Name(kind);
        EXPECT_EQ(background.hidesRoom(), hides) << ControlType_Name(kind);
        EXPECT_EQ(param.use_virtual_param, !hides);
    }
    // The strength went to the field of the chosen blur mode.
    EXPECT_EQ(param.blur_radius_pro, 33);
    EXPECT_EQ(param.blur_radius, VirtualCamParam().blur_radius) << "each mode has its own strength";
    EXPECT_TRUE(param.chromaKeyEnabled) << "the screen is still there";

    const VirtualCamParam before = param;
    // This kind is no background, so storing it must leave the whole entry as it was.
    background.kind = USE_SMART_WHITEBOARD;
    storeBackground(background, param);
    EXPECT_EQ(param, before);
}

TEST(Background, IsTheLastOfSeveralThatTheEntryNames) {
    // All kinds are switched on, but the common switch for replacement isn't, which leaves only
    // the blur.
    VirtualCamParam param{.enable_bokeh = true,
                          .enable_image_replace = true,
                          .image_replace_path = "image",
                          .enable_video_replace = true,
                          .video_replace_path = "video",
                          .chromaKeyEnabled = true};
    EXPECT_EQ(backgroundOf(param).kind, USE_BACKGROUND_BLUR) << "replacement is off";
    param.enable_backgroup_replace = true;
    EXPECT_EQ(backgroundOf(param).kind, USE_CHROMA_KEY);
    // With no `backgroundImage` the key shows the video's path, though an image is named too.
    EXPECT_EQ(backgroundOf(param).file, "video");
    param.backgroundImage = "behind the screen";
    EXPECT_EQ(backgroundOf(param).file, "behind the screen");
    param.chromaKeyEnabled = false;
    // Without the key the image wins over the video, and `backgroundImage` no longer counts.
    EXPECT_EQ(backgroundOf(param).kind, USE_BACKGROUND_REPLACE_IMAGE);
    EXPECT_EQ(backgroundOf(param).file, "image");
}

}  // namespace
