#include "service/session/live_config.h"

#include <utility>

#include "foundation/log.h"
#include "service/session/apply_control.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

CameraConfig LiveConfig::current() const {
    CameraConfig config = config_;
    if (showsBoard()) {
        config.background.kind = USE_SMART_WHITEBOARD;
        config.background.file = board_->file;
    }
    return config;
}

/// Where a background hides the room, a camera that looks into it shows the background in place of the board.
bool LiveConfig::showsBoard() const {
    return board_ && (!config_.background.hidesRoom() || (cameraAnswers() && camera_.isInSmartWhiteboard()));
}

bool LiveConfig::showsOwnPicture() const {
    return cameraAnswers() && camera_.showsOwnPicture();
}

/// One that has been silent for longer than a change of its mode takes looks into the room, for all that is
/// known.
bool LiveConfig::cameraAnswers() const {
    constexpr std::chrono::seconds kLongestChange{3};
    return platform::clock::now() - camera_.asked < kLongestChange;
}

void LiveConfig::setOverlays(OverlaySettings overlays) {
    config_.overlayEnabled = overlays.enabled;
    config_.overlayLayers = std::move(overlays.items);
}

void LiveConfig::apply(const CameraControl& control) {
    const bool isInBoard = board_ || camera_.isInSmartWhiteboard();
    switch (control.type()) {
        case USE_SMART_WHITEBOARD:
            if (!board_) board_ = {.since = platform::clock::now()};
            if (control.param_type() == WHITEBOARD_JSON_PATH && control.has_param()) {
                board_->file = control.param();
                ++config_.fileRevision;
            }
            return;
        case USE_NORMAL: {
            // Older programs name nothing.
            const bool ends = control.param_type() == END_SMART_WHITEBOARD ||
                              (control.param_type() != END_BACKGROUND && isInBoard);
            if (!ends) break;
            board_.reset();
            return;
        }
        default:
            break;
    }
    applyControl(control, config_);
}

void LiveConfig::restore(const VirtualCamParam& stored) {
    applyStored(stored, config_);
}

void LiveConfig::useCamera(const std::string& displayName) {
    const std::string before = std::exchange(cameraName_, displayName);
    if (before.empty() || before == displayName) return;
    camera_ = {};
    board_.reset();
}

void LiveConfig::follow(const PrivacyMonitor::State& camera) {
    constexpr int kReturn = 2;
    camera_ = camera;
    if (!board_ || camera.asked < board_->since) return;  // Such an answer doesn't know of the board.
    const bool looksAtIt = camera.isInSmartWhiteboard();
    // Both turn it away from the board.
    if (camera.privacyOn || camera.state == kReturn || (board_->seen && !looksAtIt)) {
        LOG_I() << "close Service Fun ";
        board_.reset();
    } else {
        board_->seen = looksAtIt;
    }
}

bool LiveConfig::hangsOnCamera() const {
    return config_.background.hidesRoom() && (board_ || showsOwnPicture());
}

platform::clock::Duration LiveConfig::knownUntil() const {
    const bool rests = config_.background.hidesRoom() && (showsBoard() || showsOwnPicture());
    return rests ? camera_.asked : platform::clock::Duration::max();
}

void LiveConfig::describe(PipelineFrame& frame) const {
    frame.config = current();
    frame.privacyOn = camera_.privacyOn;
    frame.pauseBlurReplace = camera_.privacyOn || showsOwnPicture();
}

}  // namespace korva::vcam
