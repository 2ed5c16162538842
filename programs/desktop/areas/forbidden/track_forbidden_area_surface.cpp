#include "desktop/areas/forbidden/track_forbidden_area_surface.h"

#include <QFile>
#include <QImageReader>

#include "desktop/areas/sweep/stitching.h"
#include "desktop/areas/sweep/sweep_path.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"

namespace Webcam {
namespace {

constexpr auto kSwitch = uvc::ExtendFunc::TrackForbiddenArea;
/// How far the window on the panorama can move.
constexpr double kSelectorTravel = 420;

bool sendEnabled(uvc::UVCCameraExtendZeruzezera& camera, bool enabled) {
    const bool sent = camera.SetForbiddenAreaEnabled(enabled);
    if (!sent) LOG_E() << "failed to  setEnableForbiddenArea: " << enabled;
    return sent;
}

void leaveSettingMode(uvc::UVCCameraExtendZeruzezera& camera) {
    if (camera.ExitTrackForbiddenAreaSetting()) return AppSettings::instance()->setAreasEditedOn({});
    LOG_E() << "failed to  ExitTrackForbiddenAreaSetting";
}

/// False when the camera refused the areas. It is told to leave its setting mode all the same.
bool FinishExitSettingPage(uvc::UVCCameraExtendZeruzezera& camera,
                           const std::optional<TrackFirboiddenAreaModel::Records>& areas, bool enabled) {
    const bool sent = !areas || camera.SetTrackForbiddenAreas(*areas);
    if (!sent) LOG_E() << "failed to clear forbidden area infos";
    leaveSettingMode(camera);
    sendEnabled(camera, enabled);
    return sent;
}

}  // namespace

TrackForbiddenAreaSurface::TrackForbiddenAreaSurface(CameraPreviewer& previewer) : previewer_(previewer) {
    mapReader_.setObjectName("panorama maps");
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
    setEnterSettingPage(false);
    if (camera_) camera_->switches().disconnect(this);
    camera_ = camera && camera->can(Capability::AreaTrack) ? std::move(camera) : nullptr;
    loadAreas();
    emit enableForbiddenAreaChanged();
    if (!camera_) return;
    // The program was killed, or the camera unplugged, while the editor was open.
    if (AppSettings::instance()->areasEditedOn() == camera_->serialNum())
        leaveSettingMode(*camera_->link().vendor);
    connect(&camera_->switches(), &CameraSwitches::functionChanged, this, [this](uvc::ExtendFunc function) {
        if (function == kSwitch) emit enableForbiddenAreaChanged();
    });
}

bool TrackForbiddenAreaSurface::loadAreas() {
    TrackFirboiddenAreaModel::Records records;
    areasLoaded_ = camera_ && camera_->link().vendor->GetTrackForbiddenAreas(records);
    if (camera_ && !areasLoaded_) LOG_E() << "failed to get track forbidden area infos";
    model_.LoadFromCamera(records);
    update(currentId_, -1, &Self::trackForboddenCurIDChanged);
    return areasLoaded_;
}

bool TrackForbiddenAreaSurface::enableForbiddenArea() const {
    return camera_ && camera_->forbiddenAreaEnabled();
}

void TrackForbiddenAreaSurface::setEnableForbiddenArea(bool enable) {
    if (enable == enableForbiddenArea()) return;
    if (camera_ && sendEnabled(*camera_->link().vendor, enable)) {
        camera_->switches().takeFunction(kSwitch, {{static_cast<int>(kSwitch), enable}});
    } else {
        emit enableForbiddenAreaChanged();  // The user's switch has to fall back.
        emit refused();
    }
}

// The editor

void TrackForbiddenAreaSurface::setEnterSettingPage(bool open) {
    if (open == open_) return;
    open_ = open && camera_;
    if (open_) openEditor();
    if (!open) closeEditor();
    emit enterSettingPageChanged();
}

void TrackForbiddenAreaSurface::openEditor() {
    sweep_.cancelAndWait();  // The areas of the last time may still wait for its end.
    loadAreas();
    onPictureChanged();
    uvc::UVCCameraExtendZeruzezera& vendor = *camera_->link().vendor;
    AppSettings::instance()->setAreasEditedOn(camera_->serialNum());
    if (!vendor.EnterTrackForbiddenAreaSetting()) LOG_W() << "failed to EnterTrackForbiddenAreaSetting";
    if (std::map<int, bool> word; vendor.GetExtendFuncStatus(word))
        camera_->switches().takeFunction(kSwitch, word);
}

void TrackForbiddenAreaSurface::closeEditor() {
    sweep_.cancel();
    sweep_.whenEnded([this, vendor = camera_->link().vendor, enabled = enableForbiddenArea(),
                      edited = model_.edited(),
                      areas = areasLoaded_ ? std::optional(model_.ToCameraRecords()) : std::nullopt] {
        if (!FinishExitSettingPage(*vendor, areas, enabled) && edited) emit refused();
    });
    dragging_ = false;
    showStoredPanorama();
    if (sink_) sink_->setVideoFrame({});
}

void TrackForbiddenAreaSurface::closeAndWait() {
    setEnterSettingPage(false);
    sweep_.cancelAndWait();
}

void TrackForbiddenAreaSurface::onPictureChanged() {
    if (!open_) return;
    form_ = {.portrait = previewer_.isVerticalResolution(),
             .mirrored = camera_->mirrorChecked(),
             .mirroredVertically = camera_->verticallyMirrorChecked(),
             .rotation = camera_->cameraRotate()};
    model_.setForm(form_);
    emit previewResChanged();
    stopPanoImageGenerate();
    if (const auto gimbal = GetCurrentPTZInfo(camera_->link())) follow(gimbal->angles);
}

void TrackForbiddenAreaSurface::onProcessVideoFrame(const QVideoFrame& frame) {
    if (sink_ && open_) sink_->setVideoFrame(frame);
}

// Areas

void TrackForbiddenAreaSurface::addForiddenArea(QRect rect) {
    if (!open_) return;
    const QPointF centre = QRectF(rect).center();
    LOG_I() << "addForiddenArea rect: x: " << centre.x() << " y: " << centre.y() << " width: " << rect.width()
            << " height: " << rect.height();
    const auto share = [](double pixels, int side) { return static_cast<float>(pixels / side); };
    const auto [width, height] = std::pair(previewSize().width(), previewSize().height());
    uvc::UVCRect seen{share(centre.x(), width), share(centre.y(), height), share(rect.width(), width),
                      share(rect.height(), height)};
    if (form_.mirrored) seen.x = 1 - seen.x;
    if (form_.mirroredVertically) seen.y = 1 - seen.y;
    LOG_I() << "addForiddenArea uvc_rect: x: " << seen.x << " y: " << seen.y << " width: " << seen.width
            << " height: " << seen.height;
    if (!camera_->people().TrackAreaContainSelectedObj(seen, /*centreOnly=*/false))
        return emit forbiddenAreaExeceed(rect);
    addForiddenAreaIgnoreFailed(rect);
}

void TrackForbiddenAreaSurface::addForiddenAreaIgnoreFailed(QRect rect) {
    const auto angles = anglesForEdit();
    if (const auto id = angles ? model_.AddArea(rect, *angles) : std::nullopt)
        update(currentId_, *id, &Self::trackForboddenCurIDChanged);
}

void TrackForbiddenAreaSurface::updateForiddenArea(int id, QRect rect) {
    if (const auto angles = anglesForEdit()) model_.UpdateArea(id, rect, *angles);
}

/// Where the gimbal looks; nothing when the camera keeps back that, or the areas that it has.
std::optional<GimbalAngles> TrackForbiddenAreaSurface::anglesForEdit() {
    if (!open_) return std::nullopt;
    const auto gimbal = areasLoaded_ || loadAreas() ? GetCurrentPTZInfo(camera_->link()) : std::nullopt;
    if (gimbal) return gimbal->angles;
    emit refused();
    return std::nullopt;
}

// The gimbal

void TrackForbiddenAreaSurface::onGetPTZFromCamera(GimbalAngles angles) {
    if (open_ && !dragging_) follow(angles);
}

void TrackForbiddenAreaSurface::follow(GimbalAngles angles) {
    const double share = std::clamp(SweepPath(form_).shareOf(angles), 0.0, 1.0);
    update(selector_, static_cast<float>(share * kSelectorTravel), &Self::moveSelectPanoImageChanged);
    model_.UpdateSecondRects(angles);
}

void TrackForbiddenAreaSurface::turn(const std::function<GimbalAngles(GimbalAngles)>& target) {
    auto gimbal = open_ ? GetCurrentPTZInfo(camera_->link()) : std::nullopt;
    if (!gimbal) return;
    gimbal->angles = target(gimbal->angles);
    if (SetCurrentPTZInfo(camera_->link(), *gimbal)) follow(gimbal->angles);
}

void TrackForbiddenAreaSurface::setMoveSelectPanoImage(float x) {
    if (x == selector_) return;
    const double share = std::clamp(x / kSelectorTravel, 0.0, 1.0);
    turn([&](GimbalAngles now) { return SweepPath(form_).atShare(share, now); });
}

void TrackForbiddenAreaSurface::selectedForiddenArea(int id) {
    if (const auto drawnAt = model_.SelectArea(id)) turn([&](GimbalAngles) { return *drawnAt; });
}

// The panorama

PanoramaFiles TrackForbiddenAreaSurface::files() const {
    const ViewData format = previewer_.currentViewData();
    return {camera_->serialNum(), {format.width, format.height}};
}

/// A closed editor shows none, and so holds no maps. They are some twenty megabytes.
void TrackForbiddenAreaSurface::showStoredPanorama() {
    const int showing = ++showings_;
    // A damaged picture counts as none: its empty strip would offer no sweep before every area is deleted.
    if (!open_ || !QImageReader(files().pictureFor(form_)).size().isValid()) return showPanorama({}, nullptr);
    mapReader_.start([this, showing, stored = files(), form = form_] {
        auto maps = stored.loadMaps();
        const QString file = stored.pictureFor(form);  // It is gone if the maps were damaged.
        const auto show = [this, showing, picture = QFile::exists(file) ? QUrl::fromLocalFile(file) : QUrl(),
                           map = maps ? std::make_shared<PanoramaMap>(std::move(*maps)) : nullptr] {
            if (showing == showings_) showPanorama(picture, map);
        };
        QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
    });
}

void TrackForbiddenAreaSurface::showPanorama(const QUrl& picture, std::shared_ptr<PanoramaMap> map) {
    model_.setMap(std::move(map));
    update(panoImageUrl_, picture, &Self::panoImageUrlChanged);
    update(state_, picture.isEmpty() ? None : Success, &Self::panoImageStateChanged);
}

void TrackForbiddenAreaSurface::startPanoImageGenerate() {
    if (!open_) return;
    ++showings_;
    update(progress_, 0, &Self::panoProgressChanged);
    update(panoImageUrl_, {}, &Self::panoImageUrlChanged);  // The new picture will have the name of the old.
    update(state_, Start, &Self::panoImageStateChanged);
    sweep_.start({.camera = camera_->link(),
                  .form = form_,
                  .files = files(),
                  .frame = [&stream = previewer_.session().previewer()] { return stream.latestFrame(); }});
}

void TrackForbiddenAreaSurface::stopPanoImageGenerate() {
    sweep_.cancel();
    showStoredPanorama();
}

void TrackForbiddenAreaSurface::onSweepFinished(bool stored) {
    if (!stored) update(state_, Fail, &Self::panoImageStateChanged);
    showStoredPanorama();
}

void TrackForbiddenAreaSurface::delPanoImageGenerate() {
    if (!camera_) return;
    sweep_.cancel();
    sweep_.whenEnded([this, stored = files()] {
        stored.remove();
        showStoredPanorama();
    });
}

}  // namespace Webcam

#include "moc_track_forbidden_area_surface.cpp"
