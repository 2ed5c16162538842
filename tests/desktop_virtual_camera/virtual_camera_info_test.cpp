/*
 * Checks how camera settings are derived from a VirtualCamParam and what a reset of one leaves in
 * place.
 */
#include "desktop/virtual_camera/settings/virtual_camera_info.h"

#include <gtest/gtest.h>

using namespace Webcam;
using korva::vcam::VirtualCamParam;

TEST(VirtualCameraInfo, TakesTheRadiusOfTheBlurMode) {
    VirtualCamParam param{
        .blur_radius = 10, .blur_radius_pro = 20, .blur_radius_gpu = 30, .keyColor = "#FF0000FF"};
    // Mode 0 takes blur_radius, 1 gives a strength of 0 and 2 takes blur_radius_pro; a 30 would
    // betray the wrong field.
    for (const auto& [mode, radius] : {std::pair(0, 10), std::pair(1, 0), std::pair(2, 20)}) {
        param.blur_mode = mode;
        EXPECT_EQ(GetCurrentVirtualCameraInfo(param, false).background.strength, radius);
    }
    // The first FF is the opacity; what remains, 0000FF, comes out in lower case.
    EXPECT_EQ(GetCurrentVirtualCameraInfo(param, true).background.key.keyColor, "#0000ff")
        << "without its opacity";
}

TEST(VirtualCameraInfo, AResetKeepsBeautyAndFiles) {
    VirtualCamParam param{.use_virtual = true,
                          .enable_bokeh = true,
                          .blur_radius = 3,
                          .image_replace_path = "a.jpg",
                          .blackground_replace_id = 8,
                          .blur_mode = 2,
                          .similarity = 5,
                          .keyColor = "#123456",
                          .green_spill = 99};
    // Fields not named here hold their defaults, so the comparison also demands that radius,
    // colour and spill are reset.
    VirtualCamParam kept{
        .use_virtual_param = false, .image_replace_path = "a.jpg", .blur_mode = 2, .similarity = 5};
    param.beaty_strength = kept.beaty_strength = 40;
    ResetVirtualCameraParams(param);
    EXPECT_EQ(param, kept);
}
