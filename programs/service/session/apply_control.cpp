#include "service/session/apply_control.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/number.h"
#include "foundation/text.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

void applyBlur(const CameraControl& control, Background& background) {
    switch (control.param_type()) {
        case ADJUST_BLUR_RADIUS:
            background.strength = text::leadingNumber<int>(control.param());
            break;
        case ENABLE_SPOT:
            background.spot = control.param() != "0";
            break;
        case CHANGE_BOKEH_MODE:
            background.blurMode = static_cast<BlurMode>(text::leadingNumber<int>(control.param()));
            background.strength = text::leadingNumber<int>(control.reserved());
            break;
        default:
            break;
    }
}

void applyChromaKey(const CameraControl& control, ChromaKeyConfig& key) {
    switch (control.param_type()) {
        case CHROMA_KEY_SIMILARITY:
            key.similarity = text::leadingNumber<int>(control.param());
            break;
        case CHROMA_KEY_SMOOTHNESS:
            key.smoothness = text::leadingNumber<int>(control.param());
            break;
        case CHROMA_KEY_SPILL:
            key.spill = text::leadingNumber<int>(control.param());
            break;
        case CHROMA_KEY_EDGE_ENHANCEMENT:
            key.edgeEnhancement = text::leadingNumber<int>(control.param());
            break;
        case CHROMA_KEY_COLOR:
            key.keyColor = control.param();
            break;
        default:
            break;
    }
}

void upsert(const OverlayLayerSettings& layer, std::vector<OverlayLayerSettings>& layers) {
    const auto found = std::ranges::find(layers, layer.id, &OverlayLayerSettings::id);
    if (found == layers.end()) {
        layers.push_back(layer);
    } else {
        *found = layer;
    }
    LOG_V() << "overlay layer upsert id=" << layer.id << ", total=" << layers.size();
}

void remove(int id, std::vector<OverlayLayerSettings>& layers) {
    const auto removed = std::erase_if(layers, [id](const auto& layer) { return layer.id == id; });
    LOG_V() << "overlay layer remove id=" << id << " (" << (removed > 0 ? "ok" : "not-found")
            << "), total=" << layers.size();
}

void applyOverlay(const CameraControl& control, CameraConfig& config) {
    config.overlayEnabled = control.open_vb();
    LOG_I() << "overlay enabled -> " << config.overlayEnabled;
    if (!control.open_vb() || !control.has_overlay_item()) return;
    const OverlayItem& item = control.overlay_item();
    if (control.param_type() == OVERLAY_VISIBLE && !item.visible()) {
        remove(item.id(), config.overlayLayers);
    } else {
        upsert(ToOverlayLayerSettings(item), config.overlayLayers);
    }
}

/// Whether the control names the file that belongs to its type.
bool namesFile(const CameraControl& control) {
    const auto expected = control.type() == USE_CHROMA_KEY ? CHROMA_KEY_BACKGROUD_IMAGE : IMAGE_VIDEO_PATH;
    return control.param_type() == expected && (control.has_param() || control.type() == USE_CHROMA_KEY);
}

}  // namespace

void applyControl(const CameraControl& control, CameraConfig& config) {
    Background& background = config.background;
    switch (control.type()) {
        case USE_CHROMA_KEY:
            applyChromaKey(control, background.key);
            [[fallthrough]];
        case USE_BACKGROUND_REPLACE_IMAGE:
        case USE_BACKGROUND_REPLACE_VIDEO:
            if (namesFile(control)) {
                background.file = control.param();
                LOG_I() << "background_path: " << text::oneLine(background.file);
                ++config.fileRevision;
            }
            background.kind = control.type();
            break;
        case USE_BACKGROUND_BLUR:
            applyBlur(control, background);
            background.kind = control.type();
            break;
        case USE_NORMAL:
            background.kind = kBareRoom;
            break;
        case USE_OVERLAY:
            applyOverlay(control, config);
            break;
        default:
            applyCommand(control, config.effects);
            break;
    }
}

void applyStored(const VirtualCamParam& stored, CameraConfig& config) {
    config.effects = appliedEffects(stored);
    OverlaySettings overlays = LoadOverlaySceneFromDisk(stored.sn, "16_9").value_or(OverlaySettings{});
    config.overlayEnabled = overlays.enabled;
    config.overlayLayers = std::move(overlays.items);
}

}  // namespace korva::vcam
