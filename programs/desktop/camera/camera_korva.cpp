#include "desktop/camera/camera_korva.h"

#include <QElapsedTimer>
#include <map>

#include "desktop/common/log.h"

namespace Webcam {

namespace {

using uvc::ExtendFunc;
using Signal = void (CameraKorva::*)();

const std::map<ExtendFunc, Signal> kFunctionSignals{
    {ExtendFunc::AiZoom, &CameraKorva::aiZoomCheckedChanged},
    {ExtendFunc::Hdr, &CameraKorva::hdrCheckedStateChanged},
    {ExtendFunc::Mirror, &CameraKorva::mirrorCheckedChanged},
    {ExtendFunc::AllGestures, &CameraKorva::enableAllGesturesChanged},
    {ExtendFunc::VerticalMode, &CameraKorva::verticalModeChanged},
    {ExtendFunc::StartupParameters, &CameraKorva::enableStartupParamsChanged},
    {ExtendFunc::SingleTapTracking, &CameraKorva::enableSingleTapTrackingChanged},
    {ExtendFunc::AutoTracking, &CameraKorva::enableAutoTrackingChanged},
    {ExtendFunc::SmartAdjustment, &CameraKorva::smartAdjustmentCheckStateChanged},
    {ExtendFunc::ForcedVertical, &CameraKorva::forcedVerticalChanged},
    {ExtendFunc::UltimatePrivacy, &CameraKorva::ultiPrivacyModeChanged},
    {ExtendFunc::VerticalMirror, &CameraKorva::verticallyMirrorCheckedChanged},
    {ExtendFunc::LowResolution, &CameraKorva::lowResolutionChanged},
};

const std::map<HandGesture, Signal> kGestureSignals{
    {HandGesture::Ok, &CameraKorva::useGestureOKChanged},
    {HandGesture::Palm, &CameraKorva::useGesturePalmChanged},
    {HandGesture::L, &CameraKorva::useGestureLChanged},
    {HandGesture::V, &CameraKorva::useGestureVChanged},
    {HandGesture::Rock, &CameraKorva::useGestureRockChanged},
};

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

    connect(&picture_, &CameraPicture::refreshed, &modes_, &VideoModes::rereadDeskViewAngle);
    relayDevice();
    relayPictureAndSound();
    relaySwitches();
    relayModes();
    relayMotion();
    relayPresets();
}

CameraKorva::~CameraKorva() {
    LOG_I() << "CameraKorva destroy start:" << devicePath();
    monitor_.stop();
    LOG_I() << "CameraKorva destroy end:";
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
    const bool identified = link_.identify();
    UpdateSupportInfo(link_.productId, link_.version, link_.serial);
    // Of a camera that doesn't even say who it is, nothing else can be learned: each question would wait for
    // an answer in vain.
    initSucceeded_ = !link_.anonymous() && readSettings() && identified;
    initialized_ = true;
    LOG_I() << "Init camera used time " << clock.elapsed() << " ms";
    monitor_.start();  // From here on the GUI thread hears of the camera.
}

/// What the camera refuses leaves its default, and the rest is read all the same.
bool CameraKorva::readSettings() {
    bool complete = picture_.Init();
    complete &= switches_.Init();
    device_.forgetOpenedDisks();
    modes_.Init();
    looks_.Init();
    people_.Init();
    complete &= ptz_.Init();
    sound_.Init();
    presets_.ReloadProjectFile(true);
    switches_.switchOffOrphanedGestures();
    return complete;
}

void CameraKorva::RefreshUI() {
    constexpr Signal kShown[] = {
        &CameraKorva::aiZoomCheckedChanged,
        &CameraKorva::compositionTypeChanged,
        &CameraKorva::hdrCheckedStateChanged,
        &CameraKorva::mirrorCheckedChanged,
        &CameraKorva::enableAllGesturesChanged,
        &CameraKorva::verticalModeChanged,
        &CameraKorva::verticallyMirrorCheckedChanged,
        &CameraKorva::ultiPrivacyModeChanged,
        &CameraKorva::useGestureRockChanged,
        &CameraKorva::useGestureOKChanged,
        &CameraKorva::useGestureVChanged,
        &CameraKorva::useGestureLChanged,
        &CameraKorva::useGesturePalmChanged,
        &CameraKorva::manualFocusValueChanged,
        &CameraKorva::rollChanged,
        &CameraKorva::autoExposureChanged,
        &CameraKorva::isoChanged,
        &CameraKorva::shutterChanged,
        &CameraKorva::compensationChanged,
        &CameraKorva::whiteBalanceChanged,
        &CameraKorva::whiteBoardModeChanged,
        &CameraKorva::brightnessChanged,
        &CameraKorva::contrastChanged,
        &CameraKorva::saturationChanged,
        &CameraKorva::sharpeningLevelChanged,
        &CameraKorva::enableZoomChanged,
        &CameraKorva::zoomChanged,
        &CameraKorva::enableStartupParamsChanged,
        &CameraKorva::audioCaptureModeChanged,
    };
    for (const auto changed : kShown)
        emit(this->*changed)();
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

/// Directly, so that a signal during Init isn't delivered later, to those who connect afterwards.
template <class Part, class PartSignal, class OwnSignal>
void CameraKorva::relay(const Part& part, PartSignal signal, OwnSignal as) {
    connect(&part, signal, this, as, Qt::DirectConnection);
}

void CameraKorva::relayDevice() {
    // The monitor sends from its own thread.
    connect(&monitor_, &CameraMonitor::rescanDevice, this, &CameraKorva::rescanDevice);
    connect(&monitor_, &CameraMonitor::uvcConnectFailed, this,
            [this] { emit uvcConnectionFailed(serialNum()); });
    relay(reports_, &CameraReports::cameraClickedChanged, &CameraKorva::cameraClickedChanged);
    relay(reports_, &CameraReports::audioDeviceValidChanged, &CameraKorva::audioDeviceValidChanged);
    relay(reports_, &CameraReports::uacStreamingChanged, &CameraKorva::uacStreamingChanged);
    relay(reports_, &CameraReports::trackAreaStatusExceptionChanged,
          &CameraKorva::trackAreaStatusExceptionChanged);
    relay(reset_, &CameraReset::toneCurveResetRequested, &CameraKorva::toneCurveResetRequested);
    relay(reset_, &CameraReset::virtualCameraResetRequested, &CameraKorva::virtualCameraResetRequested);
    relay(reset_, &CameraReset::brokenOff, &CameraKorva::resetBrokenOff);
    relay(reset_, &CameraReset::finished, &CameraKorva::resetFinished);
}

void CameraKorva::relayPictureAndSound() {
    relay(picture_, &CameraPicture::autoExposureChanged, &CameraKorva::autoExposureChanged);
    relay(picture_, &CameraPicture::compensationChanged, &CameraKorva::compensationChanged);
    relay(picture_, &CameraPicture::isoChanged, &CameraKorva::isoChanged);
    relay(picture_, &CameraPicture::shutterChanged, &CameraKorva::shutterChanged);
    relay(picture_, &CameraPicture::autoWhiteBalanceChanged, &CameraKorva::autoWhiteBalanceChanged);
    relay(picture_, &CameraPicture::whiteBalanceChanged, &CameraKorva::whiteBalanceChanged);
    relay(picture_, &CameraPicture::brightnessChanged, &CameraKorva::brightnessChanged);
    relay(picture_, &CameraPicture::contrastChanged, &CameraKorva::contrastChanged);
    relay(picture_, &CameraPicture::saturationChanged, &CameraKorva::saturationChanged);
    relay(picture_, &CameraPicture::sharpeningLevelChanged, &CameraKorva::sharpeningLevelChanged);
    relay(picture_, &CameraPicture::autoFocusCheckStateChanged, &CameraKorva::autoFocusCheckStateChanged);
    relay(picture_, &CameraPicture::manualFocusValueChanged, &CameraKorva::manualFocusValueChanged);
    relay(picture_, &CameraPicture::toneCurveOutdated, &CameraKorva::toneCurveOutdated);
    relay(picture_, &CameraPicture::toneCurvePointsReset, &CameraKorva::toneCurvePointsReset);
    relay(looks_, &CameraLooks::filterModeChanged, &CameraKorva::filterModeChanged);
    relay(sound_, &CameraSound::audioDenoiseChanged, &CameraKorva::audioDenoiseChanged);
    relay(sound_, &CameraSound::audioCaptureModeChanged, &CameraKorva::audioCaptureModeChanged);
    relay(sound_, &CameraSound::audioDirectionModeChanged, &CameraKorva::audioDirectionModeChanged);
}

void CameraKorva::relaySwitches() {
    relay(switches_, &CameraSwitches::functionChanged, [this](ExtendFunc function) {
        if (kFunctionSignals.contains(function)) emit(this->*kFunctionSignals.at(function))();
    });
    relay(switches_, &CameraSwitches::gestureChanged,
          [this](HandGesture gesture) { emit(this->*kGestureSignals.at(gesture))(); });
    relay(switches_, &CameraSwitches::trackingSpeedChanged, &CameraKorva::trackingSpeedChanged);
    relay(switches_, &CameraSwitches::compositionTypeChanged, &CameraKorva::compositionTypeChanged);
    relay(switches_, &CameraSwitches::antiFlashChanged, &CameraKorva::antiFlashChanged);
    relay(switches_, &CameraSwitches::horizontalCorrectionChanged,
          &CameraKorva::horizontalCorrectionCheckStateChanged);
    relay(switches_, &CameraSwitches::horizontalLimitReached,
          &CameraKorva::showHorizontalCorrectionErrorToast);
    relay(switches_, &CameraSwitches::privacyChanged, &CameraKorva::privacyModeChanged);
}

void CameraKorva::relayModes() {
    for (const Signal signal : kModeSignals) {
        relay(modes_, &VideoModes::changed, signal);
        relay(modes_, &VideoModes::assumed, signal);
    }
    relay(modes_, &VideoModes::videoAuxdataChanged, &CameraKorva::videoAuxdataChanged);
    relay(modes_, &VideoModes::detectWhiteBoard, &CameraKorva::detectWhiteBoard);
    relay(modes_, &VideoModes::enterWhiteBoardSuccess, &CameraKorva::enterWhiteBoardSuccess);
    relay(modes_, &VideoModes::enterWhiteBoardFailedToast, &CameraKorva::enterWhiteBoardFailedToast);
    relay(modes_, &VideoModes::enterVideoModeFailed, &CameraKorva::enterVideoModeFailed);
    relay(modes_, &VideoModes::deskViewAngleChanged, &CameraKorva::pitchChanged);
    relay(modes_, &VideoModes::defaultTrackModeChanged, &CameraKorva::defaultTrackModeChanged);
    relay(modes_, &VideoModes::defaultWhiteBoardModeChanged, &CameraKorva::defaultWhiteBoardModeChanged);
    relay(modes_, &VideoModes::cameraRotateChanged, &CameraKorva::cameraRotateChanged);
    relay(buttons_, &ModeButtons::smartWhiteBoardDisplaced, [this] { emit requestSetSmartboard(false); });
}

void CameraKorva::relayMotion() {
    relay(ptz_, &PanTiltZoom::zoomChanged, &CameraKorva::zoomChanged);
    relay(ptz_, &PanTiltZoom::appZoomChanged, &CameraKorva::appZoomChanged);
    relay(ptz_, &PanTiltZoom::cameraZoomChanged, &CameraKorva::cameraZoomChanged);
    relay(ptz_, &PanTiltZoom::rollChanged, &CameraKorva::rollChanged);
    relay(ptz_, &PanTiltZoom::hostPTZXChanged, &CameraKorva::hostPTZXChanged);
    relay(ptz_, &PanTiltZoom::hostPTZYChanged, &CameraKorva::hostPTZYChanged);
    relay(ptz_, &PanTiltZoom::hostPTZChanged, &CameraKorva::hostPTZChanged);
    relay(ptz_, &PanTiltZoom::useHostPresetChanged, &CameraKorva::useHostPresetChanged);
    relay(ptz_, &PanTiltZoom::gimbalFailed, &CameraKorva::ptzCheckResultFailedToast);
    relay(people_, &PersonSelection::selectingPersonChanged, &CameraKorva::selectingPersonChanged);
    relay(people_, &PersonSelection::trackNoFaceHintChanged, &CameraKorva::trackNoFaceHintChanged);
    relay(people_, &PersonSelection::trackingAreaExceeded, &CameraKorva::trackingAreaExceeded);
    relay(people_, &PersonSelection::rectsChanged, &CameraKorva::rectsChanged);
    relay(people_, &PersonSelection::drawRectsChanged, &CameraKorva::drawRectsChanged);
}

void CameraKorva::relayPresets() {
    const CameraPart* const parts[] = {&picture_, &looks_,   &sound_,           &switches_,
                                       &ptz_,     &buttons_, &changedSettings_, &reset_};
    for (const CameraPart* part : parts)
        relay(*part, &CameraPart::presetLeft, &CameraKorva::presetSceneCancelSelected);
    relay(presets_, &CameraPresets::presetSceneInfosChanged, &CameraKorva::presetSceneInfosChanged);
    relay(positions_, &PresetPositions::resumeApplyEffect, &CameraKorva::resumeApplyEffect);
    relay(positions_, &PresetPositions::refusedForPrivacy, [this] { emit popupPrivacyConfirmation(0); });
    relay(changedSettings_, &ChangedSettings::currentPresetChanged,
          [this](int id) { emit presetSceneUseRequested(id, false); });
}

}  // namespace Webcam

#include "moc_camera_korva.cpp"
