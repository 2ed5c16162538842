/*
 * Runs the whiteboard window as a state machine in which enter() is the one place that changes the
 * stage, stops the scan and holds or drops the plain picture. Opening prepares the camera and
 * starts a scan; its result fills model_, which stores the boards and has the service show one. A
 * rescan first asks the service to stop showing a board and goes on when the service reports that.
 * Choosing or adjusting a board changes the file first and then has the service show it, since the
 * service goes by the file's selection.
 */
#include "desktop/whiteboard/smart_whiteboard_surface.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/plain_picture.h"
#include "desktop/virtual_camera/service/vcam_client.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

constexpr int kNoZoom = 100;  ///< In per cent.

/// These modes set the zoom themselves, so theirs isn't the user's.
bool zoomsByItself(VideoMode mode) {
    return mode == VideoMode::WhiteBoard || mode == VideoMode::OverheadShot || mode == VideoMode::DeskView;
}

/// The camera tells how far it is, in per cent.
bool isSettling(uvc::UVCCameraExtendZeruzezera& camera) {
    std::int32_t status = 0;
    // A status that can't be read counts as settled, and so do 0 and 100; a status of 40 counts as
    // settling.
    return camera.GetWhiteboardStatus(status) && status != 0 && status != 100;
}

}  // namespace

SmartWhiteboardSurface::SmartWhiteboardSurface(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                                               PlainPicture& plainPicture, const VcamClient& service,
                                               const BoundCamera& boundCamera)
    : cameras_(cameras),
      previewer_(previewer),
      plainPicture_(plainPicture),
      model_(cameras, boundCamera, this) {
    connect(&service, &VcamClient::notifySmartBoardChanged, this, &Self::onSmartWhiteBoardChanged);
    // A service that isn't running shows no board either. Without this, a rescan could wait in
    // Clearing for a notice that doesn't come.
    connect(&service, &VcamClient::notifyVirtualNoRunning, this, [this] { onSmartWhiteBoardChanged(false); });
    connect(&previewer, &CameraPreviewer::isVerticalResolutionChanged, this, &Self::landScreenChanged);
    connect(&previewer, &CameraPreviewer::updateVideoFrame, this, [this](const QVideoFrame& frame) {
        if (sink_ && isSmartboard()) sink_->setVideoFrame(frame);
    });
    connect(&scan_, &WhiteboardScan::scanned, this, &Self::GetScanResult);
}

void SmartWhiteboardSurface::enter(Stage stage) {
    // Taken before stage_ changes, so that isSmartboardChanged goes out only when the window opens
    // or closes, not on each step between open stages.
    const bool wasOpen = isSmartboard();
    stage_ = stage;
    if (stage != Stage::Scanning) scan_.StopScanThread();
    // A light overlay would count as a board, and a blur would hide the corners from the user.
    if (stage != Stage::Scanning && stage != Stage::Adjusting) {
        plain_.reset();
    } else if (!plain_) {
        plain_ = plainPicture_.request({});
    }
    emit stageChanged();
    if (isSmartboard() != wasOpen) emit isSmartboardChanged();
}

void SmartWhiteboardSurface::setSeen(std::optional<WhiteboardScan::Result> seen) {
    seen_ = std::move(seen);
    // The rows belong to the result. They go with it, but stay when a new result comes in, as
    // GetScanResult has filled them just before.
    if (!seen_) model_.clear();
    emit boardsChanged();
}

void SmartWhiteboardSurface::report(const char* button) const {
    EventTracker::instance()->ReportEventWithCameraInfo("click_whiteboard_button", {{"button_name", button}});
}

// Opening and closing

void SmartWhiteboardSurface::setIsSmartboard(bool open) {
    if (open == isSmartboard()) return;
    // Passing true keeps the preset selection as it is. Without an active camera the call returns
    // early and the window stays closed.
    if (open) return smartWhiteBoardClicked(true);
    if (CameraKorva* const camera = cameras_.camera()) emit camera->presetSceneCancelSelected();
    enter(Stage::Closed);
    setSeen({});
    // An empty frame replaces the last picture, which the sink would otherwise keep.
    if (sink_) sink_->setVideoFrame({});
}

void SmartWhiteboardSurface::smartWhiteBoardClicked(bool enable, bool apply_preset) {
    CameraKorva* const camera = cameras_.camera();
    // Only entering depends on the window: leaving also works when it is closed, as the mode
    // outlives it.
    if (!camera || (enable && isSmartboard())) return;
    // This must come before the mode changes, because enterMode and scanSources both ask for the
    // previous mode.
    camera->modes().rememberAsPrevious();
    enable ? enterMode(*camera) : leaveMode(*camera);
    if (!apply_preset) emit camera->presetSceneCancelSelected();
}

void SmartWhiteboardSurface::enterMode(CameraKorva& camera) {
    if (camera.autoFramingMode() || camera.autoTrackingMode() || camera.people().modeChangePending())
        camera.people().exitTracking();
    // The scan takes its frames from the previewer's stream, so the preview has to run.
    if (previewer_.state() == PreviewState::PreviewClosed) previewer_.startPreview();
    previewer_.setVirtual(true);
    // The zoom is saved before resetZoom sets it to 1; the other way round, leaving would bring
    // back 100 per cent instead of the user's zoom.
    camera.ptz().setSavedZoom(zoomsByItself(camera.modes().previousVideoMode()) ? kNoZoom
                                                                                : camera.ptz().zoomPercent());
    resetZoom();
    constexpr auto kMode = VideoMode::SmartWhiteBoardQuery;
    // A refusal is only logged, and the scan and the ordinary mode change below still go ahead.
    if (!camera.link().vendor->SetSmartWhiteboardMode(static_cast<std::int32_t>(kMode)))
        LOG_E() << "failed to ForceSetSmartWhiteBoard";
    scan();
    camera.modes().send(kMode);
}

void SmartWhiteboardSurface::leaveMode(CameraKorva& camera) {
    // If another mode is wanted by now, that mode and its zoom are left alone.
    if (isSmartWhiteBoard(camera.modes().wanted())) {
        camera.modes().send(VideoMode::Normal);
        // The saved zoom is in per cent and setZoom takes a factor: 150 becomes 1.5.
        camera.ptz().setZoom(camera.ptz().savedZoom() / 100.0);
    }
    report("exit");
}

void SmartWhiteboardSurface::resetZoom() {
    if (CameraKorva* const camera = cameras_.camera()) camera->ptz().setZoom(1);
}

// Scanning

void SmartWhiteboardSurface::scan() {
    // This also empties the model, which takeScanned relies on when it numbers its rows from 0.
    setSeen({});
    LOG_I() << "start Scan";
    model_.SetCameraWhiteBoardMode(SmartWhiteBoard::CameraMode::Searching, corners_);
    scan_.StartScanThread(scanSources());
    enter(Stage::Scanning);
}

WhiteboardScan::Sources SmartWhiteboardSurface::scanSources() const {
    const CameraKorva* const camera = cameras_.camera();
    const VideoMode before = camera ? camera->modes().previousVideoMode() : VideoMode::Normal;
    const auto vendor = camera ? camera->link().vendor : nullptr;
    // The sources hold the vendor pointer itself and a reference to the stream, so the previewer
    // must outlive the scan. Without a camera, cameraSettles answers false.
    return {.turningBack = before == VideoMode::WhiteBoard || before == VideoMode::DeskView,
            .cameraSettles = [vendor] { return vendor && isSettling(*vendor); },
            .frame = [&stream = previewer_.stream()] { return stream.plainFrame(); }};
}

void SmartWhiteboardSurface::GetScanResult(const WhiteboardScan::Result& result) {
    LOG_I() << "SmartWhiteCount:" << result.boards.size();
    // A look that finds nothing leaves the stage at Scanning and only turns the count from -1 to
    // 0.
    if (!result.boards.isEmpty()) {
        LOG_I() << "Scan over";
        enter(Stage::Choosing);
        model_.takeScanned(result.boards, result.picture);
    }
    // Comes after takeScanned, so that whoever hears boardsChanged finds the rows and the selected
    // id in place.
    setSeen(result);
}

void SmartWhiteboardSurface::rescanWhiteBoard() {
    closeVirtualSmartWhite();
    setSeen({});
    // No scan starts here: onSmartWhiteBoardChanged starts it once the service reports that no
    // board is shown.
    enter(Stage::Clearing);
    report("rescan");
}

void SmartWhiteboardSurface::onSmartWhiteBoardChanged(bool enable) {
    // Adjusting also has the service stop showing the board. The stage check keeps that notice
    // from starting a scan over the user's work.
    if (enable || stage_ != Stage::Clearing) return;
    LOG_I() << "virtual_notify_smart_whiteBoard_status_: " << true;
    scan();
}

void SmartWhiteboardSurface::closeVirtualSmartWhite() {
    LOG_I() << "close virtual the smart whiteboard screen ";
    model_.StartSmartWhiteBoard(false);
}

// Choosing and adjusting

void SmartWhiteboardSurface::selectSmartWhiteBoardTemplate(int i) {
    LOG_I() << "selectSmartWhiteBoardTemplateID: " << i;
    const RectanglesFile file = boardsFile();
    // The selection must be in the file before StartSmartWhiteBoard, as the service shows the
    // board selected there.
    file.select(i);
    corners_ = file.read(i);
    enter(Stage::Choosing);
    model_.SelectItem(i);
    model_.StartSmartWhiteBoard(true);
    emit boardsChanged();
}

void SmartWhiteboardSurface::setAdjustSmartWhite(bool adjust) {
    if (adjust == adjustSmartWhite()) return;
    if (adjust) {
        enter(Stage::Adjusting);
        closeVirtualSmartWhite();
        report("frame");
    } else if (smartWhiteCount() > 0) {
        resetZoom();
        selectSmartWhiteBoardTemplate(curUseID());
    } else {
        rescanWhiteBoard();
    }
}

bool SmartWhiteboardSurface::landScreen() const {
    return !previewer_.isVerticalResolution();
}

RectanglesFile SmartWhiteboardSurface::boardsFile() const {
    return model_.file(sink_ ? sink_->videoFrame().size() : QSize());
}

QList<QPoint> SmartWhiteboardSurface::getCurSmartWhitePoints(int i, int width, int height) const {
    LOG_I() << "getCurSmartWhitePointsID: " << i;
    // A corner outside the picture would be out of the user's reach.
    const auto place = [](double share, int side) {
        // In a width of 640, a share of 0.25 gives 160 and one of 1.3 gives 640.
        return static_cast<int>(std::clamp(share, 0.0, 1.0) * side);
    };
    QList<QPoint> points;
    for (const QPointF& corner : boardsFile().read(i == -1 ? 0 : i))
        points.emplace_back(place(corner.x(), width), place(corner.y(), height));
    return points;
}

void SmartWhiteboardSurface::sendAndConvert(int i, QList<QPointF> points, int width, int height) {
    // The stage has to be asked before enter(Choosing) below changes it. In an area of 640 x 360,
    // the point (160, 90) is stored as (0.25, 0.25).
    if (adjustSmartWhite()) {
        for (QPointF& point : points)
            point = {point.x() / width, point.y() / height};
        boardsFile().edit(i, points);
    }
    corners_ = points;
    model_.SetCameraWhiteBoardMode(SmartWhiteBoard::CameraMode::Showing, points);
    enter(Stage::Choosing);
    // Comes last, so that the service finds the edited corners and the new selection in the file.
    model_.StartSmartWhiteBoard(true);
}

}  // namespace Webcam

#include "moc_smart_whiteboard_surface.cpp"
