#include "desktop/whiteboard/whiteboard_feature.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {
namespace {

/// Fewer may mean that the camera has left the mode, of which the service hears sooner than this program.
constexpr int kStatusesUntilLost = 3;

/// The user has tapped the camera to track or to return. The report's privacy flag doesn't count here: it may
/// still be set just after the user has left privacy mode for the whiteboard.
bool takesCameraAway(const uvc::VideoModeAuxiliaryData& report) {
    return report.camera_clicked == 1 || report.camera_clicked == 2;
}

}  // namespace

WhiteboardFeature::WhiteboardFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                                     VirtualCameraZeruzezera& effects, PlainPicture& plainPicture)
    : effects_(effects), surface_(cameras, previewer, plainPicture, effects.client()) {
    followPreview(previewer);
    followService(effects.client());
    connect(&cameras, &CameraZeruzezera::cameraChanged, this,
            [this, &cameras] { setCamera(cameras.camera()); });
    connect(&cameras, &CameraZeruzezera::resetStarted, this, [this] { surface_.setIsSmartboard(false); });
}

void WhiteboardFeature::followPreview(const CameraPreviewer& previewer) {
    connect(&previewer, &CameraPreviewer::updateVideoFrame, &surface_,
            &SmartWhiteboardSurface::onProcessVideoFrame);
    connect(&previewer, &CameraPreviewer::isVerticalResolutionChanged, this,
            [this, &previewer] { surface_.setLandScreen(!previewer.isVerticalResolution()); });
    connect(&previewer, &CameraPreviewer::virtualStreamDeclined, this, [this] {
        surface_.setIsSmartboard(false);
        if (inMode_) surface_.smartWhiteBoardClicked(false, /*apply_preset=*/true);
    });
}

void WhiteboardFeature::followService(const VcamClient& service) {
    connect(&service, &VcamClient::notifySmartBoardChanged, this, [this](bool showsBoard) {
        surface_.onSmartWhiteBoardChanged(showsBoard);
        // The service ends with its last viewer, and the next one knows nothing of the board in use. One that
        // crashes may be back between two statuses, so a board that stays away counts as well.
        const bool isNew = !std::exchange(serviceRuns_, true);
        const bool missing = !showsBoard && boardInUse() && !camera_->privacyModeChecked();
        statusesWithoutBoard_ = missing ? statusesWithoutBoard_ + 1 : 0;
        if (missing && (isNew || statusesWithoutBoard_ % kStatusesUntilLost == 0)) surface_.showStoredBoard();
    });
    connect(&service, &VcamClient::notifyVirtualNoRunning, this, [this] {
        serviceRuns_ = false;
        surface_.onSmartWhiteBoardChanged(false);
    });
}

bool WhiteboardFeature::boardInUse() const {
    return camera_ && camera_->modes().mode() == VideoMode::SmartWhiteBoard && !surface_.isSmartboard();
}

void WhiteboardFeature::setCamera(CameraKorva* camera) {
    if (camera_) camera_->disconnect(this);
    camera_ = camera;
    surface_.setIsSmartboard(false);
    surface_.forgetCorners();
    setInMode(false);  // Also a camera that is in that mode itself has other corners.
    followMode();
    if (!camera) return;
    mirrored_ = camera->mirrorChecked();  // The stored board is mirrored like that already.
    flipped_ = camera->verticallyMirrorChecked();
    for (const auto changed :
         {&CameraKorva::mirrorCheckedChanged, &CameraKorva::verticallyMirrorCheckedChanged})
        connect(camera, changed, this, &WhiteboardFeature::followMirrors);
    connect(camera, &CameraKorva::videoModeChanged, this, &WhiteboardFeature::followMode);
    connect(camera, &CameraKorva::requestSetSmartboard, this,
            [this](bool open) { surface_.setIsSmartboard(open); });
    // Queued, because the camera's mode is taken from the same report only after this signal.
    connect(camera, &CameraKorva::privacyModeChanged, this, &WhiteboardFeature::followPrivacy,
            Qt::QueuedConnection);
    connect(camera, &CameraKorva::videoAuxdataChanged, this,
            [this](VideoMode, const uvc::VideoModeAuxiliaryData& report) {
                if (camera_->can(Capability::StateReport) && takesCameraAway(report))
                    surface_.setIsSmartboard(false);
            });
}

void WhiteboardFeature::followMirrors() {
    const bool wasMirrored = std::exchange(mirrored_, camera_->mirrorChecked());
    const bool wasFlipped = std::exchange(flipped_, camera_->verticallyMirrorChecked());
    const bool across = wasMirrored != mirrored_, vertically = wasFlipped != flipped_;
    if ((across || vertically) && boardInUse()) surface_.mirrorBoards(across, vertically);
}

/// Privacy closes the window and takes the board from the service, but the camera may keep its mode. A set-up
/// that was cut short would then show the bare room, with no window to end it.
void WhiteboardFeature::followPrivacy() {
    if (!camera_) return;
    if (camera_->privacyModeChecked()) {
        surface_.setIsSmartboard(false);
    } else if (boardInUse()) {
        surface_.showStoredBoard();
    } else if (inMode_ && !surface_.isSmartboard()) {
        surface_.smartWhiteBoardClicked(false, /*apply_preset=*/true);
    }
}

void WhiteboardFeature::followMode() {
    setInMode(camera_ && camera_->smartWhiteMode());
}

/// However the camera has left the mode, the service must stop showing the board. A background effect that
/// was paused for it has come back by now and has taken its place; switching off would end that effect.
void WhiteboardFeature::setInMode(bool inMode) {
    const bool wasInMode = std::exchange(inMode_, inMode);
    const bool replaced = effects_.isBlurred() || effects_.isBackReplace();
    if (wasInMode && !inMode_ && !replaced) surface_.DisableVirtualSmartWhite();
}

}  // namespace Webcam
