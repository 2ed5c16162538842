#include "service/session/live_config.h"

#include <utility>

#include "foundation/log.h"
#include "service/session/apply_control.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

CameraConfig LiveConfig::current() const {
    CameraConfig config = config_;
    if (board_) {
        config.background.kind = USE_SMART_WHITEBOARD;
        config.background.file = *board_;
    }
    return config;
}

void LiveConfig::setOverlays(OverlaySettings overlays) {
    config_.overlayEnabled = overlays.enabled;
    config_.overlayLayers = std::move(overlays.items);
}

void LiveConfig::apply(const CameraControl& control) {
    const bool inBoard = board_ || camera_.isInSmartWhiteboard();
    switch (control.type()) {
        case USE_SMART_WHITEBOARD:
            if (!board_) board_.emplace();
            if (control.param_type() == WHITEBOARD_JSON_PATH && control.has_param()) {
                board_ = control.param();
                ++config_.fileRevision;
            }
            return;
        case PAUSE_BLUR_REPLACE:
            // It names the background that is to come back.
            if (control.param() == ControlType_Name(USE_NORMAL)) config_.background.kind = kBareRoom;
            return;
        case USE_NORMAL:
            if (control.param_type() == END_BACKGROUND) break;
            board_.reset();
            if (control.param_type() == END_SMART_WHITEBOARD) return;
            if (inBoard) return;  // The background comes back.
            break;
        case USE_BACKGROUND_BLUR:
        case USE_BACKGROUND_REPLACE_IMAGE:
        case USE_BACKGROUND_REPLACE_VIDEO:
        case USE_CHROMA_KEY:
            if (!camera_.isInSmartWhiteboard()) board_.reset();  // Else it is chosen for afterwards.
            break;
        default:
            break;
    }
    applyControl(control, config_);
}

void LiveConfig::restore(const VirtualCamParam& stored) {
    applyStored(stored, config_);
}

void LiveConfig::forgetCamera() {
    camera_ = {};
    board_.reset();
}

void LiveConfig::follow(const PrivacyMonitor::State& camera) {
    constexpr int kReturn = 2;
    camera_ = camera;
    if (board_ && (camera.privacyOn || camera.state == kReturn)) {  // Both turn it away from the board.
        LOG_I() << "close Service Fun ";
        board_.reset();
    }
    // Without a background that is left to the client.
    if (camera.looksIntoRoom() && config_.background.hidesRoom()) board_.reset();
}

bool LiveConfig::effectWaitsForRoom() const {
    return config_.background.hidesRoom() && (board_ || camera_.showsOwnPicture());
}

void LiveConfig::describe(PipelineFrame& frame) const {
    frame.config = current();
    frame.privacyOn = camera_.privacyOn;
    frame.pauseBlurReplace = camera_.showsOwnPicture() || camera_.privacyOn;
}

}  // namespace korva::vcam
