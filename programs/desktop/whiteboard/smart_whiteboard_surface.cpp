#include "desktop/whiteboard/smart_whiteboard_surface.h"

#include <QVideoFrameFormat>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/plain_picture.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kRescanInterval = 1s;
constexpr int kNoZoom = 100;  ///< In per cent.

/// These modes set the zoom themselves, so theirs isn't the user's.
bool zoomsByItself(VideoMode mode) {
    return mode == VideoMode::WhiteBoard || mode == VideoMode::OverheadShot || mode == VideoMode::DeskView;
}

/// The camera tells how far it is, in per cent.
bool isSettling(uvc::UVCCameraExtendZeruzezera& camera) {
    std::int32_t status = 0;
    return camera.GetWhiteboardStatus(status) && status != 0 && status != 100;
}

}  // namespace

SmartWhiteboardSurface::SmartWhiteboardSurface(CameraZeruzezera& cameras, CameraPreviewer& previewer,
                                               PlainPicture& plainPicture, VcamClient& service)
    : cameras_(cameras), previewer_(previewer), plainPicture_(plainPicture), model_(cameras, service, this) {
    rescan_.setInterval(
        std::chrono::duration_cast<std::chrono::milliseconds>(platform::clock::onMachine(kRescanInterval)));
    connect(&rescan_, &QTimer::timeout, this, &Self::OnRescanTimer);
    connect(&scan_, &WhiteboardScan::scanned, this, &Self::GetScanResult);
}

// The camera's mode

void SmartWhiteboardSurface::smartWhiteBoardClicked(bool enable, bool apply_preset) {
    CameraKorva* const camera = cameras_.camera();
    if (!camera) return;
    camera->modes().rememberAsPrevious();
    enable ? enterMode(*camera) : leaveMode(*camera);
    if (!apply_preset) emit camera->presetSceneCancelSelected();
}

void SmartWhiteboardSurface::enterMode(CameraKorva& camera) {
    if (camera.autoFramingMode() || camera.autoTrackingMode() || camera.people().modeChangePending())
        camera.exitTrackingMode();
    if (previewer_.state() == PreviewState::PreviewClosed) previewer_.startPreview();
    camera.setDefaultZoom(zoomsByItself(camera.modes().previousVideoMode()) ? kNoZoom
                                                                            : camera.ptz().zoomPercent());
    resetZoom();
    update(scanLine_, true, &Self::enableScanLineChanged);
    setStartScan(true);
    setAdjustSmartWhite(false);
    camera.setVideoModeToCamera(VideoMode::SmartWhiteBoardQuery);
}

void SmartWhiteboardSurface::leaveMode(CameraKorva& camera) {
    if (isSmartWhiteBoard(camera.modes().wanted())) {
        camera.setVideoModeToCamera(VideoMode::Normal);
        camera.setZoom(camera.ptz().savedZoom() / 100.0);
    }
    ShowBlackFrame();
    report("exit");
}

void SmartWhiteboardSurface::ForceSetSmartWhiteMode(VideoMode mode) const {
    const CameraKorva* const camera = cameras_.camera();
    if (camera && !camera->GetExtendZeruzezera()->SetSmartWhiteboardMode(static_cast<std::int32_t>(mode)))
        LOG_E() << "failed to ForceSetSmartWhiteBoard";
}

void SmartWhiteboardSurface::resetZoom() {
    if (CameraKorva* const camera = cameras_.camera()) camera->setZoom(1);
}

// The window

void SmartWhiteboardSurface::setIsSmartboard(bool open) {
    if (std::exchange(open_, open) == open) return;
    if (CameraKorva* const camera = cameras_.camera()) emit camera->presetSceneCancelSelected();
    if (open) {
        ForceSetSmartWhiteMode(VideoMode::SmartWhiteBoardQuery);
        previewer_.setVirtual(true);
    } else {
        endSetUp();
    }
    emit isSmartboardChanged();
}

void SmartWhiteboardSurface::endSetUp() {
    setAdjustSmartWhite(false);
    update(autobox_, false, &Self::smartWhiteAutoboxChanged);
    update(scanLine_, false, &Self::enableScanLineChanged);
    setStartScan(false);
    rescan_.stop();
    setSmartWhiteCount(-1);
    model_.clear();
    update(frameUrl_, {}, &Self::previewerFrameUrlChanged);
    if (sink_) sink_->setVideoFrame({});
}

void SmartWhiteboardSurface::onProcessVideoFrame(const QVideoFrame& frame) {
    if (sink_ && open_) sink_->setVideoFrame(frame);
    // A light overlay would count as a board, and a blur would hide the corners from the user.
    if ((startScan_ || adjusting_) && !plain_ && previewer_.isVirtual()) plain_ = plainPicture_.request({});
}

void SmartWhiteboardSurface::ShowBlackFrame() {
    if (!sink_ || !sink_->videoFrame().isValid()) return;
    QVideoFrame black(QVideoFrameFormat(sink_->videoFrame().size(), QVideoFrameFormat::Format_RGBX8888));
    if (!black.map(QVideoFrame::WriteOnly)) return;
    std::fill_n(black.bits(0), black.mappedBytes(0), 0);
    black.unmap();
    sink_->setVideoFrame(black);
}

void SmartWhiteboardSurface::report(const char* button) const {
    EventTracker::instance()->ReportEventWithCameraInfo("click_whiteboard_button", {{"button_name", button}});
}

// Scanning

void SmartWhiteboardSurface::setStartScan(bool start) {
    startScan_ = start;
    if (start) {
        model_.clear();
        update(curUseID_, 0, &Self::curUseIDChanged);
        LOG_I() << "start Scan";
        model_.SetCameraWhiteBoardMode(SmartWhiteBoard::CameraMode::Searching, corners_);
        scan_.StartScanThread(scanSources());
    } else {
        LOG_I() << "Scan over";
        scan_.StopScanThread();
        plain_.reset();
    }
    emit startScanChanged();
}

WhiteboardScan::Sources SmartWhiteboardSurface::scanSources() const {
    const CameraKorva* const camera = cameras_.camera();
    const VideoMode before = camera ? camera->modes().previousVideoMode() : VideoMode::Normal;
    const auto vendor = camera ? camera->GetExtendZeruzezera() : nullptr;
    return {.turningBack = before == VideoMode::WhiteBoard || before == VideoMode::DeskView,
            .cameraSettles = [vendor] { return vendor && isSettling(*vendor); },
            .frame = [&stream = previewer_.stream()] { return stream.plainFrame(); }};
}

void SmartWhiteboardSurface::GetScanResult(const WhiteboardScan::Result& result) {
    if (!result.boards.isEmpty()) plain_.reset();  // Before the service shows the board in its place.
    model_.takeScanned(result.boards, result.landscape);
    LOG_I() << "SmartWhiteCount:" << result.boards.size();
    setSmartWhiteCount(static_cast<int>(result.boards.size()));
    if (result.boards.isEmpty()) return;
    update(frameUrl_, result.thumbnail, &Self::previewerFrameUrlChanged);
    update(startScan_, false, &Self::startScanChanged);
    update(scanLine_, false, &Self::enableScanLineChanged);
}

void SmartWhiteboardSurface::setSmartWhiteCount(int count) {
    count_ = count;
    emit smartWhiteCountChanged();
}

void SmartWhiteboardSurface::rescanWhiteBoard() {
    closeVirtualSmartWhite();
    update(scanLine_, true, &Self::enableScanLineChanged);
    rescan_.start();
    setSmartWhiteCount(-1);
    update(frameUrl_, {}, &Self::previewerFrameUrlChanged);
    report("rescan");
}

void SmartWhiteboardSurface::OnRescanTimer() {
    if (virtual_notify_smart_whiteBoard_status_) return;
    rescan_.stop();
    if (open_ && !adjusting_) setStartScan(true);
}

void SmartWhiteboardSurface::onSmartWhiteBoardChanged(bool enable) {
    const bool before = std::exchange(virtual_notify_smart_whiteBoard_status_, enable);
    if (before != enable) LOG_I() << "virtual_notify_smart_whiteBoard_status_: " << before;
}

void SmartWhiteboardSurface::closeVirtualSmartWhite() {
    LOG_I() << "close virtual the smart whiteboard screen ";
    DisableVirtualSmartWhite();
}

// Choosing and adjusting

void SmartWhiteboardSurface::showStoredBoard() {
    plain_.reset();  // Its end would take the board away again.
    model_.StartSmartWhiteBoard(true);
}

void SmartWhiteboardSurface::selectSmartWhiteBoardTemplate(int i) {
    model_.SelectItem(i);
    LOG_I() << "selectSmartWhiteBoardTemplateID: " << i;
    const RectanglesFile file = model_.file();
    file.select(i);
    corners_ = file.read(i);
    showStoredBoard();
}

void SmartWhiteboardSurface::setAdjustSmartWhite(bool adjust) {
    if (adjust) {
        update(scanLine_, false, &Self::enableScanLineChanged);
        pointsAdjusted_ = true;
    }
    update(adjusting_, adjust, &Self::adjustSmartWhiteChanged);
}

QList<QPoint> SmartWhiteboardSurface::getCurSmartWhitePoints(int i, int width, int height) const {
    LOG_I() << "getCurSmartWhitePointsID: " << i;
    // A corner outside the picture would be out of the user's reach.
    const auto place = [](double share, int side) {
        return static_cast<int>(std::clamp(share, 0.0, 1.0) * side);
    };
    QList<QPoint> points;
    for (const QPointF& corner : model_.file().read(i == -1 ? 0 : i))
        points.emplace_back(place(corner.x(), width), place(corner.y(), height));
    return points;
}

void SmartWhiteboardSurface::sendAndConvert(int i, QList<QPointF> points, int width, int height) {
    if (pointsAdjusted_) {
        for (QPointF& point : points)
            point = {point.x() / width, point.y() / height};
    }
    SmartWhiteBoardPoints(i, points);
}

void SmartWhiteboardSurface::SmartWhiteBoardPoints(int i, const QList<QPointF>& points) {
    if (std::exchange(pointsAdjusted_, false)) model_.file().edit(i, points);
    corners_ = points;
    model_.SetCameraWhiteBoardMode(SmartWhiteBoard::CameraMode::Showing, points);
    showStoredBoard();
}

void SmartWhiteboardSurface::mirrorBoards(bool across, bool vertically) {
    corners_ = model_.file().mirror(across, vertically);
    model_.SetCameraWhiteBoardMode(SmartWhiteBoard::CameraMode::Showing, corners_);
    showStoredBoard();
}

}  // namespace Webcam

#include "moc_smart_whiteboard_surface.cpp"
