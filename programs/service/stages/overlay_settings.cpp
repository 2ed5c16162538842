/*
 * Reads a camera's stored overlay scene and converts it into the settings that the overlays use.
 * Where no scene can be read for the picture's shape, the one for 16:9 is resized to fit.
 */
#include "service/stages/overlay_settings.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

std::optional<OverlaySettings> LoadOverlaySceneFromDisk(const std::string& serial,
                                                        const std::string& aspect) {
    const auto file = OverlaySceneFile(serial, aspect);
    OverlayScene scene;
    switch (ReadOverlayScene(file, scene)) {
        case OverlaySceneRead::NoFile:
            return std::nullopt;
        case OverlaySceneRead::Damaged:
            LOG_E() << "parse overlay scene failed: " << text::toUtf8(file);
            return std::nullopt;
        case OverlaySceneRead::Ok:
            break;
    }
    return ToOverlaySettings(scene);
}

std::optional<OverlaySettings> LoadOverlaysFor(const std::string& serial, int width, int height) {
    // A damaged scene comes back empty like a missing one, so it leads to the 16:9 scene as well.
    if (auto own = LoadOverlaySceneFromDisk(serial, GetOverlayAspectName(width, height))) return own;
    auto usual = LoadOverlaySceneFromDisk(serial, "16_9");
    if (!usual) return std::nullopt;
    // Layers get the pixel size they would have in a 16:9 picture as wide as this one's longer
    // side. At 1080 by 1920, a layer of 0.5 by 0.5 becomes about 0.889 by 0.281, which is 960 by
    // 540 pixels.
    const auto longer = static_cast<float>(std::max(width, height));
    for (OverlayLayerSettings& item : usual->items) {
        item.width *= longer / static_cast<float>(width);
        item.height *= longer / static_cast<float>(height) * 9 / 16;
        // Shrinks a layer whose scaled box would exceed the picture, both sides alike: 1.6 by
        // 0.506 at scale 1 becomes 1 by 0.316. The 1.0 in the list keeps smaller layers from
        // growing.
        const float excess = std::max({item.width * item.scale, item.height * item.scale, 1.0f});
        item.width /= excess;
        item.height /= excess;
    }
    return usual;
}

OverlaySettings ToOverlaySettings(const OverlayScene& scene) {
    OverlaySettings settings;
    for (const OverlayItem& item : scene.items())
        settings.items.push_back(ToOverlayLayerSettings(item));
    // A scene that doesn't say whether it is enabled counts as enabled when it has items, so the
    // items must be converted first.
    settings.enabled = scene.has_enabled() ? scene.enabled() : !settings.items.empty();
    return settings;
}

OverlayLayerSettings ToOverlayLayerSettings(const OverlayItem& item) {
    OverlayLayerSettings layer;
    layer.id = item.id();
    // Any type other than video or text is treated as an image.
    layer.type = item.type() == VIDEO || item.type() == TEXT ? item.type() : IMAGE;
    layer.x = item.x();
    layer.y = item.y();
    layer.width = item.width();
    layer.height = item.height();
    layer.z_index = item.z_index();
    layer.rotation = item.rotation();
    layer.scale = item.scale();
    layer.opacity = item.opacity();
    layer.visible = item.visible();
    // An anchor that isn't given keeps the default of 0.5, the middle of the box, instead of the
    // message's own default.
    if (item.has_anchor_x()) layer.anchor_x = item.anchor_x();
    if (item.has_anchor_y()) layer.anchor_y = item.anchor_y();
    layer.mirror_h = item.mirror_h();
    layer.mirror_v = item.mirror_v();
    layer.paused = item.paused();
    layer.no_loop = item.no_loop();
    layer.content = item.content();
    if (item.has_font_info()) {
        const OverlayFontInfo& font = item.font_info();
        layer.font_path = ResolveOverlayFontPath(font.font_path());
        layer.font_size = font.font_size();
        layer.font_color = font.font_color();
        layer.font_style = font.font_style();
    }
    return layer;
}

std::string ResolveOverlayFontPath(const std::string& path) {
    // Without a separator the search gives npos, and adding 1 wraps to 0, so the whole text is the
    // name.
    const std::string name = path.substr(path.find_last_of("/\\") + 1);
    // An empty path, or one that ends in a separator, names no file and is returned unchanged.
    if (name.empty()) return path;
    return text::toUtf8(WinPathUtil::GetExecDirectory() / "Resources" / "font" / text::pathFromUtf8(name));
}

}  // namespace korva::vcam
