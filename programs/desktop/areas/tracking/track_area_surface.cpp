/*
 * Lets the user edit the tracking area on the active camera, and keeps a local copy of the
 * camera's record and position for QML. Changes go through UpdateTrackAreaData, which shows them
 * at once, has the camera's own record edited and then takes over what the camera kept, or the old
 * record if it refused. Opening the page marks the record as being edited and switches mirroring
 * off; closing undoes both. The answers arrive later in callbacks, so these check what may have
 * changed in the meantime.
 */
#include "desktop/areas/tracking/track_area_surface.h"

#include <QVideoFrame>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using Record = uvc::UVCTrackAreaInfo;

const QString kRecord = QStringLiteral("tracking area");

/// What the page switches off on its camera, and where that is remembered until it is on again.
struct Mirror {
    // The members point to a getter and a setter of AppSettings that hold one serial number for
    // this mirror, that of the camera on which the page switched it off.
    CameraSetting setting;
    QString (AppSettings::*offOn)() const;
    void (AppSettings::*setOffOn)(const QString& serial);

    [[nodiscard]] bool isOffOn(const CameraKorva& camera) const {
        return (AppSettings::instance()->*offOn)() == camera.serialNum();
    }
};
constexpr Mirror kMirrors[] = {
    {CameraSetting::Mirror, &AppSettings::mirrorOffOn, &AppSettings::setMirrorOffOn},
    {CameraSetting::VerticalMirror, &AppSettings::verticalMirrorOffOn, &AppSettings::setVerticalMirrorOffOn}};

void switchMirror(CameraKorva& camera, const Mirror& mirror, bool on) {
    // The link and the row are captured by reference and have to outlive the step, while the
    // callback below has its own copy of the mirror.
    const auto send = [&link = camera.link(), &row = rowOf(mirror.setting), on] {
        return row.access.send(link, on, {});
    };
    const auto ended = [&camera, mirror, on](const QStringList& refused) {
        if (!refused.isEmpty()) return;
        camera.settings().assume(mirror.setting, on);
        // Forgotten only once the camera has taken the change. If it refuses, the serial number
        // stays, and the next bringMirrorsBack tries again.
        if (on) (AppSettings::instance()->*mirror.setOffOn)({});
    };
    camera.monitor().perform({.steps = {{"mirror", send}}, .ended = ended});
}

/// Returns whether there was one to switch off.
bool switchMirrorsOff(CameraKorva& camera) {
    bool mirrored = false;
    for (const Mirror& mirror : kMirrors) {
        // A mirror that is off but still remembered counts as well, since switching it on again
        // may be under way or may have failed. Without this it could come on while the page is
        // open.
        if (!camera.settings().on(mirror.setting) && !mirror.isOffOn(camera)) continue;
        (AppSettings::instance()->*mirror.setOffOn)(camera.serialNum());
        switchMirror(camera, mirror, false);
        mirrored = true;
    }
    return mirrored;
}

/// Those that the page has switched off on this camera, which may have been unplugged since.
void bringMirrorsBack(CameraKorva& camera) {
    for (const Mirror& mirror : kMirrors)
        if (mirror.isOffOn(camera)) switchMirror(camera, mirror, true);
}

bool read(const CameraLink& camera, Record& record) {
    return camera.vendor->GetTrackAreaInfo(record);
}

/// Changes the camera's own record, of which more may have changed than is known here. The camera may keep
/// other limits than it is sent, so they are read back.
auto edit(std::function<void(Record&)> change) {
    // The function owns the change, which may run after the caller has returned. It fails if any
    // of the three exchanges fails, and after a failed write nothing is read back.
    return [change = std::move(change)](const CameraLink& camera, Record& record) {
        if (!read(camera, record)) return false;
        change(record);
        return camera.vendor->SetTrackAreaInfo(record) && read(camera, record);
    };
}

std::optional<AreaEdge> edgeNumbered(int number) {
    // Relies on the edges being numbered 1 to 4 without a gap. The 0 of an editState without an
    // edge gives nothing, as does 5.
    if (number < static_cast<int>(AreaEdge::Top) || number > static_cast<int>(AreaEdge::Right)) return {};
    return static_cast<AreaEdge>(number);
}

}  // namespace

// The camera

void TrackAreaSurface::onCameraChanged(std::shared_ptr<CameraKorva> camera) {
    // This must come before the replacement below: closing sends the end of editing and the
    // mirrors to whatever camera_ holds.
    setEnterSettingPage(false);
    if (camera && !camera->can(Capability::TrackAreaLimits)) camera.reset();
    camera_.replace(camera, *this);
    // The limits of the previous camera go away at once, and with tracking off in the empty record
    // the picture is cleared too.
    takeRecord({});
    if (!camera) return;
    connect(camera.get(), &CameraKorva::cameraRotateChanged, this, &TrackAreaSurface::onCameraRotatedChanged);
    connect(camera.get(), &CameraKorva::trackAreaStatusExceptionChanged, this,
            &TrackAreaSurface::onTrackAreaStatusExceptionChanged);
    // A reset may have changed the limits on the camera, so the copy here is read anew.
    connect(&camera->reset(), &CameraReset::finished, camera_.term(), [this] { readRecord([] {}); });
    onCameraRotatedChanged();
    // The program may have been killed, or the camera unplugged, while the page was open.
    readRecord([this] {
        // The flag is a leftover only if the user hasn't opened the page while the record was
        // being read.
        if (area_.record.editing && !open_ && !opening_) endEditing();
    });
    bringMirrorsBack(*camera);
}

void TrackAreaSurface::onCameraRotatedChanged() {
    const int rotation = camera_.lock()->cameraRotate();
    // Margins and position are worked out from the rotation, so both are announced below although
    // neither the record nor the gimbal has changed.
    if (std::exchange(area_.rotation, rotation) == rotation) return;
    emit cameraRotateChanged();
    emit marginsChanged();
    emit positionChanged();
}

void TrackAreaSurface::onTrackAreaStatusExceptionChanged() {
    readRecord([this] {
        // Copied first, because UpdateTrackAreaData zeroes the status in area_ at once. The signal
        // would otherwise pass on 0.
        const int status = area_.record.exception_status;
        UpdateTrackAreaData([](Record& record) { record.exception_status = 0; }, [] {});
        if (status != 0) emit statusExceptionChanged(status);
    });
}

void TrackAreaSurface::readRecord(const std::function<void()>& then) {
    camera_.fetch<Record>(kRecord, read, [=, this](const Record* record) {
        if (!record) return;
        takeRecord(*record);
        then();
    });
}

void TrackAreaSurface::takeRecord(const Record& record) {
    // The new record is in place before the signal goes out, so whoever hears it reads the new
    // value.
    if (std::exchange(area_.record, record).enabled != record.enabled) emit enableTrackAreaChanged();
    if (!record.enabled) clearVideoSink();
    emit marginsChanged();
}

void TrackAreaSurface::UpdateTrackAreaData(const std::function<void(Record&)>& change,
                                           const std::function<void()>& taken) {
    if (!camera_.lock()) return emit refused();
    const Record before = area_.record;
    Record wanted = before;
    // The change runs twice, here on a copy and later on the record that the camera holds. It must
    // therefore give the same result each time and capture by value what it needs.
    change(wanted);
    takeRecord(wanted);
    camera_.fetch<Record>(kRecord, edit(change), [=, this](const Record* record) {
        // On success this may differ from what was wanted, since the camera may have kept other
        // limits.
        takeRecord(record ? *record : before);
        record ? taken() : emit refused();
    });
}

// The page

void TrackAreaSurface::setEnterSettingPage(bool open) {
    // Compared with takesCamera rather than open_, so that a second request to open does nothing
    // while the first is pending, and a request to close can still cancel it.
    if (open != takesCamera()) open ? openPage() : closePage();
}

void TrackAreaSurface::openPage() {
    const auto camera = camera_.lock();
    if (!camera) return emit notOpened();
    opening_ = true;
    emit enterSettingPageChanged();
    // Selecting a person and any special mode end before editing begins, so that the camera
    // doesn't move by itself while the user aims it.
    camera->people().StopSelectingPerson();
    camera->modes().send(VideoMode::Normal);
    const auto begin = edit([](Record& record) { record.editing = true; });
    camera_.fetch<Record>(kRecord, begin, [this](const Record* record) {
        // closePage clears opening_, so a late answer must not open the page again.
        if (!std::exchange(opening_, false)) return;  // It was closed meanwhile.
        open_ = record != nullptr;
        if (open_) takeRecord(*record);
        emit enterSettingPageChanged();
        if (!open_) return emit notOpened();
        if (switchMirrorsOff(*camera_.lock())) emit closeMirrorToast();
    });
}

void TrackAreaSurface::closePage() {
    open_ = opening_ = false;
    // Sent even if the page was still opening, since the request to begin may already have reached
    // the camera.
    endEditing();
    if (const auto camera = camera_.lock()) bringMirrorsBack(*camera);
    // Written as properties, not as members, so that QML is notified of the change.
    setProperty("editState", 0);
    setProperty("isGuiding", false);
    clearVideoSink();
    emit enterSettingPageChanged();
}

void TrackAreaSurface::endEditing() {
    camera_.fetch<Record>(kRecord, edit([](Record& record) { record.editing = false; }),
                          [](const Record*) {});
}

void TrackAreaSurface::onProcessVideoFrame(const QVideoFrame& frame) {
    if (sink_ && open_ && enableTrackArea()) sink_->setVideoFrame(frame);
}

void TrackAreaSurface::clearVideoSink() {
    // A default frame is invalid, which makes the sink drop the last picture.
    if (sink_) sink_->setVideoFrame({});
}

// The area

void TrackAreaSurface::setEnableTrackArea(bool enable) {
    if (enable == enableTrackArea()) return;
    UpdateTrackAreaData([enable](Record& record) { record.enabled = enable; }, [] {});
    // The wanted state is already in area_, so the report carries the new status though the camera
    // hasn't answered yet.
    if (camera_.lock()) report(enable ? "enable" : "disable");
}

void TrackAreaSurface::resetTrackArea() {
    const auto reset = [](Record& record) {
        // The rotation can be left at 0, since a reset writes the limits for every mounting.
        TrackArea area{record};
        area.reset();
        record = area.record;
    };
    UpdateTrackAreaData(reset, [this] { emit areaReset(); });
}

void TrackAreaSurface::placeEdge(AreaEdge edge) {
    // The camera may have turned on since its last report.
    if (open_)
        readPosition([=, this] {
            // If the bottom edge is at -30 degrees and the camera looks at -25, the nearest place
            // for the top edge is -20. The two differ, so the edge isn't placed and the user is
            // told.
            if (area_.nearestAllowed(edge, position_) != position_)
                return emit TrackArea::isSide(edge) ? horizontalMarginToSmall() : verticalMarginToSmall();
            // Position and rotation are copied, because the change runs again later, when
            // position_ may already be another.
            const auto move = [edge, rotation = area_.rotation, position = position_](Record& record) {
                TrackArea area{record, rotation};
                area.moveEdge(edge, position);
                record = area.record;
            };
            UpdateTrackAreaData(move, [=, this] {
                emit edgePlaced(static_cast<int>(edge));
                report("adjust");
            });
        });
}

void TrackAreaSurface::report(const char* action) const {
    // In degrees as the user sees them; the factory's limits without rotation give -100, 100, 30
    // and -30, each with six decimals.
    const QString edges =
        QString::asprintf("%f,%f,%f,%f", leftMargin(), rightMargin(), topMargin(), bottomMargin());
    EventTracker::instance()->ReportEventWithCameraInfo(
        "area_tracking_operation", {{"action_type", action},
                                    {"tracking_status", enableTrackArea() ? "true" : "false"},
                                    {"boundary_angle", edges}});
}

// The gimbal

void TrackAreaSurface::readPosition(const std::function<void()>& then) {
    camera_.fetch<GimbalAngles>("position", readAngles, [=, this](const GimbalAngles* angles) {
        if (!angles) return emit refused();
        position_ = *angles;
        emit positionChanged();
        then();
    });
}

void TrackAreaSurface::onGetPTZFromCamera(GimbalAngles position) {
    if (!open_) return;
    if (const auto edge = edgeNumbered(editState_)) {
        // With the right edge at 100 degrees, a left edge being placed can go no further than 90,
        // so a camera at 95 is turned back to 90.
        const GimbalAngles allowed = area_.nearestAllowed(*edge, position);
        if (allowed != position) {
            emit reachTheThreshold();
            turnTo(allowed);
        }
    }
    // Keeps what the camera reported, not the allowed place; the way back shows with the reports
    // that follow.
    if (std::exchange(position_, position) != position) emit positionChanged();
}

void TrackAreaSurface::turnToEdge(int edge) {
    const auto wanted = edgeNumbered(edge);
    // The position is read first, because only one of its angles is replaced: the other has to be
    // where the camera is now, or it would turn sideways too.
    if (open_ && wanted) readPosition([=, this] { turnTo(area_.onEdge(*wanted, position_)); });
}

void TrackAreaSurface::turnTo(GimbalAngles position) const {
    camera_.lock()->ptz().SetVideoModePosition(static_cast<float>(position.yaw),
                                               static_cast<float>(position.pitch));
}

}  // namespace Webcam

#include "moc_track_area_surface.cpp"
