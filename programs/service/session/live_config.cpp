/*
 * Works out what is to happen to each picture from three sources: what clients ask for (apply),
 * what is stored for the camera (restore) and the camera's last answer (follow). They are kept
 * apart and only combined on reading, in current and describe, so the chosen background is still
 * there when a board ends. For another camera useCamera comes first, then restore; until then
 * choice_ is empty.
 */
#include "service/session/live_config.h"

#include <limits>
#include <utility>

#include "foundation/log.h"
#include "foundation/text.h"
#include "service/session/apply_control.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

// No stored number can be larger, so isOlderThan stays false once a client has chosen.
constexpr std::int32_t kByClient = std::numeric_limits<std::int32_t>::max();

// Reads the first plane as one byte of brightness per pixel, at the centres of 16 x 16 equal
// cells. In a picture 1920 wide, x runs 60, 180 and so on up to 1860, so it stays inside. Up to
// two of the 256 samples may be brighter than 32.
bool isBlack(const AVFrame& picture) {
    constexpr int kSamples = 16;  // In each direction.
    constexpr int kBrightestBlack = 32;
    constexpr int kMostBright = 2;
    int bright = 0;
    for (int i = 0; i < kSamples * kSamples; ++i) {
        const int x = (i % kSamples * 2 + 1) * picture.width / (2 * kSamples);
        const int y = (i / kSamples * 2 + 1) * picture.height / (2 * kSamples);
        bright += picture.data[0][static_cast<std::ptrdiff_t>(y) * picture.linesize[0] + x] > kBrightestBlack;
    }
    return bright <= kMostBright;
}

}  // namespace

CameraConfig LiveConfig::current() const {
    CameraConfig config = config_;
    config.background = background();
    if (showsBoard()) {
        config.background.kind = USE_SMART_WHITEBOARD;
        config.background.file = board_->file;
    }
    return config;
}

Background LiveConfig::background() const {
    return hidden(config_.background, keptBlur());
}

std::int32_t LiveConfig::keptBlur() const {
    // A lost background needs a blur even where the call asks for none.
    return call_.blur == 0 && isLost_ ? kUsualBlur : call_.blur;
}

bool LiveConfig::looksAtBoard() const {
    return board_ && cameraAnswers() && camera_.isInSmartWhiteboard();
}

/// Where a background hides the room, it also does so for a camera that looks into it, and for a board whose
/// corners can't be read: all of the room would pass for that.
bool LiveConfig::showsBoard() const {
    if (camera_.privacyOn) return false;
    // Covers two cases: without a board this is false, and with one but no background that hides
    // the room it is true, wherever the camera looks.
    if (!board_ || !background().hidesRoom()) return board_.has_value();
    return looksAtBoard() && board_->content.board(board_->content.select);
}

/// One that only stands in for the call's has been left so, and nobody has chosen to show that.
bool LiveConfig::showsOwnPicture() const {
    const CameraId due = call_.due();
    const bool standsIn = due != CameraId() && !isSame(due, used_);
    return cameraAnswers() && camera_.showsOwnPicture() && !standsIn;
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

bool LiveConfig::apply(const CameraControl& control) {
    const bool isInBoard = board_ || camera_.isInSmartWhiteboard();
    switch (control.type()) {
        case USE_SMART_WHITEBOARD:
            toldOfBoard_ = true;
            // A repeated request keeps the board with its time and `seen`, so the wait for the
            // camera doesn't start again.
            if (!board_) board_ = {.since = platform::clock::now(), .seen = camera_.isInSmartWhiteboard()};
            if (control.param_type() == WHITEBOARD_JSON_PATH && control.has_param())
                nameBoard(control.param());
            return true;
        case USE_NORMAL: {
            // Older programs name nothing.
            const bool ends = control.param_type() == END_SMART_WHITEBOARD ||
                              (control.param_type() != END_BACKGROUND && isInBoard);
            // Anything else goes on as a change of the background below, and the board stays.
            if (!ends) break;
            toldOfBoard_ = true;
            board_.reset();
            return true;
        }
        default:
            break;
    }
    const bool setsBackground = control.type() == kBareRoom || Background{.kind = control.type()}.hidesRoom();
    const PictureEffects before = config_.effects;
    applyControl(control, config_);
    if (setsBackground) {
        isLost_ = false;
        call_.choose(config_.background);
    }
    // The values are in config_ even so, until restore puts the stored ones over them.
    if (!choice_) return false;
    if (setsBackground || config_.effects != before) choice_ = kByClient;
    return true;
}

// Needs a board_. The revision rises even when the same file is named again, as its content has
// been read anew.
void LiveConfig::nameBoard(const std::string& file) {
    board_->file = file;
    board_->content = ReadWhiteboardFile(text::pathFromUtf8(file)).content;
    ++config_.fileRevision;
}

void LiveConfig::restore(const VirtualCamParam& stored, const Background& own) {
    const PictureEffects effects = config_.effects;
    applyStored(stored, config_);
    if (choice_ == kByClient) {
        config_.effects = effects;
    } else {
        // What a client has set before may not be in the file yet.
        if (choice_ || own.hidesRoom()) config_.background = own;
        choice_ = stored.background_chosen;
    }
    isLost_ = stored.isLost;
    boardFile_ = text::toUtf8(WhiteboardFileOf(stored.sn));
}

bool LiveConfig::isOlderThan(const VirtualCamParam& stored) const {
    // With choice_ 4, a stored 5 with another background is newer; a stored 4 is not.
    return choice_ && !stored.isLost && *choice_ < stored.background_chosen &&
           backgroundOf(stored) != config_.background;
}

void LiveConfig::useCamera(const CameraId& camera) {
    const CameraId before = std::exchange(used_, camera);
    // The first camera takes over what clients have asked for before it was known, and the same
    // one opened again loses nothing.
    if (before.name.empty() || isSame(before, camera)) return;
    config_.background = {};
    choice_.reset();
    camera_ = {};
    board_.reset();
    toldOfBoard_ = false;
}

void LiveConfig::beginCall(std::int32_t lastChoice, bool isCertain) {
    call_.begin(used_, background(), lastChoice, isCertain);
}

void LiveConfig::see(const AVFrame& picture, bool byOthers) {
    call_.see(used_, !camera_.privacyOn && !isBlack(picture), byOthers);
}

void LiveConfig::follow(const PrivacyMonitor::State& camera) {
    constexpr int kReturn = 2;
    // This line and the next compare the new answer with the one before, so both must come before
    // camera_ is replaced.
    if (looksAtBoard() && camera.mirroring != camera_.mirroring) mirroredAt_ = platform::clock::now();
    // Only the first such answer sets the time; if each did, describe would keep starting its
    // delay again. After a silence that cameraAnswers doesn't accept, it counts as a new
    // beginning.
    if (camera.showsOwnPicture() && !showsOwnPicture()) restingSince_ = camera.asked;
    camera_ = camera;
    const bool turnsHome = camera.state == kReturn;
    if (!camera.isInSmartWhiteboard()) {
        // The next time the camera enters the mode by itself, its stored board may be taken up
        // again.
        toldOfBoard_ = false;
    } else if (turnsHome) {
        toldOfBoard_ = true;  // It may keep its mode, and the room is where the board was.
    } else if (!toldOfBoard_ && !board_ && camera.videoMode == uvc::VideoMode::SmartWhiteBoard) {
        board_ = Board{};
        nameBoard(boardFile_);
        // Without a chosen board all of the room would pass for it.
        if (!board_->content.board(board_->content.select)) board_.reset();
    }
    if (!board_ || camera.asked < board_->since) return;  // Such an answer doesn't know of the board.
    const bool looksAtIt = camera.isInSmartWhiteboard();
    // A board that was just asked for survives answers in normal mode while `seen` is false. Once
    // an answer has shown the camera in the mode, the next one without it ends the board.
    if (turnsHome || (board_->seen && !looksAtIt)) {
        LOG_I() << "close Service Fun ";
        board_.reset();
    } else {
        board_->seen = looksAtIt;
    }
}

VideoResolution LiveConfig::due(const VideoResolution& wanted) const {
    if (!board_ || board_->content.fits(wanted.width, wanted.height)) return wanted;
    const VideoResolution found{board_->content.picture->width, board_->content.picture->height, wanted.fps};
    // A size without a mode can't be asked for. The board then ends in useResolution if it doesn't
    // fit what was opened.
    return found.modeIndex() < 0 ? wanted : found;
}

void LiveConfig::useResolution(const VideoResolution& opened) {
    if (!board_ || board_->content.fits(opened.width, opened.height)) return;
    board_.reset();
    // Otherwise follow would take up the stored board again at the next answer, as the camera may
    // still be in that mode.
    toldOfBoard_ = true;
}

bool LiveConfig::hangsOnCamera() const {
    return board_ || (background().hidesRoom() && showsOwnPicture());
}

platform::clock::Duration LiveConfig::knownUntil() const {
    // Unlike hangsOnCamera, a board that the camera doesn't look at yet holds no picture back.
    const bool depends = looksAtBoard() || (background().hidesRoom() && showsOwnPicture());
    return depends ? camera_.asked : platform::clock::Duration::max();
}

void LiveConfig::describe(PipelineFrame& frame, platform::clock::Duration came) const {
    // Pictures from before may still be on their way.
    constexpr std::chrono::milliseconds kLongestWay{400};
    frame.config = current();
    frame.privacyOn = camera_.privacyOn;
    // If the rest began at 10.0 s, a picture from 10.3 s still gets its background and one from
    // 10.4 s goes without. Privacy doesn't wait.
    frame.pauseBlurReplace = camera_.privacyOn || (showsOwnPicture() && came - restingSince_ >= kLongestWay);
    frame.mirroring = camera_.mirroring;
    // Also holds for pictures that came before the change, where the difference is negative.
    if (came - mirroredAt_ < kLongestWay) frame.mirroring.reset();
}

}  // namespace korva::vcam
