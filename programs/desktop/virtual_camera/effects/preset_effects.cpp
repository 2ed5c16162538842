#include "desktop/virtual_camera/effects/preset_effects.h"

#include "desktop/camera/presets/preset_scene.h"
#include "desktop/virtual_camera/beauty/beauty_info_role_view_model.h"
#include "desktop/virtual_camera/beauty/beauty_template_info_role_view_model.h"
#include "desktop/virtual_camera/effects/chroma_key.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kTurnToDesk = 2s;

}  // namespace

PresetEffects::PresetEffects(BoundCamera& camera, Effects effects) : camera_(camera), effects_(effects) {
    switchingOff_.setSingleShot(true);
    switchingOff_.callOnTimeout([this] { switchOffNow(); });
}

bool PresetEffects::hasEffects(const VirtualCameraInfo& info) const {
    return info.virtual_camera_opened &&
           (info.enable_background_replace || info.enable_blur ||
            effects_.filters.idOf(info.beauty_name) != BeautyModel::kNone ||
            effects_.templates.idOf(info.beauty_template_name) != BeautyModel::kNone);
}

void PresetEffects::apply(const VirtualCameraInfo& info) {
    cancel();
    if (info.enable_background_replace) applyReplacement(info);
    if (info.enable_blur) applyBlur(info);
    if (!info.enable_background_replace && !info.enable_blur) effects_.background.switchOff(kByPreset);
    applyBeauty(info);
}

void PresetEffects::applyReplacement(const VirtualCameraInfo& info) {
    if (info.enable_image_replace || info.enable_video_replace) {
        const QString& path = info.enable_image_replace ? info.image_replace_path : info.video_replace_path;
        effects_.background.replace({.id = info.background_id, .path = path}, {.report = true});
    }
    ChromaKey& key = effects_.chromaKey;
    // Without its background, whose file may be gone, a green screen would bring back an earlier one.
    const bool keyed = info.enable_chroma_key && camera_.values().enable_backgroup_replace;
    key.setChromaKeyEnabledImp(keyed, kByPreset);
    if (!keyed) return;
    key.setKeyColorImp(QColor(info.chroma_key_color), kByPreset);
    key.setParameterImp(ChromaKey::Parameter::Similarity, info.similarity, kByPreset);
    key.setParameterImp(ChromaKey::Parameter::Smoothness, info.smoothness, kByPreset);
    key.setParameterImp(ChromaKey::Parameter::Spill, info.spill, kByPreset);
    key.setParameterImp(ChromaKey::Parameter::EdgeEnhancement, info.edge_enhancement, kByPreset);
}

void PresetEffects::applyBlur(const VirtualCameraInfo& info) {
    effects_.background.setEnableBlurredImp(true, kByPreset);
    effects_.background.setBlurredModeImp(info.blur_mode, kByPreset);
    if (info.blur_mode == kStandardBlur || info.blur_mode == kProBlur)
        effects_.background.setBlurRadiusImp(static_cast<BlurMode>(info.blur_mode), info.blur_radius,
                                             kByPreset);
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
    VirtualCamParam* const record = camera_.record();
    if (!record) return;
    // The desk view would pause an effect that the record still has, and bring it back later.
    if (delayed) record->enable_bokeh = record->enable_backgroup_replace = false;
    const auto delay = platform::clock::onMachine(delayed ? kTurnToDesk : 0s);
    switchingOff_.start(std::chrono::duration_cast<std::chrono::milliseconds>(delay));
}

void PresetEffects::switchOffNow() {
    effects_.background.switchOff(kByPreset);
    emit effects_.background.isBlurredChanged();  // The views haven't heard that its flag was cleared early.
    effects_.filters.setSelectIdImp(BeautyModel::kNone, kByPreset);
    effects_.templates.setSelectIdImp(BeautyModel::kNone, kByPreset);
}

}  // namespace Webcam
