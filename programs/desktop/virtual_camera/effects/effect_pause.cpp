/*
 * Rests the chosen blur or background replacement and brings it back, while the stored choice
 * stays as it is. pause() tells the library and the service, and resume() has the effect sent
 * again; dropEffect() and end() give the paused effect up instead. They all change the state
 * through setPaused(), which emits only when the value really changes.
 */
#include "desktop/virtual_camera/effects/effect_pause.h"

#include "desktop/virtual_camera/backgrounds/background_template_manager.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {

void EffectPause::pause() {
    const ControlType type = effect_.type();
    if (paused_ || type == USE_NORMAL) return;
    library_.PauseCurrentItem();
    setPaused(true);
    camera_.send(PAUSE_BLUR_REPLACE, None, ControlType_Name(type));
    // Only resume() and end() clear the flag, so a new pause after dropEffect() alone brings no
    // second notice.
    if (std::exchange(noticeGiven_, true)) return;
    type == USE_BACKGROUND_BLUR ? emit blurPaused() : emit replacementPaused();
}

void EffectPause::resume() {
    noticeGiven_ = false;
    if (!paused_) return;
    setPaused(false);
    effect_.restore(kByPreset);
}

void EffectPause::dropEffect() {
    if (!paused_) return;
    // Not USE_NORMAL, which would end the smart whiteboard too.
    camera_.send(PAUSE_BLUR_REPLACE, None, ControlType_Name(USE_NORMAL));
    library_.ClearSelection();
    effect_.setIsBlurred(false);
    effect_.setIsBackReplace(false);
    camera_.save();
    setPaused(false);
}

void EffectPause::end() {
    noticeGiven_ = false;
    if (paused_) library_.ClearSelection();
    setPaused(false);
}

void EffectPause::setPaused(bool paused) {
    if (std::exchange(paused_, paused) != paused) emit pausedChanged();
}

}  // namespace Webcam

#include "moc_effect_pause.cpp"
