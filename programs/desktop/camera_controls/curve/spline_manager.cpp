/*
 * Holds one curve in three forms that have to agree: the spline, a ControlPoint object for each
 * control point, and the line sampled from the spline. An edit changes the first two at the same
 * index, then RebuildLinePoints() samples the line and tells the views, and sendAndStore() sends
 * the table to the camera and writes the file. Moves are the exception: they only set
 * pendingSend_, and the timer or finishMove() sends the latest state, so a drag doesn't flood the
 * camera. A camera's stored curve comes in through init(), which sends it but doesn't store it
 * again.
 */
#include "desktop/camera_controls/curve/spline_manager.h"

#include <algorithm>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/curve/curve_file.h"
#include "desktop/camera_controls/curve/sampling.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kSendInterval = 30ms;

bool touch(QPointF one, QPointF other) {
    constexpr double kNearest = 0.01;
    return std::abs(one.x() - other.x()) < kNearest && std::abs(one.y() - other.y()) < kNearest;
}

}  // namespace

SplineManager::SplineManager() {
    sendTimer_.setInterval(kSendInterval);
    // Runs on while moves keep coming; the first tick with nothing new stops it.
    sendTimer_.callOnTimeout(this, [this] { pendingSend_ ? finishMove() : sendTimer_.stop(); });
}

void SplineManager::setCamera(std::shared_ptr<CameraKorva> camera) {
    // Has to come before replace(), or the last move would go to the new camera and its file.
    finishMove();
    camera_.replace(camera, *this);
    if (camera)
        connect(&camera->settings(), &CameraSettings::toneCurveOutdated, camera_.term(), [this] { init(); });
    init();
}

void SplineManager::init() {
    const auto camera = camera_.lock();
    if (!camera) return;
    // A waiting move has to reach the file before it is read below, or it would be lost.
    finishMove();
    replacePoints(LoadExposureCurve(*camera));
    SetCurveToCamera();
}

void SplineManager::ApplyExposureCurve(const CurvePoints& points,
                                       const std::function<void(bool taken)>& ended) {
    if (!camera_.lock()) return;
    replacePoints(curve_file::usable(points));
    sendAndStore(ended);
}

CurvePoints SplineManager::LoadExposureCurve(const CameraKorva& camera) {
    curve_file::takeOver(camera.displayName(), camera.serialNum());
    return curve_file::read(camera.serialNum());
}

void SplineManager::ResetControlCurve(const QString& name) {
    LOG_I() << "reset exposure curve clicked!";
    curve_file::write(name, kNeutralCurve);
}

QStringList SplineManager::ControlPointTexts() const {
    QStringList texts;
    for (const QPointF& point : spline_ ? spline_->controlPoints() : CurvePoints{})
        texts << QString::number(point.x(), 'f') << QString::number(point.y(), 'f');
    return texts;
}

// The canvas

QList<ControlPoint*> SplineManager::getControlPoint() const {
    QList<ControlPoint*> points;
    for (const auto& point : controlPoints_)
        points.append(point.get());
    return points;
}

QList<ControlPoint*> SplineManager::getLinePoint() {
    // Grows but never shrinks, so objects handed out for a longer line stay alive.
    linePoints_.resize(std::max<std::size_t>(linePoints_.size(), line_.size()));
    QList<ControlPoint*> points;
    for (const QPointF& place : std::as_const(line_)) {
        auto& point = linePoints_[points.size()];
        if (!point) point = std::make_unique<ControlPoint>(ControlPoint::Size::OfLine, place);
        point->moveTo(place);
        points.append(point.get());
    }
    return points;
}

QList<QPointF> SplineManager::outline() const {
    constexpr int kOneIn = 8;
    QList<QPointF> points;
    // 1024 points give 128 and then the last, 129 in all.
    for (qsizetype index = 0; index < line_.size(); index += kOneIn)
        points.append(line_[index]);
    if (!line_.isEmpty()) points.append(line_.last());
    return points;
}

void SplineManager::updateCoordinateAxisSize(int w, int h) {
    canvas_ = {w, h};
    LOG_V() << "axis w: " << w << ", h: " << h;
}

QPointF SplineManager::fromCanvas(float x, float y) const {
    // The caller has to rule out an empty canvas, as this divides by its size. On one 400 wide, x
    // 100 gives 0.25 and x 500 gives 1.
    return {std::clamp(x / static_cast<float>(canvas_.width()), 0.0F, 1.0F),
            std::clamp(y / static_cast<float>(canvas_.height()), 0.0F, 1.0F)};
}

int SplineManager::addControlPoint(float x, float y) {
    LOG_V() << "begin add point, x: " << x << ", y: " << y;
    if (!spline_ || canvas_.isEmpty()) return -1;
    const QPointF place = fromCanvas(x, y);
    const CurvePoints points = spline_->controlPoints();
    // The first point further right than the new one, whose place it takes: with points at 0, 0.5
    // and 1, a new one at 0.6 gets index 2.
    const int index =
        static_cast<int>(std::ranges::upper_bound(points, place.x(), {}, &QPointF::x) - points.begin());
    // The index tests come first, as they keep both accesses to points in range.
    if (index == 0 || index == pointCount() || touch(place, points[index - 1]) ||
        touch(place, points[index])) {
        LOG_W() << "assert failed!";
        return -1;
    }
    controlPoints_.insert(controlPoints_.begin() + index,
                          std::make_unique<ControlPoint>(ControlPoint::Size::Added, place));
    spline_->AddPoint(index, place);
    LOG_V() << "add point finished! index: " << index;
    RebuildLinePoints();
    sendAndStore();
    edited();
    return index;
}

void SplineManager::controlPointMoved(int index, float x, float y) {
    if (index < 0 || index >= pointCount()) {
        LOG_W() << "assert failed!";
        return;
    }
    if (canvas_.isEmpty()) return;
    const CurvePoints points = spline_->controlPoints();
    const bool isEnd = index == 0 || index == pointCount() - 1;
    QPointF place = fromCanvas(x, y);
    // Between neighbours at 0.25 and 0.75, 0.9 becomes 0.75. This keeps the points in order of x,
    // without which usable() would refuse the stored curve.
    place.setX(isEnd ? points[index].x()
                     : std::clamp(place.x(), points[index - 1].x(), points[index + 1].x()));
    controlPoints_[index]->moveTo(place);
    spline_->movePoint(index, place);
    RebuildLinePoints();
    pendingSend_ = true;
    if (!sendTimer_.isActive()) sendTimer_.start();
    edited();
}

void SplineManager::finishMove() {
    if (pendingSend_) sendAndStore();
}

void SplineManager::delControlPoint(int index) {
    LOG_I() << "del point: " << index;
    // With no points yet, this refuses every index, so spline_ is set further down.
    if (index <= 0 || index >= pointCount() - 1) {
        LOG_W() << "assert failed!";
        return;
    }
    controlPoints_.erase(controlPoints_.begin() + index);
    spline_->DelPoint(index);
    RebuildLinePoints();
    sendAndStore();
    edited();
}

void SplineManager::resetControlPoint() {
    LOG_I() << "reset exposure curve clicked!";
    if (!spline_) return;
    replacePoints(kNeutralCurve);
    sendAndStore();
    edited();
}

// What follows a change

void SplineManager::replacePoints(const CurvePoints& points) {
    // Pointers from getControlPoint() die here; views get pointChanged() and have to ask again.
    controlPoints_.clear();
    for (const QPointF& place : points)
        controlPoints_.push_back(std::make_unique<ControlPoint>(ControlPoint::Size::Loaded, place));
    spline_.emplace(points);
    RebuildLinePoints();
}

void SplineManager::RebuildLinePoints() {
    line_ = displayLine(*spline_);
    emit pointChanged();
}

void SplineManager::SetCurveToCamera(const std::function<void(bool taken)>& ended) {
    const auto camera = camera_.lock();
    if (!camera) return;
    const uvc::UVCCurveData curve{.values = cameraTable(*spline_, line_),
                                  .curve_flag1 = true,
                                  .curve_flag2 = !camera->settings().on(CameraSetting::AutoExposure)};
    // Takes its own copy of the table, so later edits don't alter what it sends.
    const auto send = [curve, &vendor = *camera->link().vendor] { return vendor.SetCurveData(curve); };
    camera->monitor().follow("tone curve", send, ended);
}

void SplineManager::sendAndStore(const std::function<void(bool taken)>& ended) {
    // Cleared for any send, since this one already carries the waiting move.
    pendingSend_ = false;
    SetCurveToCamera(ended);
    // Written without waiting for the camera's answer, so a refused curve is stored too.
    if (const auto camera = camera_.lock()) curve_file::write(camera->serialNum(), spline_->controlPoints());
}

void SplineManager::edited() {
    // useImageInfo() compares this count to learn whether the user edited the curve while it
    // waited.
    ++edits_;
    if (const auto camera = camera_.lock()) emit camera->presetSceneCancelSelected(true);
}

}  // namespace Webcam

#include "moc_spline_manager.cpp"
