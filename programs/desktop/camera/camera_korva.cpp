/*
 * Puts a camera together from its parts and stands in front of them as the one object that QML
 * knows. Parts owns them in order of dependence, and most methods only hand a call on to one of
 * them. Signals go the other way: the constructor connects those of the parts to the camera's own.
 * Init then reads the settings from the device and, as its last step, starts the monitor, which
 * the destructor stops before the parts go away.
 */
#include "desktop/camera/camera_korva.h"

#include <QElapsedTimer>
#include <QMetaMethod>
#include <array>

#include "desktop/camera/device/camera_device.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/device/changed_settings.h"
#include "desktop/camera/motion/mode_buttons.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera/sound/camera_sound.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "uvc/impatience.h"

namespace Webcam {

namespace {

using Signal = void (CameraKorva::*)();

/// The signals of all properties that follow the mode.
constexpr Signal kModeSignals[] = {
    &CameraKorva::videoModeChanged,        &CameraKorva::whiteBoardModeChanged,
    &CameraKorva::autoTrackingModeChanged, &CameraKorva::overheadShotModeChanged,
    &CameraKorva::deskViewModeChanged,     &CameraKorva::autoFramingModeChanged,
    &CameraKorva::smartWhiteModeChanged,   &CameraKorva::specSceneModeChanged,
    &CameraKorva::enablePanTiltChanged,    &CameraKorva::enableZoomChanged,
};

// Turns the trigger numbers that press receives into an Asker. A number not listed here counts as
// the camera itself, which isStep treats as no choice of the user's.
Asker askerOfTrigger(int trigger) {
    switch (trigger) {
        case CameraKorva::App:
            return Asker::User;
        case CameraKorva::Preset:
            return Asker::Preset;
        case CameraKorva::Hotkey:
            return Asker::Hotkey;
        case CameraKorva::H5:
            return Asker::RemoteControl;
        default:
            return Asker::Camera;
    }
}

}  // namespace

/// Each part may use those above it.
struct CameraKorva::Parts {
    // Only the link needs the info. The other members are built by their own initializers, in the
    // order in which they are declared.
    explicit Parts(const uvc::UVCCameraInfo& info) : link(info) {}

    // Declared first, so it is there before any part is built and goes only after the last of them
    // is destroyed.
    const uvc::Impatience impatience;
    CameraLink link;
    PreviewSituation preview;
    // Construction runs down this list and destruction back up. Moving a part above one that is
    // named in its braces would hand it something that doesn't exist yet, and would let it outlive
    // what it uses.
    CameraDevice device{link};
    CameraMonitor monitor{link};
    CameraSettings settings{link, monitor};
    CameraLooks looks{link, monitor};
    CameraSound sound{link, settings};
    VideoModes modes{link, monitor, settings};
    PanTiltZoom ptz{link, monitor, settings, modes};
    PersonSelection people{link, preview, monitor, modes, ptz};
    ModeButtons buttons{link, modes, ptz, people};
    PresetPositions positions{link, preview, {monitor, settings, modes, ptz, people, buttons}};
    CameraPresets presets{link, monitor};
    ChangedSettings changedSettings{settings, presets};
    CameraReset reset{link, {monitor, settings, looks, modes, ptz, presets}};
    CameraReports reports{link, {monitor, settings, modes, ptz, changedSettings, reset}};
    CameraEvents events{link, {{settings, looks, modes, ptz, people}, monitor, positions, reports}};
};

// What only passes a call on
// clang-format off
const CameraLink& CameraKorva::link() const { return parts_->link; }
PreviewSituation& CameraKorva::preview() { return parts_->preview; }
CameraDevice& CameraKorva::device() { return parts_->device; }
CameraMonitor& CameraKorva::monitor() { return parts_->monitor; }
CameraSettings& CameraKorva::settings() { return parts_->settings; }
const CameraSettings& CameraKorva::settings() const { return parts_->settings; }
CameraLooks& CameraKorva::looks() { return parts_->looks; }
const CameraLooks& CameraKorva::looks() const { return parts_->looks; }
CameraSound& CameraKorva::sound() { return parts_->sound; }
VideoModes& CameraKorva::modes() { return parts_->modes; }
const VideoModes& CameraKorva::modes() const { return parts_->modes; }
PanTiltZoom& CameraKorva::ptz() { return parts_->ptz; }
const PanTiltZoom& CameraKorva::ptz() const { return parts_->ptz; }
PersonSelection& CameraKorva::people() { return parts_->people; }
ModeButtons& CameraKorva::buttons() { return parts_->buttons; }
PresetPositions& CameraKorva::positions() { return parts_->positions; }
CameraPresets& CameraKorva::presets() { return parts_->presets; }
const CameraPresets& CameraKorva::presets() const { return parts_->presets; }
ChangedSettings& CameraKorva::changedSettings() { return parts_->changedSettings; }
CameraReset& CameraKorva::reset() { return parts_->reset; }
CameraReports& CameraKorva::reports() { return parts_->reports; }
const CameraReports& CameraKorva::reports() const { return parts_->reports; }
CameraEvents& CameraKorva::events() { return parts_->events; }

// Const methods reach some parts through parts_ directly, since accessors such as device() and
// people() aren't const. The pointer doesn't pass its constness on to what it points to.
QString CameraKorva::displayName() const { return parts_->device.displayName(); }

double CameraKorva::value(CameraSetting setting) const { return settings().value(setting); }
// The asker travels along with the value, so that a refusal can later be shown or kept quiet
// depending on who asked.
void CameraKorva::set(CameraSetting setting, double value, Asker asker) { settings().set(setting, value, asker); }
void CameraKorva::resetCameraSettings() { reset().start(); }
void CameraKorva::resetImageSettings(Asker asker) { settings().resetImageSettings(asker); }

VideoMode CameraKorva::mode() const { return modes().mode(); }
int CameraKorva::defaultTrackMode() const { return modes().defaultTrackMode(); }
void CameraKorva::setDefaultTrackMode(int mode) { modes().setDefaultTrackMode(mode); }
int CameraKorva::defaultWhiteBoardMode() const { return modes().defaultWhiteBoardMode(); }
void CameraKorva::setDefaultWhiteBoardMode(int mode) { modes().setDefaultWhiteBoardMode(mode); }
int CameraKorva::cameraRotate() const { return modes().cameraRotate(); }
void CameraKorva::setCameraRotate(int rotation) { modes().setCameraRotate(rotation); }
int CameraKorva::cameraClicked() const { return reports().cameraClicked(); }
void CameraKorva::setCameraClicked(int clicked) { reports().setCameraClicked(clicked); }
// Goes straight to the modes, whereas press below goes through the buttons and says who asked.
void CameraKorva::setVideoModeToCamera(VideoMode mode, const std::vector<uint8_t>& whiteboard) { modes().send(mode, whiteboard); }
void CameraKorva::press(VideoMode button, int reason) { buttons().press(button, askerOfTrigger(reason)); }

bool CameraKorva::selectingPerson() const { return parts_->people.selecting(); }
bool CameraKorva::trackNoFaceHint() const { return parts_->people.nobodyInView(); }
QList<DetectedRect*> CameraKorva::rects() const { return parts_->people.people(); }
QList<DetectedRect*> CameraKorva::drawRects() const { return parts_->people.drawnBoxes(); }
bool CameraKorva::gettingTrackObjs() const { return parts_->people.looking(); }
// Only the kind and the point are used; the last two numbers are dropped.
void CameraKorva::selectRect(int kind, float x, float y, float, float) { people().select(kind, x, y); }
void CameraKorva::exitTrackingMode() { people().exitTracking(); }

void CameraKorva::setPitch(double pitch, const std::string& operation) { ptz().setPitch(pitch, operation); }
void CameraKorva::setZoom(double factor) { ptz().setZoom(factor); }
void CameraKorva::setDefaultZoom(int percent) { ptz().setSavedZoom(percent); }
void CameraKorva::resetPTZ(Asker asker) { ptz().resetPTZ(asker); }
void CameraKorva::enterReadOnlyStorageMode() { device().enterReadOnlyStorageMode(); }
// clang-format on

CameraKorva::CameraKorva(const uvc::UVCCameraInfo& info, QObject* parent)
    : CameraDeviceSupporter(parent), parts_(std::make_unique<Parts>(info)) {
    LOG_I() << "friendly_name: " << info.friendly_name << " display_name: " << info.display_name;
    // Seen by those who know the camera only as a QObject.
    setProperty("friendly_name", friendlyName());
    // This property holds the device path, not the display_name of the info that is logged above.
    setProperty("display_name", devicePath());
    setProperty("video_device_number", info.video_device_number);

    // Connected before Init runs, so signals that the parts send while they read their settings
    // are passed on already.
    relaySameNames();
    relayOtherNames();
    relaySettings();
}

CameraKorva::~CameraKorva() {
    LOG_I() << "CameraKorva destroy start:" << devicePath();
    // The monitor works on a thread of its own, and the parts below it in Parts are destroyed
    // before it. Its thread therefore has to end here, while everything still exists.
    monitor().stop();
    LOG_I() << "CameraKorva destroy end:";
}

void CameraKorva::identify() {
    // The result is kept so that Init asks again only if this failed or was never called.
    identified_ = parts_->link.identify();
}

void CameraKorva::Init() {
    LOG_I() << "cameraInst init";
    // Holds after a failed attempt as well: a camera is initialized once, and initSucceeded_ tells
    // how it went.
    if (initialized_) {
        LOG_I() << "camera has been inited, return";
        return;
    }
    QElapsedTimer clock;
    clock.start();
    device().setClock();
    allowMultiAppAccess_ = device().hasSingleFormat();
    // For an anonymous camera the condition below stops before readSettings. Otherwise the
    // settings are read even if identifying failed, because identified_ is tested last.
    if (!identified_) identify();
    // Of a camera that doesn't even say who it is, nothing else can be learned: each question would wait for
    // an answer in vain.
    initSucceeded_ = !link().anonymous() && readSettings() && identified_;
    initialized_ = true;
    LOG_I() << "Init camera used time " << clock.elapsed() << " ms";
    // From here on the GUI thread hears of the camera.
    monitor().start(std::chrono::milliseconds(AppSettings::instance()->getCameraStatusFreq()));
}

/// What the camera refuses leaves its default, and the rest is read all the same.
bool CameraKorva::readSettings() {
    // Only the settings and the gimbal decide whether reading counts as complete; the other parts
    // have no say in the result.
    bool complete = settings().Init();
    device().forgetOpenedDisks();
    modes().Init();
    looks().Init();
    people().Init();
    // The operator &= doesn't short-circuit, so the gimbal is read even if the settings were
    // incomplete.
    complete &= ptz().Init();
    sound().UpdateAudioVolumeSetting();
    presets().Init();
    return complete;
}

void CameraKorva::RefreshUI() {
    // Announces the values as though they had changed, so that the windows read them anew. Nothing
    // is sent to the camera from here.
    for (const SettingRow& row : settingRows()) {
        // Whoever hears of these two acts on the camera, and nothing has changed.
        if (row.setting != CameraSetting::Privacy && row.setting != CameraSetting::HorizontalCorrection)
            tell(row.setting);
    }
    emit whiteBoardModeChanged();
    emit enableZoomChanged();
    emit zoomChanged();
}

void CameraKorva::UpdateVideoDeviceIndex(int number) {
    // The number is kept twice, in the link's record and as a property for those who see only a
    // QObject. Both have to change together.
    parts_->link.record.video_device_number = number;
    setProperty("video_device_number", number);
}

void CameraKorva::setPTZPresetIndex(int index) {
    // Here -1 stands for no preset. Any other index has no effect.
    if (index == -1) emit presetSceneCancelSelected();
}

// The signals of the parts, under the names that QML knows

template <class Part, class PartSignal, class OwnSignal>
void CameraKorva::relay(const Part& part, PartSignal signal, OwnSignal as) {
    // A direct connection runs the receiver at once, on the thread that sends and before the
    // part's own code goes on. That doesn't suit the monitor, which is connected differently in
    // relayOtherNames.
    connect(&part, signal, this, as, Qt::DirectConnection);
}

/// A name that nobody has ends the program at once, not only when somebody misses the signal.
void CameraKorva::relaySameNames() {
    // If several parts have a signal of the same signature, the first in this list is the one that
    // is relayed.
    const std::array<const QObject*, 6> parts{&looks(), &modes(), &ptz(), &people(), &presets(), &reports()};
    // Starts at methodOffset to leave out what is inherited from the base classes.
    for (int i = staticMetaObject.methodOffset(); i < staticMetaObject.methodCount(); ++i) {
        const QMetaMethod own = staticMetaObject.method(i);
        // The tag is the macro written before a signal in the class. Signals without it are
        // connected by hand in relayOtherNames or sent by the camera itself.
        if (QByteArrayView(own.tag()) != "OF_PART") continue;
        const QByteArray signature = own.methodSignature();
        // Compared by the whole signature, so a signal of the same name with other parameters
        // doesn't match.
        const auto part = std::ranges::find_if(
            parts, [&](const QObject* one) { return one->metaObject()->indexOfSignal(signature) >= 0; });
        if (part == parts.end()) qFatal("No part of a camera has the signal %s.", signature.constData());
        const QByteArray signal = "2" + signature;  // As the macro SIGNAL writes it.
        connect(*part, signal, this, signal, Qt::DirectConnection);
    }
}

void CameraKorva::relayOtherNames() {
    // The monitor sends from its own thread.
    connect(&monitor(), &CameraMonitor::rescanDevice, this, &CameraKorva::rescanDevice);
    // Neither of the monitor's connections is direct: a signal from its thread is queued and
    // arrives on the thread of this object.
    connect(&monitor(), &CameraMonitor::uvcConnectFailed, this,
            [this] { emit uvcConnectionFailed(serialNum()); });
    // One change of mode sends every signal in the list, whichever mode it was, because each of
    // these properties is derived from the mode. An assumed mode is announced in the same way as a
    // changed one.
    for (const Signal signal : kModeSignals) {
        relay(modes(), &VideoModes::changed, signal);
        relay(modes(), &VideoModes::assumed, signal);
    }
    // In desk view the angle is shown as the pitch, so its change goes out under that name.
    relay(modes(), &VideoModes::deskViewAngleChanged, &CameraKorva::pitchChanged);
    relay(modes(), &VideoModes::refused, [this] { emit showToast("area_change_refused"); });
    relay(looks(), &CameraLooks::filterRefused, [this] { emit showToast("area_change_refused"); });
    relay(buttons(), &ModeButtons::smartWhiteBoardDisplaced, [this] { emit requestSetSmartboard(false); });
    relay(ptz(), &PanTiltZoom::gimbalFailed, &CameraKorva::ptzCheckResultFailedToast);
    relay(positions(), &PresetPositions::refusedForPrivacy, [this] { emit popupPrivacyConfirmation(0); });
    // As in setPTZPresetIndex, -1 means that no preset is in use any more; any other id is the
    // preset that now is.
    relay(presets(), &CameraPresets::currentPresetChanged, [this](int id) {
        id == -1 ? emit presetSceneCancelSelected() : emit presetSceneUseRequested(id, false);
    });
    // The list names its type because the four addresses have different types, from which a common
    // one can't be deduced.
    for (const CameraPart* part :
         std::initializer_list<const CameraPart*>{&settings(), &looks(), &ptz(), &buttons()})
        relay(*part, &CameraPart::presetLeft, [this] { emit presetSceneCancelSelected(true); });
    // Unlike the four parts above, the sound sends the signal with its default argument.
    relay(sound(), &CameraPart::presetLeft, [this] { emit presetSceneCancelSelected(); });
}

void CameraKorva::relaySettings() {
    // tell calls these signals by name at run time, where a misspelt one would merely go unheard.
    // They are therefore checked here when a camera is created; a row without a name is allowed.
    for (const SettingRow& row : settingRows())
        if (row.changed && staticMetaObject.indexOfSignal(QByteArray(row.changed) + "()") < 0)
            qFatal("A camera has no signal %s for its %s.", row.changed, row.name);
    // The desk view angle belongs to the modes, so they have to read it again once the picture
    // settings have been refreshed.
    connect(&settings(), &CameraSettings::pictureRefreshed, &modes(), &VideoModes::rereadDeskViewAngle);
    relay(settings(), &CameraSettings::changed, [this](CameraSetting setting) {
        // In privacy mode nobody could be chosen, and the user would be told that there is no face.
        if (setting == CameraSetting::Privacy && privacyModeChecked() && people().modeChangePending())
            people().StopSelectingPerson();
        tell(setting);
    });
    // A value that the camera changed by itself no longer matches the preset in use, so its
    // selection is taken back.
    relay(settings(), &CameraSettings::changedByCamera, [this] { emit presetSceneCancelSelected(); });
    relay(settings(), &CameraSettings::horizontalLimitReached,
          &CameraKorva::showHorizontalCorrectionErrorToast);
    // A preset and a reset say at their end what is missing.
    relay(settings(), &CameraSettings::refused, [this](CameraSetting, Asker asker) {
        // Users, hotkeys and the remote control get the message at once. A refusal of something
        // that the camera itself began is not shown either.
        if (!isStep(asker)) emit showToast("area_change_refused");
    });
}

void CameraKorva::tell(CameraSetting setting) {
    // A setting without a signal is passed over in silence. The name is given without parentheses,
    // as invokeMethod expects it, while relaySettings adds them for its check.
    if (const char* const signal = rowOf(setting).changed) QMetaObject::invokeMethod(this, signal);
}

}  // namespace Webcam

#include "moc_camera_korva.cpp"
