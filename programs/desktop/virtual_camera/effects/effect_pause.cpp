#include "desktop/virtual_camera/effects/effect_pause.h"

#include "desktop/virtual_camera/backgrounds/background_template_manager.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {

void EffectPause::pause() {
    const VirtualCamParam& record = camera_.values();
    const ControlType type = effect_.type();
    if (record.enable_bokeh) {
        setPaused(Paused::Blur);
        effect_.setEnableBlurredImp(false, kByUser);
        if (!std::exchange(noticeGiven_, true)) emit blurPaused();
    } else if (record.enable_backgroup_replace) {
        setPaused(Paused::Replacement);
        library_.PauseCurrentItem();
        background_ = effect_.stored();
        effect_.stopReplacing({.byUser = true}, background_.id);
        if (!std::exchange(noticeGiven_, true)) emit replacementPaused();
    }
    if (type != USE_NORMAL) tellService(type);
}

void EffectPause::resume() {
    noticeGiven_ = false;
    if (paused_ == Paused::Blur) effect_.startBlur();
    if (paused_ == Paused::Replacement) effect_.replace(background_, kByPreset);
    setPaused(Paused::Nothing);
}

void EffectPause::forget() {
    if (paused_ != Paused::Nothing) tellService(USE_NORMAL);
    setPaused(Paused::Nothing);
}

void EffectPause::tellService(ControlType comingBack) const {
    camera_.send(PAUSE_BLUR_REPLACE, None, ControlType_Name(comingBack));
}

void EffectPause::forgetBackground(int id) {
    if (paused_ == Paused::Replacement && background_.id == id) forget();
}

bool EffectPause::storePaused() {
    VirtualCamParam* const record = camera_.record();
    if (!record || paused_ == Paused::Nothing) return false;
    record->enable_bokeh = paused_ == Paused::Blur;
    record->enable_backgroup_replace = paused_ == Paused::Replacement;
    if (record->enable_backgroup_replace) record->blackground_replace_id = background_.id;
    camera_.save();
    return true;
}

void EffectPause::leaveCamera() {
    noticeGiven_ = false;
    if (!storePaused()) return;
    library_.ClearSelection();
    forget();
}

void EffectPause::setPaused(Paused paused) {
    if (std::exchange(paused_, paused) != paused) emit pausedChanged();
}

}  // namespace Webcam

#include "moc_effect_pause.cpp"
