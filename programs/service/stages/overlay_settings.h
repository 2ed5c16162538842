#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class OverlayItem;
class OverlayScene;

namespace korva::vcam {

/// One overlay. Places and sizes are fractions of the picture, so they hold for every resolution.
struct OverlayLayerSettings {
    std::int32_t id = 0;
    std::int32_t type = 1;  ///< 1 image, 2 video, 3 text.
    float x = 0;            ///< Where the anchor point lies.
    float y = 0;
    float width = 0;  ///< Of the box before `scale`.
    float height = 0;
    std::int32_t z_index = 0;  ///< Lowest first.
    float rotation = 0;        ///< Degrees, clockwise, about the anchor point.
    float scale = 1.0f;
    float opacity = 1.0f;
    bool visible = true;
    float anchor_x = 0.5f;  ///< The anchor point inside the scaled box.
    float anchor_y = 0.5f;
    bool mirror_h = false;
    bool mirror_v = false;
    bool paused = false;
    bool no_loop = false;
    std::string content;    ///< A file's full path, or the text.
    std::string font_path;  ///< The rest is for texts only.
    float font_size = 24.0f;
    std::string font_color = "#FFFFFF";
    std::int32_t font_style = 1;  ///< OverlayFontStyle; 1 is bold.
};

struct OverlaySettings {
    bool enabled = false;
    std::vector<OverlayLayerSettings> items;
};

/// The scene that is stored for a camera and a shape of its picture; nothing when there is none, or it is
/// damaged.
std::optional<OverlaySettings> LoadOverlaySceneFromDisk(const std::string& serial, const std::string& aspect);
/// For a picture of this size. A camera without a scene for that shape gets the one for 16:9, whose overlays
/// keep their proportions.
std::optional<OverlaySettings> LoadOverlaysFor(const std::string& serial, int width, int height);
OverlaySettings ToOverlaySettings(const OverlayScene& scene);
OverlayLayerSettings ToOverlayLayerSettings(const OverlayItem& item);
/// The font of the same file name beside the service, whatever folder the path names.
std::string ResolveOverlayFontPath(const std::string& path);

}  // namespace korva::vcam
