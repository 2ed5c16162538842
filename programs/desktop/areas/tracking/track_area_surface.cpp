#include "desktop/areas/tracking/track_area_surface.h"

#include <QVideoFrame>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

std::optional<AreaEdge> edgeNumbered(int number) {
    if (number < static_cast<int>(AreaEdge::Top) || number > static_cast<int>(AreaEdge::Right)) return {};
    return static_cast<AreaEdge>(number);
}

}  // namespace

// The camera

void TrackAreaSurface::onCameraChanged(std::shared_ptr<CameraKorva> camera) {
    setEnterSettingPage(false);
    if (camera_) camera_->disconnect(this);
    camera_ = camera && camera->can(Capability::TrackAreaLimits) ? std::move(camera) : nullptr;
    takeRecord({});
    if (!camera_) return;
    connect(camera_.get(), &CameraKorva::cameraRotateChanged, this,
            &TrackAreaSurface::onCameraRotatedChanged);
    connect(camera_.get(), &CameraKorva::trackAreaStatusExceptionChanged, this,
            &TrackAreaSurface::onTrackAreaStatusExceptionChanged);
    connect(camera_.get(), &CameraKorva::resetFinished, this, &TrackAreaSurface::readRecord);
    onCameraRotatedChanged();
    // The program may have been killed, or the camera unplugged, while the page was open.
    if (readRecord() && area_.record.editing) endEditing();
    bringMirrorsBack();
}

void TrackAreaSurface::onCameraRotatedChanged() {
    if (std::exchange(area_.rotation, camera_->cameraRotate()) == area_.rotation) return;
    emit cameraRotateChanged();
    emit marginsChanged();
    emit positionChanged();
}

void TrackAreaSurface::onTrackAreaStatusExceptionChanged() {
    if (!readRecord()) return;
    uvc::UVCTrackAreaInfo record = area_.record;
    const int status = std::exchange(record.exception_status, 0);
    writeRecord(record);
    if (status != 0) emit statusExceptionChanged(status);
}

bool TrackAreaSurface::readRecord() {
    uvc::UVCTrackAreaInfo record;
    if (!camera_ || !camera_->link().vendor->GetTrackAreaInfo(record)) {
        LOG_V() << "failed to getTrackAreaInfo";
        return false;
    }
    takeRecord(record);
    return true;
}

bool TrackAreaSurface::writeRecord(const uvc::UVCTrackAreaInfo& record) {
    if (!camera_ || !camera_->link().vendor->SetTrackAreaInfo(record)) {
        LOG_V() << "failed to setTrackAreaInfo";
        return false;
    }
    takeRecord(record);
    return true;
}

void TrackAreaSurface::takeRecord(const uvc::UVCTrackAreaInfo& record) {
    if (std::exchange(area_.record, record).enabled != record.enabled) emit enableTrackAreaChanged();
    emit marginsChanged();
}

/// The camera may keep other limits than it was sent, so they are read back.
bool TrackAreaSurface::UpdateTrackAreaData(const TrackArea& changed) {
    if (!writeRecord(changed.record)) {
        emit refused();
        return false;
    }
    readRecord();
    return true;
}

// The page

void TrackAreaSurface::setEnterSettingPage(bool open) {
    if (open == open_) return;
    if (!open) closePage();
    const bool mirrored = camera_ && (camera_->mirrorChecked() || camera_->verticallyMirrorChecked());
    open_ = open && openPage();
    emit enterSettingPageChanged();
    if (open && !open_) emit refused();
    if (open_ && mirrored) emit closeMirrorToast();
}

bool TrackAreaSurface::openPage() {
    if (!camera_) return false;
    camera_->people().StopSelectingPerson();
    camera_->setVideoModeToCamera(VideoMode::Normal);
    if (!readRecord()) return false;
    uvc::UVCTrackAreaInfo record = area_.record;
    record.editing = true;
    if (!writeRecord(record)) return false;
    readPosition();
    switchMirrorsOff();
    return true;
}

void TrackAreaSurface::switchMirrorsOff() {
    AppSettings& settings = *AppSettings::instance();
    if (camera_->mirrorChecked()) settings.setMirrorOffOn(camera_->serialNum());
    if (camera_->verticallyMirrorChecked()) settings.setVerticalMirrorOffOn(camera_->serialNum());
    camera_->setMirrorChecked(false);
    camera_->setVerticallyMirrorChecked(false);
}

/// Those that the page has switched off on this camera, which may have been unplugged since.
void TrackAreaSurface::bringMirrorsBack() {
    AppSettings& settings = *AppSettings::instance();
    if (settings.mirrorOffOn() == camera_->serialNum()) {
        camera_->setMirrorChecked(true);
        if (camera_->mirrorChecked()) settings.setMirrorOffOn({});
    }
    if (settings.verticalMirrorOffOn() == camera_->serialNum()) {
        camera_->setVerticallyMirrorChecked(true);
        if (camera_->verticallyMirrorChecked()) settings.setVerticalMirrorOffOn({});
    }
}

void TrackAreaSurface::endEditing() {
    area_.record.editing = false;
    writeRecord(area_.record);
}

void TrackAreaSurface::closePage() {
    endEditing();
    bringMirrorsBack();
    setProperty("editState", 0);
    setProperty("isGuiding", false);
    clearVideoSink();
}

void TrackAreaSurface::onProcessVideoFrame(const QVideoFrame& frame) {
    if (sink_ && open_ && enableTrackArea()) sink_->setVideoFrame(frame);
}

void TrackAreaSurface::clearVideoSink() {
    if (sink_) sink_->setVideoFrame({});
}

// The area

void TrackAreaSurface::setEnableTrackArea(bool enable) {
    if (enable == enableTrackArea()) return;
    // While the page is closed the limits here may be unknown or old, and the record goes out whole.
    const bool known = open_ || readRecord();
    uvc::UVCTrackAreaInfo record = area_.record;
    record.enabled = enable;
    if (!known || !writeRecord(record)) {
        LOG_E() << "failed to setEnableTrackArea: " << enable;
        emit enableTrackAreaChanged();  // The user's switch has to fall back.
        emit refused();
    }
    if (!enableTrackArea()) clearVideoSink();
    if (camera_) report(enable ? "enable" : "disable");
}

bool TrackAreaSurface::resetTrackArea() {
    TrackArea changed = area_;
    changed.reset();
    return UpdateTrackAreaData(changed);
}

void TrackAreaSurface::placeEdge(AreaEdge edge) {
    if (!open_) return;
    // The camera may have turned on since its last report.
    if (!readPosition()) return emit refused();
    if (area_.nearestAllowed(edge, position_) != position_)
        return emit TrackArea::isSide(edge) ? horizontalMarginToSmall() : verticalMarginToSmall();
    TrackArea changed = area_;
    changed.moveEdge(edge, position_);
    if (!UpdateTrackAreaData(changed)) return;
    emit edgePlaced(static_cast<int>(edge));
    report("adjust");
}

void TrackAreaSurface::report(const char* action) const {
    const QString edges =
        QString::asprintf("%f,%f,%f,%f", leftMargin(), rightMargin(), topMargin(), bottomMargin());
    EventTracker::instance()->ReportEventWithCameraInfo(
        "area_tracking_operation", {{"action_type", action},
                                    {"tracking_status", enableTrackArea() ? "true" : "false"},
                                    {"boundary_angle", edges}});
}

// The gimbal

bool TrackAreaSurface::readPosition() {
    const auto state = GetCurrentPTZInfo(camera_->link());
    if (!state) return false;
    position_ = state->angles;
    emit positionChanged();
    return true;
}

void TrackAreaSurface::onGetPTZFromCamera(GimbalAngles position) {
    if (!open_) return;
    if (const auto edge = edgeNumbered(editState_)) {
        const GimbalAngles allowed = area_.nearestAllowed(*edge, position);
        if (allowed != position) {
            emit reachTheThreshold();
            turnTo(allowed);
        }
    }
    if (std::exchange(position_, position) != position) emit positionChanged();
}

void TrackAreaSurface::turnToEdge(int edge) {
    const auto wanted = edgeNumbered(edge);
    if (open_ && wanted && readPosition()) turnTo(area_.onEdge(*wanted, position_));
}

void TrackAreaSurface::turnTo(GimbalAngles position) const {
    camera_->ptz().SetVideoModePosition(static_cast<float>(position.yaw), static_cast<float>(position.pitch));
}

}  // namespace Webcam

#include "moc_track_area_surface.cpp"
