#include "service/session/default_parameters.h"

#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

/// Of several replacements that are switched on, the later one here wins.
void applyReplacement(const CamDefaultParam& defaults, CameraConfig& config) {
    if (defaults.enable_video_replace) {
        config.type = USE_BACKGROUND_REPLACE_VIDEO;
        config.path = defaults.video_replace_path;
    }
    if (defaults.enable_image_replace) {
        config.type = USE_BACKGROUND_REPLACE_IMAGE;
        config.path = defaults.image_replace_path;
    }
    if (defaults.chromaKeyEnabled) {
        config.type = USE_CHROMA_KEY;
        if (!defaults.backgroundImage.empty()) {
            config.path = defaults.backgroundImage;
        } else if (defaults.enable_video_replace) {
            config.path = defaults.video_replace_path;
        }
        config.chromaKey = {defaults.keyColor, defaults.similarity, defaults.smoothness, defaults.spill,
                            defaults.edgeEnhancement};
    }
}

}  // namespace

void ApplyTo(const CamDefaultParam& defaults, CameraConfig& config) {
    if (defaults.enable_bokeh) {
        config.type = USE_BACKGROUND_BLUR;
        config.enableSpot = defaults.enable_spot;
        config.blurRadius = defaults.blur_radius;
        config.blurMode = defaults.blur_mode;
    }
    if (defaults.enable_backgroup_replace) applyReplacement(defaults, config);
    config.beauty = {.beautyName = defaults.beaty_name,
                     .beautyTemplate = defaults.beaty_template,
                     .beautyStrength = appliedFilterStrength(defaults.beaty_name, defaults.beaty_strength),
                     .beautyWhiten = defaults.beaty_whiten,
                     .beautySmooth = defaults.beaty_smooth / kSmoothingDivisor,
                     .beautyClear = defaults.beaty_clear};
    OverlaySettings overlays = LoadOverlaySceneFromDisk(defaults.sn, "16_9").value_or(OverlaySettings{});
    config.overlayEnabled = overlays.enabled;
    config.overlayLayers = std::move(overlays.items);
}

}  // namespace korva::vcam
