/*
 * Runs the editor of the pause areas on the active camera. Opening it puts the camera into its
 * setting mode and loads the areas; edits go to model_ together with the angles at which the
 * gimbal looks; closing it sends the areas back and leaves the mode, once a running sweep has
 * ended. Calls to the camera go through camera_ and answer in callbacks, which check again what
 * may have changed meanwhile. The panorama comes from sweep_ or from stored files, and showings_
 * tells which request for it is the latest.
 */
#include "desktop/areas/forbidden/track_forbidden_area_surface.h"

#include <QFile>
#include <QImageReader>

#include "desktop/areas/sweep/stitching.h"
#include "desktop/areas/sweep/sweep_path.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

/// How far the window on the panorama can move.
constexpr double kSelectorTravel = 420;

// These two also name their steps in the list of refused ones, where the ends of the series look
// for them.
const QString kAreas = QStringLiteral("pause areas");
const QString kSettingMode = QStringLiteral("setting mode of the pause areas");

using Records = TrackFirboiddenAreaModel::Records;

// The step keeps a reference to the link, which must outlive it.
Series::Step leaveSettingMode(const CameraLink& camera) {
    return {kSettingMode, [&camera] { return camera.vendor->ExitTrackForbiddenAreaSetting(); }};
}

Series::Step sendEnabled(const CameraLink& camera, bool enabled) {
    return {"use of the pause areas",
            [&camera, enabled] { return camera.vendor->SetForbiddenAreaEnabled(enabled); }};
}

/// The editor was open on this camera, and it has left its setting mode.
void noteLeft(const QStringList& refused) {
    // After a refusal the note stays, so onCameraChanged() tries again when this camera comes
    // back.
    if (!refused.contains(kSettingMode)) AppSettings::instance()->setAreasEditedOn({});
}

}  // namespace

TrackForbiddenAreaSurface::TrackForbiddenAreaSurface(CameraPreviewer& previewer) : previewer_(previewer) {
    mapReader_.setObjectName("panorama maps");
    // With one thread the maps are read one after another, in the order in which they were asked
    // for.
    mapReader_.setMaxThreadCount(1);
    model_.setParent(this);  // Or QML would take it for its own.
    connect(&model_, &QAbstractItemModel::modelReset, this, &Self::trackForboddenCurCountChanged);
    connect(&model_, &QAbstractItemModel::rowsInserted, this, &Self::trackForboddenCurCountChanged);
    connect(&model_, &QAbstractItemModel::rowsRemoved, this, &Self::trackForboddenCurCountChanged);
    connect(&sweep_, &PanoramaSweep::progressed, this, [this](PanoramaSweep::Stage stage, double share) {
        update(state_, stage == PanoramaSweep::Stage::Turning ? Scan : Genernate,
               &Self::panoImageStateChanged);
        update(progress_, share, &Self::panoProgressChanged);
    });
    connect(&sweep_, &PanoramaSweep::finished, this, &Self::onSweepFinished);
}

// The camera

void TrackForbiddenAreaSurface::onCameraChanged(std::shared_ptr<CameraKorva> camera) {
    // Must come before the camera is replaced: closing sends the areas to the one that camera_
    // still holds.
    setEnterSettingPage(false);
    // Otherwise a change on the former camera would be announced as one of the new camera.
    if (const auto before = camera_.lock()) before->settings().disconnect(this);
    // From here on a camera that can't track areas counts as none.
    if (camera && !camera->can(Capability::AreaTrack)) camera.reset();
    camera_.replace(camera, *this);
    loadAreas();  // Also for the word on them that comes when the picture turns.
    update(currentId_, -1, &Self::trackForboddenCurIDChanged);
    emit enableForbiddenAreaChanged();
    if (!camera) return;
    // The program was killed, or the camera unplugged, while the editor was open.
    if (AppSettings::instance()->areasEditedOn() == camera->serialNum())
        camera_.perform({.steps = {leaveSettingMode(camera->link())}, .ended = noteLeft});
    connect(&camera->settings(), &CameraSettings::changed, this, [this](CameraSetting setting) {
        if (setting == CameraSetting::ForbiddenArea) emit enableForbiddenAreaChanged();
    });
}

bool TrackForbiddenAreaSurface::enableForbiddenArea() const {
    const auto camera = camera_.lock();
    return camera && camera->settings().on(CameraSetting::ForbiddenArea);
}

// The new value shows at once, before the camera has answered, and is taken back if the camera
// refuses it.
void TrackForbiddenAreaSurface::setEnableForbiddenArea(bool enable) {
    const auto camera = camera_.lock();
    // Without a camera the use counts as off, so switching it off does nothing, and only switching
    // it on is refused.
    if (enable == enableForbiddenArea()) return;
    if (!camera) return emit refused();
    const auto take = [&settings = camera->settings()](bool enabled) {
        settings.assume(CameraSetting::ForbiddenArea, enabled);
    };
    take(enable);
    camera_.perform(
        {.steps = {sendEnabled(camera->link(), enable)}, .ended = [=, this](const QStringList& missing) {
             if (missing.isEmpty()) return;
             take(!enable);
             // It may have been switched again meanwhile.
             if (const auto current = camera_.lock())
                 current->settings().readAgain({CameraSetting::ForbiddenArea});
             emit refused();
         }});
}

// The editor

void TrackForbiddenAreaSurface::setEnterSettingPage(bool open) {
    if (open == open_) return;
    // Without a camera the editor stays closed. The signal below is still sent, so that whoever
    // asked for it learns that.
    open_ = open && camera_.lock();
    if (open_) openEditor();
    // Reached only if the editor was open. open_ is already false here, and by that
    // showStoredPanorama() knows that it must drop the maps.
    if (!open) closeEditor();
    emit enterSettingPageChanged();
}

void TrackForbiddenAreaSurface::openEditor() {
    sweep_.cancelAndWait();  // The areas of the last time may still wait for its end.
    loadAreas();
    // Does nothing unless open_ is set. It gives the model its form and also brings up the stored
    // panorama.
    onPictureChanged();
    const auto camera = camera_.lock();
    const auto enter = [&vendor = *camera->link().vendor] { return vendor.EnterTrackForbiddenAreaSetting(); };
    // Noted even if the camera refuses, since it is then told once more to leave the mode, rather
    // than left in it.
    const auto noteEntered = [serial = camera->serialNum()](const QStringList&) {
        AppSettings::instance()->setAreasEditedOn(serial);
    };
    camera_.perform({.steps = {{kSettingMode, enter}}, .ended = noteEntered});
    camera->settings().readAgain({CameraSetting::ForbiddenArea});
}

void TrackForbiddenAreaSurface::loadAreas() {
    areasLoaded_ = false;
    // What is known from the last time can't be edited: the camera's own areas would take its place.
    model_.LoadFromCamera({});
    const auto read = [](const CameraLink& camera, Records& records) {
        return camera.vendor->GetTrackForbiddenAreas(records);
    };
    camera_.fetch<Records>(kAreas, read, [this](const Records* records) {
        // Only the first list to arrive is taken. edit() may have asked a second time, and that
        // answer would wipe out what has been edited since the first.
        if (!records || std::exchange(areasLoaded_, true)) return;
        model_.LoadFromCamera(*records);
        update(currentId_, -1, &Self::trackForboddenCurIDChanged);
    });
}

void TrackForbiddenAreaSurface::closeEditor() {
    sweep_.cancel();
    // All this is copied now, because the sweep may end later: onCameraChanged() replaces the
    // camera and empties the model right after closing. If the areas never arrived, none are sent,
    // so that an empty list doesn't replace those on the camera.
    sweep_.whenEnded([this, camera = std::weak_ptr(camera_.lock()), enabled = enableForbiddenArea(),
                      edited = model_.edited(),
                      areas = areasLoaded_ ? std::optional(model_.ToCameraRecords()) : std::nullopt] {
        if (const auto owner = camera.lock()) FinishExitSettingPage(*owner, areas, edited, enabled);
    });
    dragging_ = false;
    showStoredPanorama();
    // An empty frame, so that the last picture doesn't stay in the sink.
    if (sink_) sink_->setVideoFrame({});
}

/// A camera that refuses the areas is told to leave its setting mode all the same.
void TrackForbiddenAreaSurface::FinishExitSettingPage(CameraKorva& camera,
                                                      const std::optional<Records>& areas, bool edited,
                                                      bool enabled) {
    // The areas, put in front further down, go out first, while the camera is still in its setting
    // mode. Then it leaves the mode, and last it gets the switch as it stood at closing.
    Series series{.steps = {leaveSettingMode(camera.link()), sendEnabled(camera.link(), enabled)},
                  .ended = [edited, self = QPointer(this)](const QStringList& missing) {
                      noteLeft(missing);
                      // If nothing was edited, the list was the camera's own and its refusal loses
                      // nothing, so the user isn't told. The surface itself may be gone by then.
                      if (self && edited && missing.contains(kAreas)) emit self->refused();
                  }};
    const auto send = [areas, &vendor = *camera.link().vendor] {
        return vendor.SetTrackForbiddenAreas(*areas);
    };
    if (areas) series.steps.insert(series.steps.begin(), {kAreas, send});
    // Goes to the camera that was edited, not through camera_, which may hold another by now.
    camera.monitor().perform(std::move(series));
}

void TrackForbiddenAreaSurface::onPictureChanged() {
    if (!open_) return;
    const auto camera = camera_.lock();
    // The areas' places, the path of the gimbal and the stored panorama all depend on this form,
    // so the model gets it before anything is shown anew.
    form_ = {.portrait = previewer_.isVerticalResolution(),
             .mirrored = camera->mirrorChecked(),
             .mirroredVertically = camera->verticallyMirrorChecked(),
             .rotation = camera->cameraRotate()};
    model_.setForm(form_);
    emit previewResChanged();
    // A running sweep was made for the former picture. This ends it and looks for a panorama that
    // fits the new one.
    stopPanoImageGenerate();
}

void TrackForbiddenAreaSurface::onProcessVideoFrame(const QVideoFrame& frame) {
    if (sink_ && open_) sink_->setVideoFrame(frame);
}

// Areas

void TrackForbiddenAreaSurface::addForiddenArea(QRect rect) {
    if (!open_) return;
    // The camera's limits are judged by a centre and a size in shares of the picture. In a preview
    // of 530 by 298, a rectangle at (53, 0) of 106 by 149 has its centre at (106, 74.5), so x =
    // 0.2, y = 0.25, width = 0.2 and height = 0.5. QRect's own centre would be rounded to whole
    // pixels.
    const QPointF centre = QRectF(rect).center();
    LOG_I() << "addForiddenArea rect: x: " << centre.x() << " y: " << centre.y() << " width: " << rect.width()
            << " height: " << rect.height();
    const auto share = [](double pixels, int side) { return static_cast<float>(pixels / side); };
    const auto [width, height] = std::pair(previewSize().width(), previewSize().height());
    uvc::UVCRect seen{share(centre.x(), width), share(centre.y(), height), share(rect.width(), width),
                      share(rect.height(), height)};
    // The user draws in the mirrored picture, while the limits hold for the unmirrored one.
    // Mirroring moves only the centre: x = 0.2 becomes 0.8, and the size stays.
    if (form_.mirrored) seen.x = 1 - seen.x;
    if (form_.mirroredVertically) seen.y = 1 - seen.y;
    LOG_I() << "addForiddenArea uvc_rect: x: " << seen.x << " y: " << seen.y << " width: " << seen.width
            << " height: " << seen.height;
    using Limits = uvc::UVCTrackAreaInfo;
    const auto read = [](const CameraLink& camera, Limits& limits) {
        // Those that aren't told bound nothing.
        if (camera.can(Capability::TrackAreaLimits)) std::ignore = camera.vendor->GetTrackAreaInfo(limits);
        // Succeeds even if no limits could be read, so that a camera without them can still get
        // areas.
        return true;
    };
    // An area beyond the limits isn't added but handed back in the signal.
    // addForiddenAreaIgnoreFailed() takes the same rectangle without this check.
    camera_.fetch<Limits>("tracking area", read, [=, this](const Limits* limits) {
        camera_.lock()->people().mayLookAt(*limits, seen, /*centreOnly=*/false)
            ? addForiddenAreaIgnoreFailed(rect)
            : emit forbiddenAreaExeceed(rect);
    });
}

void TrackForbiddenAreaSurface::addForiddenAreaIgnoreFailed(QRect rect) {
    edit([=, this](GimbalAngles angles) {
        const auto id = model_.AddArea(rect, angles);
        // Six areas exist already, or the rectangle lies outside the picture.
        if (!id) return;
        update(currentId_, *id, &Self::trackForboddenCurIDChanged);
        // A new area would have no effect while the use of the areas is off. If it is on already,
        // this returns at once.
        setEnableForbiddenArea(true);
    });
}

void TrackForbiddenAreaSurface::updateForiddenArea(int id, QRect rect) {
    edit([=, this](GimbalAngles angles) { model_.UpdateArea(id, rect, angles); });
}

/// Goes on with where the gimbal looks, unless the camera keeps back that, or the areas that it has.
void TrackForbiddenAreaSurface::edit(const std::function<void(GimbalAngles)>& change) {
    if (!open_) return;
    // The first reading may have failed or still be under way. Without the camera's list the
    // change is refused below, as a list that came later would replace it.
    if (!areasLoaded_) loadAreas();
    camera_.fetch<GimbalAngles>("position", readAngles, [=, this](const GimbalAngles* angles) {
        // The editor may have been closed while the camera was answering.
        if (!open_) return;
        if (!angles || !areasLoaded_) return emit refused();
        change(*angles);
    });
}

// The gimbal

void TrackForbiddenAreaSurface::onGetPTZFromCamera(GimbalAngles angles) {
    // During a drag the reports of the gimbal lag behind the user's hand and are left out.
    if (open_ && !dragging_) follow(angles);
}

void TrackForbiddenAreaSurface::follow(GimbalAngles angles) {
    // The angles may lie beyond the ends of the path, so the share is limited. Halfway along it,
    // the window stands at 210 of 420.
    const double share = std::clamp(SweepPath(form_).shareOf(angles), 0.0, 1.0);
    // turn() comes here during a drag too, and then the window must stay where the user holds it,
    // while the areas still move with the picture.
    if (!dragging_)
        update(selector_, static_cast<float>(share * kSelectorTravel), &Self::moveSelectPanoImageChanged);
    model_.UpdateSecondRects(angles);
}

void TrackForbiddenAreaSurface::turn(const std::function<GimbalAngles(GimbalAngles)>& target) {
    if (!open_) return;
    // Filled by the step and read by the end of the series, so both share it.
    const auto angles = std::make_shared<GimbalAngles>();
    const auto send = [=, &link = camera_.lock()->link()] {
        // The target may depend on where the gimbal looks now, so that is read first. Only the
        // angles are changed in what is sent back.
        auto gimbal = GetCurrentPTZInfo(link);
        if (!gimbal) return false;
        *angles = gimbal->angles = target(gimbal->angles);
        return SetCurrentPTZInfo(link, *gimbal);
    };
    camera_.perform({.subject = "turn to a pause area",
                     .steps = {{"position", send}},
                     .ended = [=, this](const QStringList& missing) {
                         // Shows the new direction at once, without waiting for the next report.
                         if (missing.isEmpty()) follow(*angles);
                     }});
}

void TrackForbiddenAreaSurface::setMoveSelectPanoImage(float x) {
    if (!open_ || !update(selector_, x, &Self::moveSelectPanoImageChanged)) return;
    // The reverse of follow(): a window at 105 of 420 asks for a quarter of the path.
    const double share = std::clamp(x / kSelectorTravel, 0.0, 1.0);
    turn([path = SweepPath(form_), share](GimbalAngles now) { return path.atShare(share, now); });
}

void TrackForbiddenAreaSurface::selectedForiddenArea(int id) {
    // Back at the angles of the drawing the shift is zero, so the area appears in the live picture
    // just where it was drawn.
    if (const auto drawnAt = model_.SelectArea(id)) turn([=](GimbalAngles) { return *drawnAt; });
}

// The panorama

PanoramaFiles TrackForbiddenAreaSurface::files() const {
    const ViewData format = previewer_.currentViewData();
    return {camera_.lock()->serialNum(), {format.width, format.height}};
}

/// A closed editor shows none, and so holds no maps. They are some twenty megabytes.
void TrackForbiddenAreaSurface::showStoredPanorama() {
    // Makes every earlier request stale, also when nothing is to be shown now.
    const int showing = ++showings_;
    // A damaged picture counts as none: its empty strip would offer no sweep before every area is deleted.
    if (!open_ || !QImageReader(files().pictureFor(form_)).size().isValid()) return showPanorama({}, nullptr);
    // The maps are read off the surface's thread, so the files and the form go along as copies.
    mapReader_.start([this, showing, stored = files(), form = form_] {
        auto maps = stored.loadMaps();
        const QString file = stored.pictureFor(form);  // It is gone if the maps were damaged.
        const auto show = [this, showing, picture = QFile::exists(file) ? QUrl::fromLocalFile(file) : QUrl(),
                           map = maps ? std::make_shared<PanoramaMap>(std::move(*maps)) : nullptr] {
            // If request 4 is still being read when a sweep or another request raises the count to
            // 5, its result is dropped here.
            if (showing == showings_) showPanorama(picture, map);
        };
        // Queued, because the model and the properties may only be changed in the surface's own
        // thread.
        QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
    });
}

void TrackForbiddenAreaSurface::showPanorama(const QUrl& picture, std::shared_ptr<PanoramaMap> map) {
    // With the map, the model works out all places again, so they fit before the picture is
    // announced.
    model_.setMap(std::move(map));
    update(panoImageUrl_, picture, &Self::panoImageUrlChanged);
    update(state_, picture.isEmpty() ? None : Success, &Self::panoImageStateChanged);
}

void TrackForbiddenAreaSurface::startPanoImageGenerate() {
    if (!open_) return;
    // A stored panorama that is still being read must not appear over the sweep.
    const int showing = ++showings_;
    update(progress_, 0, &Self::panoProgressChanged);
    update(panoImageUrl_, {}, &Self::panoImageUrlChanged);  // The new picture will have the name of the old.
    update(state_, Start, &Self::panoImageStateChanged);
    emit camera_.lock()->presetSceneCancelSelected();  // A sweep that is cancelled stays where it is.
    // An area that has just been drawn first gets its place, for which the camera must still look there.
    camera_.perform({.ended = [this, showing](const QStringList&) {
        // Meanwhile the sweep was stopped or started anew, or the editor was closed: each of these
        // raises the count.
        if (showing != showings_) return;
        sweep_.start({.camera = camera_.lock()->link(),
                      .form = form_,
                      .files = files(),
                      .frame = [&stream = previewer_.stream()] { return stream.plainFrame(); }});
    }});
}

void TrackForbiddenAreaSurface::stopPanoImageGenerate() {
    sweep_.cancel();
    showStoredPanorama();
}

void TrackForbiddenAreaSurface::onSweepFinished(bool stored) {
    // Announced before showStoredPanorama() replaces it with the state of an older panorama, or
    // with None.
    if (!stored) update(state_, Fail, &Self::panoImageStateChanged);
    showStoredPanorama();
}

void TrackForbiddenAreaSurface::delPanoImageGenerate() {
    if (!camera_.lock()) return;
    sweep_.cancel();
    // The files are named now, as the camera may be another one later, but removed only after the
    // sweep, which could otherwise still store new ones. Without a map the areas' places are then
    // estimated.
    sweep_.whenEnded([this, stored = files()] {
        stored.remove();
        showStoredPanorama();
    });
}

}  // namespace Webcam

#include "moc_track_forbidden_area_surface.cpp"
