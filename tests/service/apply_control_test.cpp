#include "service/session/apply_control.h"

#include <gtest/gtest.h>

#include "service/session/camera_session.h"
#include "support/scratch_pc.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;

namespace {

CameraControl control(ControlType type, ControlParamType paramType = None,
                      std::optional<std::string> param = {}, const std::string& reserved = {}) {
    CameraControl control;
    control.set_type(type);
    control.set_param_type(paramType);
    if (param) control.set_param(*param);
    control.set_reserved(reserved);
    return control;
}

/// The configuration after a control.
CameraConfig after(const CameraControl& control, CameraConfig config = {}) {
    applyControl(control, config);
    return config;
}

OverlayItem item(int id, bool visible = true) {
    OverlayItem item;
    item.set_id(id);
    item.set_type(OTHER);
    item.set_visible(visible);
    return item;
}

TEST(ApplyControl, ChangesWhatAControlSays) {
    const auto blur = [](ControlParamType type, const char* param, const char* reserved = "") {
        return after(control(USE_BACKGROUND_BLUR, type, param, reserved)).background;
    };
    EXPECT_EQ(blur(ADJUST_BLUR_RADIUS, "25").strength, 25);
    EXPECT_EQ(blur(ADJUST_BLUR_RADIUS, "12px").strength, 12);
    EXPECT_EQ(blur(ADJUST_BLUR_RADIUS, "abc").strength, 0);
    EXPECT_EQ(blur(ADJUST_BLUR_RADIUS, "99999999999999999999").strength, INT32_MAX);
    EXPECT_EQ(blur(CHANGE_BOKEH_MODE, "1", "40").blurMode, kGpuBlur);
    EXPECT_EQ(blur(CHANGE_BOKEH_MODE, "1", "40").strength, 40);
    EXPECT_EQ(blur(None, "").kind, USE_BACKGROUND_BLUR);
    EXPECT_FALSE(blur(ENABLE_SPOT, "0").spot);
    for (const char* on : {"1", "00", "false", ""})
        EXPECT_TRUE(blur(ENABLE_SPOT, on).spot) << on;

    CameraConfig old;
    old.background.file = "old";
    const auto file = [&](ControlType type, ControlParamType paramType, std::optional<std::string> param) {
        return after(control(type, paramType, std::move(param)), old).background.file;
    };
    EXPECT_EQ(file(USE_BACKGROUND_REPLACE_IMAGE, IMAGE_VIDEO_PATH, "new"), "new");
    EXPECT_EQ(file(USE_BACKGROUND_REPLACE_IMAGE, IMAGE_VIDEO_PATH, {}), "old");
    EXPECT_EQ(file(USE_BACKGROUND_REPLACE_VIDEO, CHROMA_KEY_BACKGROUD_IMAGE, "new"), "old");
    EXPECT_EQ(file(USE_CHROMA_KEY, CHROMA_KEY_BACKGROUD_IMAGE, "new"), "new");
}

TEST(ApplyControl, KeepsTheRestOfAGroup) {
    CameraConfig config;
    config.background.key.keyColor = "#0000ff";
    config.effects = {"film", 1, "soft", 2, 3, 4};
    const CameraConfig keyed = after(control(USE_CHROMA_KEY, CHROMA_KEY_SPILL, "20"), config);
    EXPECT_EQ(keyed.background.key.spill, 20);
    EXPECT_EQ(keyed.background.key.keyColor, "#0000ff");
    const CameraConfig clear = after(control(USE_BYTEDANCE_TEMEPLATE, BEAUTY_CLEAR, "sharp", "9"), config);
    EXPECT_EQ(clear.effects.beaty_template, "sharp");
    EXPECT_EQ(clear.effects.beaty_clear, 9);
    EXPECT_EQ(clear.effects.beaty_whiten, 2);
    EXPECT_EQ(clear.background.kind, USE_NORMAL);
    EXPECT_EQ(after(control(USE_BYTEDANCE_EFFECT, None, "noir", "50"), config).effects.beaty_strength, 50);
}

TEST(ApplyControl, AddsReplacesAndRemovesOverlays) {
    CameraControl one = control(USE_OVERLAY, OVERLAY_POSITION);
    *one.mutable_overlay_item() = item(1);
    EXPECT_TRUE(after(one).overlayLayers.empty());  // Overlays are off.
    one.set_open_vb(true);
    CameraConfig config = after(one);
    EXPECT_TRUE(config.overlayEnabled);
    ASSERT_EQ(config.overlayLayers.size(), 1u);
    EXPECT_EQ(config.overlayLayers[0].type, IMAGE);
    EXPECT_EQ(config.overlayLayers[0].anchor_x, 0.5f);

    one.mutable_overlay_item()->set_anchor_x(0);
    config = after(one, config);
    ASSERT_EQ(config.overlayLayers.size(), 1u);
    EXPECT_EQ(config.overlayLayers[0].anchor_x, 0);

    one.set_param_type(OVERLAY_VISIBLE);
    EXPECT_EQ(after(one, config).overlayLayers.size(), 1u);
    one.mutable_overlay_item()->set_visible(false);
    EXPECT_TRUE(after(one, config).overlayLayers.empty());
}

TEST(ApplyStored, TakesOverAllButTheBackground) {
    const ScratchPc pc;
    VirtualCamParam file;
    const auto result = [&] {
        CameraConfig config;
        applyStored(file, config);
        return config;
    };
    file.beaty_name = "style_makeup/ailingzhuang";
    file.beaty_strength = 55;
    file.beaty_smooth = 45;
    EXPECT_EQ(result().effects.beaty_strength, 44);  // As the desktop program sends them.
    EXPECT_EQ(result().effects.beaty_smooth, 22);

    OverlayScene scene;
    *scene.add_items() = item(7);
    file.sn = "SN1";
    WriteOverlayScene(OverlaySceneFile("SN1", "16_9"), scene);
    EXPECT_TRUE(result().overlayLayers.empty());  // Most required fields are missing: damaged.
    OverlayItem& whole = *scene.mutable_items(0);
    whole.set_x(0), whole.set_y(0), whole.set_width(1), whole.set_height(1), whole.set_z_index(0);
    whole.set_rotation(0), whole.set_scale(1), whole.set_opacity(1), whole.set_locked(false),
        whole.set_content("");
    WriteOverlayScene(OverlaySceneFile("SN1", "16_9"), scene);
    EXPECT_TRUE(result().overlayEnabled);
    EXPECT_EQ(result().overlayLayers.at(0).id, 7);
    const OverlayLayerSettings upright = LoadOverlaysFor("SN1", 720, 1280).value().items.at(0);
    EXPECT_EQ(upright.width, 1);
    EXPECT_FLOAT_EQ(upright.height * 1280, 720 * 9 / 16.0f) << "no overlay is squeezed";
}

TEST(CameraSession, AsksTheCameraForLargerPictures) {
    const struct {
        int width, height;
        bool lowResolution;
        int askedWidth, askedHeight;
    } cases[] = {{640, 480, false, 1280, 960},    {960, 540, false, 1280, 720},
                 {640, 360, false, 1280, 720},    {640, 360, true, 640, 360},
                 {720, 1280, false, 1080, 1920},  {736, 1280, false, 736, 1280},
                 {1080, 1920, false, 1080, 1920}, {1920, 1080, true, 1920, 1080}};
    for (const auto& one : cases) {
        const VideoResolution expected{one.askedWidth, one.askedHeight, 25};
        EXPECT_EQ(AdjustResolution({one.width, one.height, 25}, one.lowResolution), expected)
            << one.width << "x" << one.height;
    }
    EXPECT_EQ((VideoResolution{1280, 720, 29.97f}.ToString()), "1280X720f29.969999");
}

}  // namespace
