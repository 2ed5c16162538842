#include "desktop/camera/camera_korva.h"

#include <QElapsedTimer>
#include <QMetaMethod>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"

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

CameraKorva::CameraKorva(const uvc::UVCCameraInfo& info, QObject* parent)
    : CameraDeviceSupporter(parent), link_(info) {
    LOG_I() << "friendly_name: " << info.friendly_name << " display_name: " << info.display_name;
    // Seen by those who know the camera only as a QObject.
    setProperty("friendly_name", friendlyName());
    setProperty("display_name", devicePath());
    setProperty("video_device_number", info.video_device_number);

    const std::initializer_list<const QObject*> parts{&settings_,  &looks_,   &modes_,   &ptz_,  &people_,
                                                      &positions_, &presets_, &reports_, &reset_};
    for (const QObject* part : parts)
        relaySameNames(*part);
    relayOtherNames();
    relaySettings();
}

CameraKorva::~CameraKorva() {
    LOG_I() << "CameraKorva destroy start:" << devicePath();
    monitor_.stop();
    LOG_I() << "CameraKorva destroy end:";
}

void CameraKorva::identify() {
    identified_ = link_.identify();
}

void CameraKorva::Init() {
    LOG_I() << "cameraInst init";
    if (initialized_) {
        LOG_I() << "camera has been inited, return";
        return;
    }
    QElapsedTimer clock;
    clock.start();
    device_.setClock();
    allowMultiAppAccess_ = device_.hasSingleFormat();
    if (!identified_) identify();
    // Of a camera that doesn't even say who it is, nothing else can be learned: each question would wait for
    // an answer in vain.
    initSucceeded_ = !link_.anonymous() && readSettings() && identified_;
    initialized_ = true;
    LOG_I() << "Init camera used time " << clock.elapsed() << " ms";
    // From here on the GUI thread hears of the camera.
    monitor_.start(std::chrono::milliseconds(AppSettings::instance()->getCameraStatusFreq()));
}

/// What the camera refuses leaves its default, and the rest is read all the same.
bool CameraKorva::readSettings() {
    bool complete = settings_.Init();
    device_.forgetOpenedDisks();
    modes_.Init();
    looks_.Init();
    people_.Init();
    complete &= ptz_.Init();
    sound_.UpdateAudioVolumeSetting();
    presets_.Init();
    return complete;
}

void CameraKorva::RefreshUI() {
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
    link_.record.video_device_number = number;
    setProperty("video_device_number", number);
}

void CameraKorva::press(VideoMode button, int reason) {
    buttons_.press(button, askerOfTrigger(reason));
}

void CameraKorva::setPTZPresetIndex(int index) {
    if (index == -1) emit presetSceneCancelSelected();
}

// The signals of the parts, under the names that QML knows

template <class Part, class PartSignal, class OwnSignal>
void CameraKorva::relay(const Part& part, PartSignal signal, OwnSignal as) {
    connect(&part, signal, this, as, Qt::DirectConnection);
}

/// What a part calls as the camera does needs no word here.
void CameraKorva::relaySameNames(const QObject& part) {
    const QMetaObject& type = *part.metaObject();
    for (int i = type.methodOffset(); i < type.methodCount(); ++i) {
        const QMetaMethod signal = type.method(i);
        const int own = metaObject()->indexOfSignal(signal.methodSignature());
        if (signal.methodType() == QMetaMethod::Signal && own >= 0)
            connect(&part, signal, this, metaObject()->method(own), Qt::DirectConnection);
    }
}

void CameraKorva::relayOtherNames() {
    // The monitor sends from its own thread.
    connect(&monitor_, &CameraMonitor::rescanDevice, this, &CameraKorva::rescanDevice);
    connect(&monitor_, &CameraMonitor::uvcConnectFailed, this,
            [this] { emit uvcConnectionFailed(serialNum()); });
    for (const Signal signal : kModeSignals) {
        relay(modes_, &VideoModes::changed, signal);
        relay(modes_, &VideoModes::assumed, signal);
    }
    relay(modes_, &VideoModes::deskViewAngleChanged, &CameraKorva::pitchChanged);
    relay(modes_, &VideoModes::refused, [this] { emit showToast("area_change_refused"); });
    relay(looks_, &CameraLooks::filterRefused, [this] { emit showToast("area_change_refused"); });
    relay(buttons_, &ModeButtons::smartWhiteBoardDisplaced, [this] { emit requestSetSmartboard(false); });
    relay(ptz_, &PanTiltZoom::gimbalFailed, &CameraKorva::ptzCheckResultFailedToast);
    relay(positions_, &PresetPositions::refusedForPrivacy, [this] { emit popupPrivacyConfirmation(0); });
    relay(presets_, &CameraPresets::currentPresetChanged,
          [this](int id) { emit presetSceneUseRequested(id, false); });
    relay(reset_, &CameraReset::brokenOff, &CameraKorva::resetBrokenOff);
    relay(reset_, &CameraReset::finished, &CameraKorva::resetFinished);
    for (const CameraPart* part :
         std::initializer_list<const CameraPart*>{&settings_, &looks_, &sound_, &ptz_, &buttons_})
        relay(*part, &CameraPart::presetLeft, &CameraKorva::presetSceneCancelSelected);
}

void CameraKorva::relaySettings() {
    connect(&settings_, &CameraSettings::pictureRefreshed, &modes_, &VideoModes::rereadDeskViewAngle);
    relay(settings_, &CameraSettings::changed, [this](CameraSetting setting) {
        // In privacy mode nobody could be chosen, and the user would be told that there is no face.
        if (setting == CameraSetting::Privacy && privacyModeChecked() && people_.modeChangePending())
            people_.StopSelectingPerson();
        tell(setting);
    });
    relay(settings_, &CameraSettings::horizontalLimitReached,
          &CameraKorva::showHorizontalCorrectionErrorToast);
    // A preset and a reset say at their end what is missing.
    relay(settings_, &CameraSettings::refused, [this](CameraSetting, Asker asker) {
        if (!isStep(asker)) emit showToast("area_change_refused");
    });
}

void CameraKorva::tell(CameraSetting setting) {
    if (const char* const signal = rowOf(setting).changed) QMetaObject::invokeMethod(this, signal);
}

}  // namespace Webcam

#include "moc_camera_korva.cpp"
