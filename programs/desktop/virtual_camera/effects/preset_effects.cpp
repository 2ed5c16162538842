#include "desktop/virtual_camera/effects/preset_effects.h"

#include "desktop/camera/presets/preset_scene.h"
#include "desktop/virtual_camera/beauty/beauty_info_role_view_model.h"
#include "desktop/virtual_camera/beauty/beauty_template_info_role_view_model.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kTurnToDesk = 2s;

}  // namespace

PresetEffects::PresetEffects(const Effects& effects) : effects_(effects) {
    switchingOff_.setSingleShot(true);
    switchingOff_.callOnTimeout([this] {
        effects_.background.bareRoomByPreset();
        effects_.filters.setSelectIdImp(BeautyModel::kNone, kByPreset);
        effects_.templates.setSelectIdImp(BeautyModel::kNone, kByPreset);
    });
}

bool PresetEffects::hasEffects(const VirtualCameraInfo& info) const {
    return info.virtual_camera_opened &&
           (info.enable_background_replace || info.enable_blur ||
            effects_.filters.idOf(info.beauty_name) != BeautyModel::kNone ||
            effects_.templates.idOf(info.beauty_template_name) != BeautyModel::kNone);
}

void PresetEffects::apply(const VirtualCameraInfo& info) {
    cancel();
    if (info.enable_blur) {
        applyBlur(info);
    } else if (info.enable_background_replace) {
        applyReplacement(info);
    } else {
        effects_.background.bareRoomByPreset();
    }
    applyBeauty(info);
}

void PresetEffects::applyReplacement(const VirtualCameraInfo& info) {
    if (info.enable_chroma_key)
        effects_.background.setKey({.keyColor = info.chroma_key_color.toStdString(),
                                    .similarity = info.similarity,
                                    .smoothness = info.smoothness,
                                    .spill = info.spill,
                                    .edgeEnhancement = info.edge_enhancement},
                                   kByPreset);
    effects_.background.replace(
        {.id = info.background_id,
         .path = info.enable_image_replace ? info.image_replace_path : info.video_replace_path,
         .greenScreen = info.enable_chroma_key},
        {.report = true});
}

void PresetEffects::applyBlur(const VirtualCameraInfo& info) {
    if (info.blur_mode == kStandardBlur || info.blur_mode == kProBlur)
        effects_.background.setStrength(BlurMode{info.blur_mode}, info.blur_radius, kByPreset);
    effects_.background.blur(info.blur_mode, {.report = true});
}

void PresetEffects::applyBeauty(const VirtualCameraInfo& info) {
    BeautyInfoRoleViewModel& filters = effects_.filters;
    BeautyTemplateInfoRoleViewModel& templates = effects_.templates;
    if (!filters.enable()) return;  // Both are suspended, and the camera's own choice stays stored.
    filters.setSelectIdImp(filters.idOf(info.beauty_name), kByPreset);
    filters.setSelectIdInfoImp(BeautyInfoRoleViewModel::Strength, info.beauty_intensity, kByPreset);
    templates.setSelectIdImp(templates.idOf(info.beauty_template_name), kByPreset);
    templates.setSelectIdInfoImp(BeautyTemplateInfoRoleViewModel::RoleWhitening, info.whiten, kByPreset);
    templates.setSelectIdInfoImp(BeautyTemplateInfoRoleViewModel::RoleSmooth, info.smooth, kByPreset);
    templates.setSelectIdInfoImp(BeautyTemplateInfoRoleViewModel::RoleClear, info.clear, kByPreset);
}

void PresetEffects::switchOff(bool delayed) {
    const auto delay = platform::clock::onMachine(delayed ? kTurnToDesk : 0s);
    switchingOff_.start(std::chrono::duration_cast<std::chrono::milliseconds>(delay));
}

}  // namespace Webcam
