#include "desktop/whiteboard/whiteboard_feature.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {
namespace {

/// The user has tapped the camera to track or to return. The report's privacy flag doesn't count here: it may
/// still be set just after the user has left privacy mode for the whiteboard.
bool takesCameraAway(const uvc::VideoModeAuxiliaryData& report) {
    return report.camera_clicked == 1 || report.camera_clicked == 2;
}

}  // namespace

WhiteboardFeature::WhiteboardFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                                     VirtualCameraZeruzezera& effects, PlainPicture& plainPicture)
    : surface_(cameras, previewer, plainPicture, effects.client(), effects.boundCamera()) {
    connect(&surface_, &SmartWhiteboardSurface::isSmartboardChanged, &previewer, [this, &previewer] {
        if (!surface_.isSmartboard()) previewer.closeVirtualCamera();
    });
    connect(&previewer, &CameraPreviewer::virtualStreamDeclined, this, [this] {
        surface_.setIsSmartboard(false);
        if (camera_ && isSmartWhiteBoard(camera_->modes().wanted()))
            surface_.smartWhiteBoardClicked(false, /*apply_preset=*/true);
    });
    connect(&cameras, &CameraZeruzezera::cameraChanged, this,
            [this, &cameras] { setCamera(cameras.camera()); });
    connect(&cameras, &CameraZeruzezera::resetStarted, this, [this] {
        surface_.setIsSmartboard(false);
        endLostSearch();
    });
}

void WhiteboardFeature::setCamera(CameraKorva* camera) {
    if (camera_) camera_->disconnect(this);
    camera_ = camera;
    surface_.setIsSmartboard(false);
    surface_.forgetCorners();
    if (!camera) return;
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
    endLostSearch();
}

void WhiteboardFeature::followPrivacy() {
    if (camera_ && camera_->privacyModeChecked()) surface_.setIsSmartboard(false);
    endLostSearch();
}

void WhiteboardFeature::endLostSearch() {
    if (!camera_ || camera_->privacyModeChecked() || surface_.isSmartboard()) return;
    if (camera_->modes().wanted() == VideoMode::SmartWhiteBoardQuery)
        surface_.smartWhiteBoardClicked(false, /*apply_preset=*/true);
}

}  // namespace Webcam
