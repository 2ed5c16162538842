// A scene file of overlays, up to the picture that they are drawn on.
#include "fuzz/support/fuzzer.h"
#include "media/frame_util.h"
#include "service/overlay/overlay_compositor.h"
#include "support/scratch_pc.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;

// The one scene grows by an item in each round and is stored each time, so the samples hold one,
// two and three items.
std::vector<std::string> samples() {
    std::vector<std::string> scenes;
    OverlayScene scene;
    scene.set_enabled(true);
    for (const OverlayType type : {TEXT, IMAGE, VIDEO}) {
        OverlayItem& item = *scene.add_items();
        item.set_id(type), item.set_type(type), item.set_content("abc"), item.set_z_index(1);
        item.set_x(0.5), item.set_y(0.5), item.set_width(0.5), item.set_height(0.5);
        item.set_rotation(10), item.set_scale(1), item.set_opacity(1);
        item.set_locked(false), item.set_visible(true);
        OverlayFontInfo& font = *item.mutable_font_info();
        font.set_font_path("Arvo-Bold.ttf"), font.set_font_color("#FF0000");
        font.set_font_size(12), font.set_font_style(BOLD);
        scenes.push_back(scene.SerializeAsString());
    }
    return scenes;
}

void tryInput(std::string_view input) {
    static const ScratchPc pc;
    static OverlayCompositor compositor;
    // The load below names the same serial number and ratio, and so reads what is written here.
    const std::filesystem::path file = OverlaySceneFile("SN", "16_9");
    pc.write(file, std::string(input));
    const auto settings = LoadOverlaySceneFromDisk("SN", "16_9");
    // An input that is no scene ends here, before a picture is allocated.
    if (!settings) return;

    // Has the scene's ratio, 16 to 9 (64 / 4 and 36 / 4), and is small enough to draw on quickly.
    PipelineFrame frame{.frame = FrameUtil::NewAVFrameWithBuffer(64, 36, AV_PIX_FMT_BGRA)};
    // Set whatever the input says, so that a scene that is switched off is drawn as well.
    frame.config.overlayEnabled = true;
    frame.config.overlayLayers = settings->items;
    // Files have a fuzzer of their own.
    std::erase_if(frame.config.overlayLayers, [](const auto& layer) { return layer.type == VIDEO; });
    compositor.Process(frame, 40);
}
