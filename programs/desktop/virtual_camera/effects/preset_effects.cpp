/*
 * Carries the background and picture effects of a preset over to the camera. apply() first cancels
 * a switching off that is pending, then sets the background, and the picture effects last.
 * switchOff() goes through the single-shot timer even without a delay, so the effects end only
 * when the event loop runs, and switchingOff() is true until then.
 */
#include "desktop/virtual_camera/effects/preset_effects.h"

#include "desktop/camera/presets/preset_scene.h"
#include "desktop/virtual_camera/beauty/beauty_model.h"
#include "platform/system/clock.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kTurnToDesk = 2s;

}  // namespace

PresetEffects::PresetEffects(const Effects& effects) : effects_(effects) {
    switchingOff_.setSingleShot(true);
    switchingOff_.callOnTimeout([this] {
        effects_.background.bareRoomByPreset();
        effects_.picture.choose({}, kByPreset);
    });
}

PictureEffects PresetEffects::known(PictureEffects effects) const {
    // A name for which the model has no id is emptied, so hasEffects() doesn't ask for the virtual
    // camera because of it.
    if (effects_.filters.idOf(effects.beaty_name) == BeautyModel::kNone) effects.beaty_name.clear();
    if (effects_.templates.idOf(effects.beaty_template) == BeautyModel::kNone) effects.beaty_template.clear();
    return effects;
}

bool PresetEffects::hasEffects(const VirtualCameraInfo& info) const {
    return info.virtual_camera_opened && (info.background.hidesRoom() || known(info.effects).any());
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
    effects_.picture.choose(known(info.effects), kByPreset);
}

void PresetEffects::applyReplacement(const Background& background, int id) {
    const bool greenScreen = background.kind == USE_CHROMA_KEY;
    // The key is set first, so that the replacement begins with the preset's colour and values.
    if (greenScreen) effects_.background.setKey(background.key, kByPreset);
    effects_.background.replace(
        {.id = id, .path = QString::fromStdString(background.file), .greenScreen = greenScreen},
        {.report = true});
}

void PresetEffects::applyBlur(const Background& background) {
    // The preset's strength isn't passed on for kGpuBlur.
    if (background.blurMode != kGpuBlur)
        effects_.background.setStrength(background.blurMode, background.strength, kByPreset);
    effects_.background.blur(background.blurMode, {.report = true});
}

void PresetEffects::switchOff(bool delayed) {
    // Starting a running timer restarts it, so the last call decides: switchOff(false) soon after
    // switchOff(true) cuts the wait short.
    const auto delay = platform::clock::onMachine(delayed ? kTurnToDesk : 0s);
    switchingOff_.start(std::chrono::duration_cast<std::chrono::milliseconds>(delay));
}

}  // namespace Webcam
