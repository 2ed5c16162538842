#include "service/session/live_config.h"

#include <utility>

#include "foundation/log.h"
#include "service/session/default_parameters.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

bool isBackgroundEffect(ControlType type) {
    switch (type) {
        case USE_BACKGROUND_BLUR:
        case USE_BACKGROUND_REPLACE_IMAGE:
        case USE_BACKGROUND_REPLACE_VIDEO:
        case USE_SMART_WHITEBOARD:
        case USE_CHROMA_KEY:
            return true;
        default:
            return false;
    }
}

}  // namespace

void LiveConfig::correctResolution(const VideoResolution& asked, const VideoResolution& given) {
    if (config_.res == asked) config_.res = given;
}

void LiveConfig::setOverlays(OverlaySettings overlays) {
    config_.overlayEnabled = overlays.enabled;
    config_.overlayLayers = std::move(overlays.items);
}

// Clients' wishes

void LiveConfig::apply(const ChangeRequest& request) {
    followPauses(request);
    ApplyTo(request, config_);
    if (newerThanStored_) newerThanStored_->push_back(request);
    if (!isBackgroundEffect(config_.type))
        LOG_I() << "receive camera parameter, resolution: " << config_.res.ToString();
}

void LiveConfig::applyBeforeReopening(const ChangeRequest& request) {
    followPauses(request);
    if (request.resolution) config_.res = *request.resolution;
    ApplyTo(ChangeRequest{.type = request.type, .path = request.path}, config_);
}

void LiveConfig::followPauses(const ChangeRequest& request) {
    if (request.type == PAUSE_APPLY_EFFECT) {
        if (config_.type != PAUSE_APPLY_EFFECT) typeBeforePause_ = config_.type;
        pauseEnd_ = platform::clock::now() + kLongestEffectPause;
    }
    // The smart whiteboard is switched on and off while its mode lasts, and the resting effect waits on.
    const bool forBoard =
        request.type == USE_SMART_WHITEBOARD || (request.type == USE_NORMAL && camera_.isInSmartWhiteboard());
    if (forBoard || request.pausedType) restEffect();
    if ((request.type && !forBoard) || request.pausedType == USE_NORMAL) restingEffect_.reset();
}

void LiveConfig::restEffect() {
    if (!isBackgroundEffect(config_.type) || config_.type == USE_SMART_WHITEBOARD) return;
    restingEffect_ = ChangeRequest{.type = config_.type, .path = config_.path};
    config_.type = USE_NORMAL;
}

/// A client that has died can't end its pause, and the room would stay bare.
void LiveConfig::endAbandonedPause() {
    if (config_.type != PAUSE_APPLY_EFFECT || platform::clock::now() < pauseEnd_) return;
    LOG_W() << "the pause was not renewed, back to " << ControlType_Name(typeBeforePause_);
    config_.type = typeBeforePause_;
}

// The camera's stored parameters

void LiveConfig::restore(const CamDefaultParam& stored) {
    const ChangeRequest before{.type = config_.type, .path = config_.path};
    ApplyTo(stored, config_);
    if (before.type == USE_SMART_WHITEBOARD) {
        restEffect();
        ApplyTo(before, config_);
    }
    for (const ChangeRequest& request : *newerThanStored_)
        ApplyTo(request, config_);
    newerThanStored_.reset();
}

// What the camera shows

void LiveConfig::forgetCamera() {
    camera_ = {};
    restingEffect_.reset();
}

void LiveConfig::endWhiteboard() {
    if (config_.type == USE_SMART_WHITEBOARD) config_.type = USE_NORMAL;
}

void LiveConfig::follow(const PrivacyMonitor::State& camera) {
    constexpr int kReturn = 2;
    // Both turn the camera away from the board. A blur or a background stays: it goes on hiding the room.
    if (config_.type == USE_SMART_WHITEBOARD && (camera.privacyOn || camera.state == kReturn)) {
        LOG_I() << "close Service Fun ";
        config_.type = USE_NORMAL;
    }
    camera_ = camera;
    if (camera.looksIntoRoom() && restingEffect_)
        ApplyTo(*std::exchange(restingEffect_, std::nullopt), config_);
}

bool LiveConfig::effectWaitsForRoom() const {
    return restingEffect_ || (camera_.showsOwnPicture() && isBackgroundEffect(config_.type));
}

void LiveConfig::describe(PipelineFrame& frame) {
    endAbandonedPause();
    frame.config = config_;
    frame.privacyOn = camera_.privacyOn;
    frame.pauseBlurReplace = camera_.showsOwnPicture() || camera_.privacyOn;
    frame.pauseEffects = config_.type == PAUSE_APPLY_EFFECT;
}

}  // namespace korva::vcam
