#include "desktop/virtual_camera/effects/preset_effects.h"

#include "desktop/camera/presets/preset_scene.h"
#include "desktop/virtual_camera/beauty/beauty_info_role_view_model.h"
#include "desktop/virtual_camera/beauty/beauty_template_info_role_view_model.h"
#include "platform/system/clock.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using korva::vcam::PictureEffects;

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
    PictureEffects known = info.effects;  // A preset of another version may name others.
    if (effects_.filters.idOf(known.beaty_name) == BeautyModel::kNone) known.beaty_name.clear();
    if (effects_.templates.idOf(known.beaty_template) == BeautyModel::kNone) known.beaty_template.clear();
    return info.virtual_camera_opened && (info.background.hidesRoom() || known.any());
}

void PresetEffects::apply(const VirtualCameraInfo& info) {
    cancel();
    if (info.background.kind == USE_BACKGROUND_BLUR) {
        applyBlur(info.background);
    } else if (info.background.isReplaced()) {
        applyReplacement(info.background, info.background_id);
    } else {
        effects_.background.bareRoomByPreset();
    }
    applyBeauty(info.effects);
}

void PresetEffects::applyReplacement(const Background& background, int id) {
    const bool greenScreen = background.kind == USE_CHROMA_KEY;
    if (greenScreen) effects_.background.setKey(background.key, kByPreset);
    effects_.background.replace(
        {.id = id, .path = QString::fromStdString(background.file), .greenScreen = greenScreen},
        {.report = true});
}

void PresetEffects::applyBlur(const Background& background) {
    if (background.blurMode != kGpuBlur)
        effects_.background.setStrength(background.blurMode, background.strength, kByPreset);
    effects_.background.blur(background.blurMode, {.report = true});
}

void PresetEffects::applyBeauty(const PictureEffects& wanted) {
    BeautyInfoRoleViewModel& filters = effects_.filters;
    BeautyTemplateInfoRoleViewModel& templates = effects_.templates;
    if (!filters.enable()) return;  // Both are suspended, and the camera's own choice stays stored.
    filters.setSelectIdImp(filters.idOf(wanted.beaty_name), kByPreset);
    filters.setSelectIdInfoImp(BeautyInfoRoleViewModel::Strength, wanted.beaty_strength, kByPreset);
    templates.setSelectIdImp(templates.idOf(wanted.beaty_template), kByPreset);
    templates.setSelectIdInfoImp(BeautyTemplateInfoRoleViewModel::RoleWhitening, wanted.beaty_whiten,
                                 kByPreset);
    templates.setSelectIdInfoImp(BeautyTemplateInfoRoleViewModel::RoleSmooth, wanted.beaty_smooth, kByPreset);
    templates.setSelectIdInfoImp(BeautyTemplateInfoRoleViewModel::RoleClear, wanted.beaty_clear, kByPreset);
}

void PresetEffects::switchOff(bool delayed) {
    const auto delay = platform::clock::onMachine(delayed ? kTurnToDesk : 0s);
    switchingOff_.start(std::chrono::duration_cast<std::chrono::milliseconds>(delay));
}

}  // namespace Webcam
