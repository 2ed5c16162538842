/*
 * Feeds the two area editors, for tracking and for forbidden areas, with frames, camera positions
 * and camera changes, and closes them when the preview closes, a reset starts or privacy mode goes
 * on. While an editor is open, a plain picture stays requested and positions are polled in a loop:
 * the timer asks the camera, its report goes to both editors, and that report starts the timer
 * again.
 */
#include "desktop/areas/areas_feature.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/plain_picture.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

/// By itself a camera reports once a second, and what the editors show would trail the picture by as much.
constexpr auto kPositionInterval = 100ms;

}  // namespace

AreasFeature::AreasFeature(CameraZeruzezera& cameras, CameraPreviewer& previewer, PlainPicture& plainPicture)
    : forbiddenAreas_(previewer), plainPicture_(plainPicture) {
    followPreview(previewer);
    // Single shot, so that the next request waits for a report instead of piling up on a slow
    // camera. If an answer is lost, the camera's own report sets the loop going again.
    askPosition_.setSingleShot(true);
    askPosition_.setInterval(kPositionInterval);
    askPosition_.callOnTimeout(this, [this] { camera_->modes().updateVideoMode(); });
    connect(&trackingArea_, &TrackAreaSurface::enterSettingPageChanged, this, &AreasFeature::followEditors);
    connect(&forbiddenAreas_, &TrackForbiddenAreaSurface::enterSettingPageChanged, this,
            &AreasFeature::followEditors);
    connect(&cameras, &CameraZeruzezera::cameraChanged, this,
            [this, &cameras] { setCamera(cameras.activeCamera()); });
    connect(&cameras, &CameraZeruzezera::resetStarted, this, [this] {
        forbiddenAreas_.delPanoImageGenerate();
        closeEditors();
    });
}

bool AreasFeature::editorOpen() const {
    return trackingArea_.takesCamera() || forbiddenAreas_.enterSettingPage();
}

void AreasFeature::closeEditors() {
    trackingArea_.setEnterSettingPage(false);
    forbiddenAreas_.setEnterSettingPage(false);
}

void AreasFeature::closeAndWait() {
    closeEditors();
    forbiddenAreas_.waitForSweep();
    if (camera_) camera_->monitor().waitForSeries();
}

void AreasFeature::followPreview(const CameraPreviewer& previewer) {
    connect(&previewer, &CameraPreviewer::updateVideoFrame, this, [this](const QVideoFrame& frame) {
        forbiddenAreas_.onProcessVideoFrame(frame);
        trackingArea_.onProcessVideoFrame(frame);
    });
    connect(&previewer, &CameraPreviewer::isVerticalResolutionChanged, &forbiddenAreas_,
            &TrackForbiddenAreaSurface::onPictureChanged);
    // An editor would stay black, and cover the preview's word on what has happened.
    connect(&previewer, &CameraPreviewer::stateChanged, this, [this, &previewer] {
        if (previewer.state() == PreviewState::PreviewClosed) closeEditors();
    });
}

void AreasFeature::setCamera(const std::shared_ptr<CameraKorva>& camera) {
    // Otherwise the old camera's reports would still reach the editors, and a camera chosen again
    // would be connected twice.
    if (camera_) camera_->disconnect(this);
    forbiddenAreas_.onCameraChanged(camera);
    trackingArea_.onCameraChanged(camera);
    askPosition_.stop();  // An editor that closes may have started it.
    // Only the bare pointer is taken, so this object doesn't keep the camera alive.
    camera_ = camera.get();
    if (camera_) followCamera();
}

void AreasFeature::followEditors() {
    // Both editors share one request: with both open, closing one keeps it, and closing the last
    // gives it back.
    if (!editorOpen())
        plain_.reset();
    else if (!plain_)
        plain_ = plainPicture_.request({});
    askPositionSoon();
}

void AreasFeature::askPositionSoon() {
    // Closing the editors doesn't stop a timer that is already running. One more request may go
    // out, and takeReport() drops its answer.
    if (editorOpen()) askPosition_.start();
}

void AreasFeature::takeReport(GimbalAngles angles) {
    if (!angles.valid() || !editorOpen()) return;
    forbiddenAreas_.onGetPTZFromCamera(angles);
    trackingArea_.onGetPTZFromCamera(angles);
    askPositionSoon();
}

void AreasFeature::followCamera() {
    connect(camera_, &CameraKorva::videoAuxdataChanged, this,
            [this](VideoMode, const uvc::VideoModeAuxiliaryData& report) {
                takeReport({report.yaw, report.pitch});
            });
    for (const auto changed :
         {&CameraKorva::mirrorCheckedChanged, &CameraKorva::verticallyMirrorCheckedChanged,
          &CameraKorva::cameraRotateChanged})
        connect(camera_, changed, this, [this] { forbiddenAreas_.onPictureChanged(); });
    connect(camera_, &CameraKorva::privacyModeChanged, this, [this] {
        if (camera_->privacyModeChecked()) closeEditors();
    });
    // A camera can't do both.
    connect(camera_, &CameraKorva::horizontalCorrectionCheckStateChanged, this, [this] {
        // This works one way: switching the correction on turns the forbidden area off, but
        // switching it off doesn't bring the area back.
        if (camera_->can(Capability::HorizontalCorrection) && camera_->horizontalCorrectionChecked())
            forbiddenAreas_.setEnableForbiddenArea(false);
    });
}

}  // namespace Webcam
