/*
 * Chooses the active camera among the connected ones and lets windows, signals and event tracking
 * follow it. When the list changes, onListChanged connects the new cameras, watches for failed
 * ones, renews the rows and has followList ask successor() whose turn it is. setCamera then
 * replaces active_ and tells everyone. While a camera restarts, awaitedUuid_ holds its place, so
 * that no other takes over until it is back or the time is up.
 */
#include "desktop/camera/list/camera_zeruzezera.h"

#include <QQuickWindow>
#include <algorithm>
#include <chrono>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_device.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/device/changed_settings.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/sound/camera_sound.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/common/settings/virtual_cam_params.h"
#include "uvc/camera_list.h"
#include "uvc/camera_model.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using korva::vcam::CameraId;

constexpr int kNamedPlaces = 4;
// How long after its reset a camera that restarts is still waited for before resetFinished is
// told.
constexpr auto kRestartTime = 5s;
// After this time another camera may take the place of the one that restarts.
constexpr auto kLongestRestart = 20s;

bool failedAtStart(const std::shared_ptr<CameraKorva>& camera) {
    return !camera->initSucceeded();
}

CameraId idOf(const CameraLink& camera) {
    return {.name = camera.record.display_name, .sn = camera.serial.toStdString()};
}

// Two forms, so that dueAmong can search the cameras of the list as well as mere links of cameras
// that aren't in it yet.
const CameraLink& linkOf(const CameraLink& camera) {
    return camera;
}
const CameraLink& linkOf(const std::shared_ptr<CameraKorva>& camera) {
    return camera->link();
}

/// Names of microphones tell only the generation, and those of newer ones contain those of older ones.
bool mayBeMicrophoneOf(const uvc::CameraModel& model, const QString& name) {
    int generation = 0;
    for (const uvc::CameraModel& known : uvc::cameraModels()) {
        // Compares without the last character of the prefix. As several models can match, the
        // highest generation wins: a name that matches generations 2 and 3 counts as 3.
        if (name.contains(QString(known.namePrefix).chopped(1)))
            generation = std::max(generation, known.generation);
    }
    // An unknown name gives 0 and the first generation 1; neither is taken for the microphone of a
    // camera.
    return generation > 1 && generation == model.generation;
}

}  // namespace

CameraZeruzezera::CameraZeruzezera(VirtualCamParams& records) : records_(records) {
    EventTracker::instance()->contribute(EventBlock::Connection, *this, [this](const EventCamera&) {
        return EventProperties{{"connected_count", cameraSize()}};
    });
    connect(&list_, &CameraList::found, this, &CameraZeruzezera::cameraFound);
    connect(&list_, &CameraList::changed, this, &CameraZeruzezera::onListChanged);
    connect(&list_, &CameraList::complete, this, [this] {
        if (!active_ && cameraSize() > 0) setCamera(successor());
    });
    connect(&list_, &CameraList::identified, this, &CameraZeruzezera::onIdentified);
    connect(&list_, &CameraList::anyConnectedChanged, this, &CameraZeruzezera::connectingChanged);
    connect(this, &CameraZeruzezera::cameraChanged, this, &CameraZeruzezera::connectingChanged);
    connect(this, &CameraZeruzezera::cameraRestart, this, &CameraZeruzezera::awaitRestart);
    restartLimit_.setSingleShot(true);
    restartLimit_.setInterval(kLongestRestart);
    restartLimit_.callOnTimeout(this, &CameraZeruzezera::endRestart);
    connect(AppSettings::instance(), &AppSettings::enableHostAdjustVolumeChanged, this,
            &CameraZeruzezera::applyMicrophoneVolumeSetting);
    // Repeats the signal although the value is the same, for a window that comes back while the
    // failure lasts.
    connect(this, &CameraZeruzezera::mainWindowReturned, this, [this] {
        if (initFailed_) emit cameraInitFailedChanged();
    });
    // A failure is told after it has lasted 3 seconds; watchFailures stops the timer when no
    // failed camera is left before that.
    failure_.setSingleShot(true);
    failure_.setTimerType(Qt::PreciseTimer);
    failure_.setInterval(3s);
    connect(&failure_, &QTimer::timeout, this, [this] { setCameraInitFailed(true); });
}

// The list

void CameraZeruzezera::onDeviceChanged() {
    emit deviceChanged();
    list_.lookSoon();
}

void CameraZeruzezera::onListChanged(const CameraList::Cameras& before) {
    const CameraList::Cameras& cameras = list_.cameras();
    // Must happen once for each object: a second call of follow() would connect everything twice.
    for (const auto& camera : cameras)
        if (!before.contains(camera)) follow(*camera);
    // Comes before the rows are renewed, since they copy the display name. With six cameras,
    // places 0 to 3 get their name here.
    for (int place = 0; place < std::min(cameraSize(), kNamedPlaces); ++place)
        cameras[place]->device().setDisplayName(place);
    // Has to run before followList, because it looks whether the camera that left is still the one
    // in active_.
    watchFailures(before);
    updateCameraDeviceInfo();
    emit cameraListChanged();
    emit cameraSizeChanged();
    followList();
    emit audioDeviceValidChanged();
}

void CameraZeruzezera::follow(CameraKorva& camera) {
    camera.people().setUserSeesPeople([this] { return mainWindowState() == Shown; });
    connect(&camera.reset(), &CameraReset::finished, this, [this, &camera] { onResetFinished(camera); });
    connect(&camera.reset(), &CameraReset::brokenOff, this, [this] { emit showToast("reset_broken_off"); });
    connect(&camera, &CameraKorva::audioDeviceValidChanged, this, &CameraZeruzezera::audioDeviceValidChanged);
    connect(&camera, &CameraKorva::uacStreamingChanged, this, &CameraZeruzezera::uacStreamingChanged);
    connect(&camera, &CameraKorva::verticalModeChanged, this, &CameraZeruzezera::verticalModeChanged);
    connect(&camera, &CameraKorva::lowResolutionChanged, this, &CameraZeruzezera::lowResolutionChanged);
    // Unlike a failure at the start, this one is told at once, and for the active camera alone.
    connect(&camera, &CameraKorva::uvcConnectionFailed, this, [this, &camera] {
        if (&camera == active_.get()) setCameraInitFailed(true);
    });
}

// Clears the failure when a camera that may have caused it is gone. If another failed one is still
// connected, the timer starts again and tells of it 3 seconds later.
void CameraZeruzezera::watchFailures(const CameraList::Cameras& before) {
    const CameraList::Cameras& cameras = list_.cameras();
    const bool culpritLeft = std::ranges::any_of(before, [&](const auto& camera) {
        return !cameras.contains(camera) && (failedAtStart(camera) || camera == active_);
    });
    if (culpritLeft) setCameraInitFailed(false);
    if (std::ranges::none_of(cameras, failedAtStart)) {
        // An empty list ends up here too.
        failure_.stop();
    } else if (!failure_.isActive()) {
        // A timer that already runs isn't started anew, or frequent changes of the list would put
        // off the message again and again.
        failure_.start();
    }
}

// Stays false until a failure has been told, even if a forbidden camera is connected.
bool CameraZeruzezera::cameraForbidden() const {
    return initFailed_ && std::ranges::any_of(list_.cameras(), [](const auto& camera) {
               return uvc::isForbidden(camera->link().record);
           });
}

void CameraZeruzezera::setCameraInitFailed(bool failed) {
    if (std::exchange(initFailed_, failed) != failed) emit cameraInitFailedChanged();
}

// The list keeps the ownership: a pointer is good for as long as its camera is held there.
QList<CameraKorva*> CameraZeruzezera::cameraList() const {
    QList<CameraKorva*> cameras;
    for (const auto& camera : list_.cameras())
        cameras.append(camera.get());
    return cameras;
}

std::shared_ptr<CameraKorva> CameraZeruzezera::GetCameraBySerial(const QString& serial) const {
    const auto found = std::ranges::find(list_.cameras(), serial, &CameraKorva::serialNum);
    return found == list_.cameras().end() ? nullptr : *found;
}

// Empty when no connected camera has this path.
QString CameraZeruzezera::nameOfCamera(const std::string& path) const {
    const auto found =
        std::ranges::find(list_.cameras(), QString::fromStdString(path), &CameraKorva::devicePath);
    return found == list_.cameras().end() ? QString() : (*found)->displayName();
}

void CameraZeruzezera::onUpdateCameraDisplayName(int index) {
    const auto camera = GetCameraByIndex(index);
    if (!camera) return;
    camera->device().setDisplayName(index);
    deviceInfo_.setName(index, camera->displayName());
    emit cameraListChanged();
}

void CameraZeruzezera::updateCameraDeviceInfo() {
    deviceInfo_.setCameras(list_.cameras());
    // The |= calls markRow for each camera even after one has said yes; with || the rows after it
    // would be left out. It needs the rows that setCameras has just written.
    bool firmwareWaits = false;
    for (const auto& camera : list_.cameras())
        firmwareWaits |= firmwareOffers_.markRow(*camera);
    setShowRedDot(firmwareWaits);
    emit deviceInfoRenewed();
    // Also when it is the same, since another camera may have that place now.
    emit cameraIdxChanged();
}

// A result for a camera that has gone meanwhile is dropped. The dot is only switched on here,
// since one camera's result says nothing about the others; updateCameraDeviceInfo can switch it
// off.
void CameraZeruzezera::EnableUpdateVersionInfo(const VersionInfo& result) {
    const auto camera = GetCameraBySerial(result.device_serial);
    if (camera && firmwareOffers_.take(*camera, result)) setShowRedDot(true);
}

// The active camera

/// After a call the window stays with its camera, also when the one that it stood in for has come back.
void CameraZeruzezera::followCall() {
    // Keeping the camera records it as the last used, so this must come before followList, which
    // would otherwise switch to the successor. When the active camera is gone, there is nothing to
    // keep.
    const bool isOver = kept().empty() && list_.cameras().contains(active_);
    if (isOver && successor() != active_) keepCamera();
    followList();
}

/// Makes the camera active whose turn it is.
void CameraZeruzezera::followList() {
    // Null for an empty list, and while the awaited camera is away. The active camera isn't in the
    // list then, so the last condition is decided before it reaches the null pointer, and
    // setCamera gets null.
    const auto due = successor();
    if (!active_ && due && standsIn(*due))
        return;  // Until the list is complete: the better one may only need longer.
    // One that failed at its start takes over from none that works.
    if (!list_.cameras().contains(active_) || due->initSucceeded()) setCamera(due);
}

/// The first model can't be seen in a call.
std::vector<CameraId> CameraZeruzezera::kept() const {
    return active_ && !active_->can(Capability::VirtualCamera) ? std::vector<CameraId>() : keptByCall_();
}

/// The one that restarts, while it is waited for. Else as the virtual camera's service decides.
template <class Cameras>
auto CameraZeruzezera::dueAmong(const Cameras& cameras) const {
    // While the awaited camera is missing the search finds nothing, and the others don't get their
    // turn.
    if (!awaitedUuid_.isEmpty())
        return std::ranges::find_if(cameras,
                                    [&](const auto& camera) { return linkOf(camera).uuid == awaitedUuid_; });
    const auto stored = records_.all();
    const auto keptOnes = kept();
    return std::ranges::min_element(cameras, {}, [&](const auto& camera) {
        const CameraLink& link = linkOf(camera);
        const bool isUnseen = !keptOnes.empty() && !link.can(Capability::VirtualCamera);
        // The smallest pair wins, and false comes before true: while a call keeps cameras, one
        // that can't be seen in it loses to each one that can, whatever their turns. Among equals
        // turnOf decides, and in a tie the first of the list.
        return std::pair(isUnseen, turnOf(idOf(link), stored, keptOnes));
    });
}

std::shared_ptr<CameraKorva> CameraZeruzezera::successor() const {
    const auto due = dueAmong(list_.cameras());
    return due == list_.cameras().end() ? nullptr : *due;
}

/// For the one used last, or the one that a call keeps.
bool CameraZeruzezera::standsIn(const CameraKorva& camera) const {
    const auto keptOnes = kept();
    const CameraId best = keptOnes.empty() ? lastUsed(records_.all()) : keptOnes.front();
    return best != CameraId() && !isSame(idOf(camera.link()), best);
}

// An early hint while there is no active camera: these cameras aren't in the list yet, so their
// links are searched instead.
void CameraZeruzezera::onIdentified(const QList<CameraLink>& cameras) {
    if (active_) return;
    const auto due = dueAmong(cameras);
    if (due != cameras.end()) emit cameraExpected(*due);
}

void CameraZeruzezera::awaitRestart() {
    if (!active_) return;
    // Copied now, because the camera comes back as another object and active_ may be null until
    // then.
    awaitedUuid_ = active_->link().uuid;
    // A second restart during the wait begins the full time again.
    restartLimit_.start();
    emit restartingChanged();
}

void CameraZeruzezera::endRestart() {
    // Clearing comes first: successor() would otherwise still look for the missing camera alone.
    // It also makes a call without a wait harmless.
    if (std::exchange(awaitedUuid_, {}).isEmpty()) return;
    restartLimit_.stop();
    emit restartingChanged();
    // Reached without an active camera when the time is up. When setCamera calls, active_ is
    // already set, so the two don't call each other in a circle.
    if (!active_) setCamera(successor());
}

void CameraZeruzezera::setCameraIdx(int index) {
    const auto camera = GetCameraByIndex(index);
    if (!camera) return;
    // Recorded before the switch, and also when the camera is active already: the user's choice
    // then replaces the one it stood in for.
    use(*camera);
    setCamera(camera);
    emit cameraUsed(/*chosenByUser=*/true);
}

void CameraZeruzezera::keepCamera() {
    // A camera that stands in for none needs no new record.
    if (!active_ || !standsIn(*active_)) return;
    use(*active_);
    emit cameraUsed(/*chosenByUser=*/false);
}

void CameraZeruzezera::use(const CameraKorva& camera) {
    records_.SetLastUsed(*records_.GetParam(camera.devicePath(), camera.serialNum()));
}

void CameraZeruzezera::setCamera(std::shared_ptr<CameraKorva> camera) {
    // The same camera again causes no switch, so the tracker, the windows and a running wait for a
    // restart are left alone.
    if (camera == active_) {
        emit showAudioVolumeSettingChanged();
        return;
    }
    const auto before = std::exchange(active_, std::move(camera));  // Lives until nobody shows it any longer.
    if (active_) {
        // With no record at all, the first camera becomes the last used one, unless a call keeps
        // another. Later, cameras that come up by themselves don't overwrite the user's choice.
        const bool isFirst = lastUsed(records_.all()) == CameraId();
        if (isFirst && !standsIn(*active_)) use(*active_);
        LOG_I() << "switch to camera, uuid: " << active_->link().uuid;
        LOG_I() << "switch to camera, sn: " << active_->serialNum();
        LOG_I() << "switch to camera, display_name: " << active_->devicePath();
        EventTracker::instance()->SetCameraSerialNumber(active_->serialNum());
        EventTracker::instance()->SetCameraModel(active_->link().model().inEvents);
    } else {
        LOG_I() << "switch to camera: nullptr";
    }
    EventTracker::instance()->setFirmwareVersion(active_ ? std::optional(active_->version()) : std::nullopt);
    // Any camera that becomes active ends the wait, also one that the user picked meanwhile. It
    // must follow the exchange above, or endRestart would choose a successor itself.
    if (active_) endRestart();
    emit cameraIdxChanged();
    followWithWindows();
    emit cameraChanged();
    if (active_) active_->RefreshUI();
    emit verticalModeChanged();
    emit lowResolutionChanged();
    emit showAudioVolumeSettingChanged();
}

/// The toolbar is of no use without a camera, so the main window stands in for it meanwhile.
void CameraZeruzezera::followWithWindows() {
    if (active_) {
        // The exchange brings the toolbar back once; later switches between cameras don't open it
        // again.
        if (std::exchange(toolbarPending_, false)) ShowToolbar();
    } else if (curUIMode() == Toolbar) {
        toolbarPending_ = true;
        StartShowUITimer();
    }
}

// Asks the camera itself each time. No camera, no link to it and a failed request all count as not
// opened.
bool CameraZeruzezera::IsCameraOpened() const {
    if (!active_) return false;
    const auto vendor = active_->link().vendor;
    uvc::UVCDeviceStatus status;
    if (vendor && vendor->GetDeviceStatus(status)) return status.streaming;
    LOG_E() << (vendor ? "GetDeviceStatus failed" : "UVCExtCamera is null");
    return false;
}

// True makes the camera's next report of changes pass unread, and that report uses the mark up;
// false takes the mark back.
void CameraZeruzezera::NotifyUserOperation(bool operated) {
    if (active_) active_->changedSettings().skipNext(operated);
}

void CameraZeruzezera::onAppMousePressEvent(QObject* window, QEvent* event) {
    NotifyUserOperation(true);
    if (active_ && event->type() == QEvent::MouseButtonPress && window == mainWindow())
        emit active_->handleGlobalMouseChanged();
}

QString CameraZeruzezera::getCameraImage(int cameraType) {
    const uvc::CameraModel* const model = uvc::modelOfType(cameraType);
    if (!model) return {};
    // The first type of a model has the plain picture; its other types get the name with "White".
    const bool white = cameraType != model->types[0];
    return QStringLiteral("qrc:/image/images/device/%1%2.png").arg(model->picture, white ? "White" : "");
}

bool CameraZeruzezera::enableVerticalMode() const {
    return active_ && active_->enableVerticalMode();
}

void CameraZeruzezera::setVerticalModeEnabled(bool on) {
    if (active_) active_->setVerticalModeEnabled(on);
}

bool CameraZeruzezera::lowResolution() const {
    return active_ && active_->lowResolution();
}

void CameraZeruzezera::setLowResolution(bool on) {
    if (active_) active_->setLowResolution(on);
}

void CameraZeruzezera::resetCameraSettings(int index) {
    AppSettings::instance()->setEnableHostAdjustMicrophoneVolume(false);
    const auto camera = GetCameraByIndex(index);
    if (!camera || camera->reset().running()) return;
    // Told before the reset begins, so that listeners are ready when it finishes.
    if (camera == active_) emit resetStarted();
    camera->reset().start();
    // Starts the wait in awaitRestart, which keeps the camera's place while it is disconnected.
    if (camera == active_ && camera->can(Capability::ResetsItself)) emit cameraRestart();
}

/// The preview shows the active camera, and is left alone when another one was reset.
void CameraZeruzezera::onResetFinished(CameraKorva& camera) {
    camera.events().settingsAdjusted(true);
    if (&camera != active_.get()) return;
    if (camera.enableVerticalMode() || camera.lowResolution()) emit cameraRestart();
    // A camera that restarts is found anew, as another object. One that is still here by then stays.
    QTimer::singleShot(camera.can(Capability::ResetsItself) ? kRestartTime : 0s, &camera, [this, &camera] {
        // Asked again, as the user may have switched during the wait. The camera is also the
        // timer's context, so nothing runs if its object has ended by then.
        if (&camera == active_.get()) emit resetFinished();
    });
}

// Microphones

bool CameraZeruzezera::showAudioVolumeSetting() const {
    return active_ && active_->supportAllowHostAdjustVolume();
}

// The setting belongs to the program, so it goes to each connected camera that supports it, not
// just the active one.
void CameraZeruzezera::applyMicrophoneVolumeSetting() {
    for (const auto& camera : list_.cameras()) {
        const auto send = [&sound = camera->sound()] { return sound.UpdateAudioVolumeSetting(); };
        // Runs on the monitor's thread. The series has no subject, so a later one doesn't replace
        // it.
        if (camera->supportAllowHostAdjustVolume())
            camera->monitor().perform({.steps = {{"volume by the PC", send}}});
    }
}

// A microphone that matches no connected camera counts as valid. Two cameras of one generation
// can't be told apart by name, so one that reports its microphone as invalid decides for both.
bool CameraZeruzezera::IsCameraAudioDeviceValid(const QString& microphone) const {
    return std::ranges::none_of(list_.cameras(), [&](const auto& camera) {
        return mayBeMicrophoneOf(camera->link().model(), microphone) && !camera->reports().audioDeviceValid();
    });
}

}  // namespace Webcam

#include "moc_camera_zeruzezera.cpp"
