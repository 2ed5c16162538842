#pragma once

#include <QList>
#include <QString>
#include <memory>
#include <string>
#include <vector>

#include "desktop/camera/device/camera_device.h"
#include "desktop/camera/device/camera_device_supporter.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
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
#include "uvc/impatience.h"

namespace Webcam {

/// A setting as QML knows it: its property, with getter, setter and signal.
#define CAMERA_SETTING(type, getter, setter, signal, setting)                        \
    Q_PROPERTY(type getter READ getter WRITE setter NOTIFY signal)                   \
public:                                                                              \
    type getter() const {                                                            \
        return static_cast<type>(settings_.value(CameraSetting::setting));           \
    }                                                                                \
    Q_INVOKABLE void setter(type value, Webcam::Asker asker = Webcam::Asker::User) { \
        settings_.set(CameraSetting::setting, value, asker);                         \
    }                                                                                \
    Q_SIGNAL void signal();

/// One connected camera, as QML and every feature see it. It only forwards: calls go to its parts, one a
/// subject, and their signals come back under the names that QML knows.
///
/// Lives on the GUI thread; only identify() and Init() may run elsewhere, before anybody else has it. When
/// the camera has let a request time out, calls from the GUI thread fail at once until the monitor hears it
/// again.
class CameraKorva : public CameraDeviceSupporter {
    Q_OBJECT
    Q_PROPERTY(QString friendlyName READ friendlyName CONSTANT)
    Q_PROPERTY(QString version READ version CONSTANT)
    Q_PROPERTY(QString displayName READ displayName CONSTANT)
    Q_PROPERTY(QString serialNum READ serialNum CONSTANT)
    Q_PROPERTY(QString serialNumSimple READ serialNumSimple CONSTANT)
    Q_PROPERTY(QString casingName READ casingName CONSTANT)
    Q_PROPERTY(bool whiteVer READ whiteVer CONSTANT)
    Q_PROPERTY(bool isVzt3 READ isVzt3 CONSTANT)
    Q_PROPERTY(bool usePortraitResolutionText READ usePortraitResolutionText CONSTANT)
    Q_PROPERTY(bool isHostCamera READ isHostCamera CONSTANT)
    Q_PROPERTY(bool supportFirmwarePreset READ supportFirmwarePreset CONSTANT)
    Q_PROPERTY(bool supportMeetingReminder READ supportMeetingReminder CONSTANT)

    Q_PROPERTY(int videoMode READ videoMode NOTIFY videoModeChanged)
    Q_PROPERTY(bool autoTrackingMode READ autoTrackingMode NOTIFY autoTrackingModeChanged)
    Q_PROPERTY(bool autoFramingMode READ autoFramingMode NOTIFY autoFramingModeChanged)
    Q_PROPERTY(bool whiteBoardMode READ whiteBoardMode NOTIFY whiteBoardModeChanged)
    Q_PROPERTY(bool overheadShotMode READ overheadShotMode NOTIFY overheadShotModeChanged)
    Q_PROPERTY(bool deskViewMode READ deskViewMode NOTIFY deskViewModeChanged)
    Q_PROPERTY(bool smartWhiteMode READ smartWhiteMode NOTIFY smartWhiteModeChanged)
    Q_PROPERTY(bool specSceneMode READ specSceneMode NOTIFY specSceneModeChanged)
    Q_PROPERTY(
        int defaultTrackMode READ defaultTrackMode WRITE setDefaultTrackMode NOTIFY defaultTrackModeChanged)
    Q_PROPERTY(int defaultWhiteBoardMode READ defaultWhiteBoardMode WRITE setDefaultWhiteBoardMode NOTIFY
                   defaultWhiteBoardModeChanged)
    Q_PROPERTY(int cameraRotate READ cameraRotate WRITE setCameraRotate NOTIFY cameraRotateChanged)
    Q_PROPERTY(int cameraClicked READ cameraClicked WRITE setCameraClicked NOTIFY cameraClickedChanged)

    Q_PROPERTY(bool selectingPerson READ selectingPerson NOTIFY selectingPersonChanged)
    Q_PROPERTY(bool trackNoFaceHint READ trackNoFaceHint NOTIFY trackNoFaceHintChanged)
    Q_PROPERTY(QList<Webcam::DetectedRect*> rects READ rects NOTIFY rectsChanged)
    Q_PROPERTY(QList<Webcam::DetectedRect*> drawRects READ drawRects NOTIFY drawRectsChanged)

    // Kept for the views; the camera hears nothing of it.
    Q_PROPERTY(bool allowMultiAppAccess MEMBER allowMultiAppAccess_ NOTIFY allowMultiAppAccessChanged)

    // No view reads these; their names are kept.
    Q_PROPERTY(QString showVersion READ version CONSTANT)
    Q_PROPERTY(QString ptzVersion READ ptzVersion CONSTANT)
    Q_PROPERTY(bool isVzt2 READ isVzt2 CONSTANT)
    Q_PROPERTY(bool isOstrel READ isOstrel CONSTANT)

    CAMERA_SETTING(bool, enableStartupParams, setStartupParamsEnabled, enableStartupParamsChanged,
                   StartupParameters)
    CAMERA_SETTING(bool, useGesturePalm, setUseGesturePalm, useGesturePalmChanged, PalmGesture)
    CAMERA_SETTING(bool, useGestureL, setUseGestureL, useGestureLChanged, LGesture)
    CAMERA_SETTING(bool, useGestureV, setUseGestureV, useGestureVChanged, VGesture)
    CAMERA_SETTING(bool, useGestureRock, setUseGestureRock, useGestureRockChanged, RockGesture)
    CAMERA_SETTING(bool, useGestureOK, setUseGestureOK, useGestureOKChanged, OkGesture)
    CAMERA_SETTING(bool, enableAllGestures, setEnableAllGestures, enableAllGesturesChanged, AllGestures)
    CAMERA_SETTING(int, trackingSpeed, setTrackingSpeed, trackingSpeedChanged, TrackingSpeed)
    CAMERA_SETTING(int, compositionType, setCompositionType, compositionTypeChanged, Composition)
    CAMERA_SETTING(int, antiFlash, setAntiFlash, antiFlashChanged, AntiFlash)
    CAMERA_SETTING(bool, aiZoomChecked, setAiZoomChecked, aiZoomCheckedChanged, AiZoom)
    CAMERA_SETTING(bool, enableVerticalMode, setVerticalModeEnabled, verticalModeChanged, VerticalMode)
    CAMERA_SETTING(bool, mirrorChecked, setMirrorChecked, mirrorCheckedChanged, Mirror)
    CAMERA_SETTING(bool, enableAutoTracking, setAutoTrackingEnabled, enableAutoTrackingChanged, AutoTracking)
    CAMERA_SETTING(bool, enableSingleTapTracking, setSingleTapTrackingEnabled, enableSingleTapTrackingChanged,
                   SingleTapTracking)
    CAMERA_SETTING(bool, smartAdjustmentChecked, setSmartAdjustmentChecked, smartAdjustmentCheckStateChanged,
                   SmartAdjustment)
    CAMERA_SETTING(bool, horizontalCorrectionChecked, setHorizontalCorrectionChecked,
                   horizontalCorrectionCheckStateChanged, HorizontalCorrection)
    CAMERA_SETTING(bool, forcedVertical, setForcedVertical, forcedVerticalChanged, ForcedVertical)
    CAMERA_SETTING(bool, verticallyMirrorChecked, setVerticallyMirrorChecked, verticallyMirrorCheckedChanged,
                   VerticalMirror)
    CAMERA_SETTING(bool, lowResolution, setLowResolution, lowResolutionChanged, LowResolution)
    CAMERA_SETTING(bool, privacyModeChecked, setPrivacyModeChecked, privacyModeChanged, Privacy)
    CAMERA_SETTING(bool, ultiPrivacyModeChecked, setUltiPrivacyModeChecked, ultiPrivacyModeChanged,
                   UltimatePrivacy)
    CAMERA_SETTING(bool, audioDenoise, setAudioDenoise, audioDenoiseChanged, Denoise)
    CAMERA_SETTING(int, audioCaptureMode, setAudioCaptureMode, audioCaptureModeChanged, CaptureMode)
    CAMERA_SETTING(int, audioDirectionMode, setAudioDirectionMode, audioDirectionModeChanged, DirectionMode)

public:
    /// What a change of mode is put down to. H5 is the remote control.
    enum TriggerType { Unknow = 0, App = 1, Gesture = 2, Preset = 3, Hotkey = 4, H5 = 5 };
    Q_ENUM(TriggerType)

    explicit CameraKorva(const uvc::UVCCameraInfo& info, QObject* parent = nullptr);
    ~CameraKorva() override;

    /// Asks the camera who it is.
    void identify();
    /// Reads the whole camera and begins to watch it. The second call does nothing.
    void Init();
    bool initialized() const { return initialized_; }
    /// False when the camera refused something that must be known. It works with what it did tell.
    bool initSucceeded() const { return initSucceeded_; }
    /// A firmware upgrade is running in the camera.
    bool IsUpgrading() const { return device_.IsUpgrading(); }
    /// Says again everything that the views show, for a camera that has just become the active one.
    void RefreshUI();
    void UpdateVideoDeviceIndex(int number);
    /// The name that the user gave to this place in the list, or the camera's own.
    void setDisplayName(int slot) { device_.setDisplayName(slot); }
    /// Microseconds since 1970.
    bool SetTimestamp(quint64 microseconds) { return link_.vendor->SetTimestamp(microseconds); }
    /// From resetCameraSettings() until resetFinished().
    bool resetting() const { return reset_.running(); }

    // Who the camera is. The models are for pictures and names; what it can do is asked with can().
    QString friendlyName() const { return QString::fromStdString(link_.record.friendly_name); }
    QString devicePath() const { return QString::fromStdString(link_.record.display_name); }
    uvc::UVCCameraInfo deviceRecord() const { return link_.record; }
    const QString& uuid() const { return link_.uuid; }
    QString version() const { return link_.version; }
    QString ptzVersion() const { return link_.ptzVersion; }
    QString displayName() const { return device_.displayName(); }
    QString serialNum() const { return link_.serial; }
    QString serialNumSimple() const { return link_.shortSerial(); }
    QString casingName() const { return link_.model().onCasing; }
    bool whiteVer() const { return link_.isWhite(); }
    bool isOstrel() const { return link_.model().generation == 1; }
    bool isVzt2() const { return link_.model().generation == 2; }
    bool isVzt3() const { return link_.model().generation == 3; }
    bool isHostCamera() const { return can(Capability::MovableWindow); }
    /// The model's name for usage events and file names, such as "ostrel2_main".
    std::string GetDeviceType() const { return link_.model().inEvents; }

    // What its firmware can do
    bool supportFirmwarePreset() const { return can(Capability::FirmwarePreset); }
    bool supportFirmwarePresetCheck() const { return can(Capability::FormatChangeReport); }
    bool supportMeetingReminder() const { return can(Capability::MeetingReminder); }
    bool usePortraitResolutionText() const { return can(Capability::PortraitResolutionText); }
    bool IsFirmwareAboveBaseline() const { return can(Capability::UltraHd30); }

    // Its parts
    const CameraLink& link() const override { return link_; }
    std::shared_ptr<uvc::UVCCameraExtendZeruzezera> GetExtendZeruzezera() const { return link_.vendor; }
    CameraMonitor& monitor() { return monitor_; }
    CameraEvents& events() { return events_; }
    CameraSettings& settings() { return settings_; }
    const CameraSettings& settings() const { return settings_; }
    CameraSound& sound() { return sound_; }
    CameraLooks& looks() { return looks_; }
    const CameraLooks& looks() const { return looks_; }
    ModeButtons& buttons() { return buttons_; }
    VideoModes& modes() { return modes_; }
    const VideoModes& modes() const { return modes_; }
    PersonSelection& people() { return people_; }
    PanTiltZoom& ptz() { return ptz_; }
    const PanTiltZoom& ptz() const { return ptz_; }
    CameraPresets& presets() { return presets_; }
    const CameraPresets& presets() const { return presets_; }
    PresetPositions& positions() { return positions_; }
    ChangedSettings& changedSettings() { return changedSettings_; }
    CameraReports& reports() { return reports_; }

    // What it is told by those who know
    void setPreview(const PreviewSituation& preview) { preview_ = preview; }
    const PreviewSituation& preview() const { return preview_; }
    /// The next report of changed settings is the echo of what the user does here.
    void setSkipNextReport(bool skip) { changedSettings_.skipNext(skip); }

    bool forbiddenAreaEnabled() const { return settings_.on(CameraSetting::ForbiddenArea); }
    bool hdrChecked() const { return settings_.on(CameraSetting::Hdr); }
    bool audioDeviceValid() const { return reports_.audioDeviceValid(); }
    bool uacStreaming() const { return reports_.uacStreaming(); }

    // Modes
    int videoMode() const { return static_cast<int>(modes_.mode()); }
    bool autoTrackingMode() const { return modes_.mode() == VideoMode::AutoTracking; }
    bool autoFramingMode() const { return modes_.mode() == VideoMode::AutoFraming; }
    bool whiteBoardMode() const { return modes_.mode() == VideoMode::WhiteBoard; }
    bool overheadShotMode() const { return modes_.mode() == VideoMode::OverheadShot; }
    bool deskViewMode() const { return modes_.mode() == VideoMode::DeskView; }
    bool smartWhiteMode() const { return isSmartWhiteBoard(modes_.mode()); }
    /// A scene is shown, not people.
    bool specSceneMode() const { return showsScene(modes_.mode()); }
    int defaultTrackMode() const { return modes_.defaultTrackMode(); }
    void setDefaultTrackMode(int mode) { modes_.setDefaultTrackMode(mode); }
    int defaultWhiteBoardMode() const { return modes_.defaultWhiteBoardMode(); }
    void setDefaultWhiteBoardMode(int mode) { modes_.setDefaultWhiteBoardMode(mode); }
    int cameraRotate() const { return modes_.cameraRotate(); }
    void setCameraRotate(int rotation) { modes_.setCameraRotate(rotation); }
    int cameraClicked() const { return reports_.cameraClicked(); }

    // People
    bool selectingPerson() const { return people_.selecting(); }
    bool trackNoFaceHint() const { return people_.nobodyInView(); }
    QList<DetectedRect*> rects() const { return people_.people(); }
    QList<DetectedRect*> drawRects() const { return people_.drawnBoxes(); }

public slots:
    bool supportForcedVerticalAndRollAdjustment() const { return can(Capability::ForcedVerticalAndRoll); }

    /// Back to the factory's settings, in the camera and for its presets. Returns at once.
    void resetCameraSettings() { reset_.start(); }
    void setHdrChecked(bool on, Webcam::Asker asker = Asker::User) {
        settings_.set(CameraSetting::Hdr, on, asker);
    }

    void setVideoModeToCamera(Webcam::VideoMode mode, const std::vector<uint8_t>& whiteboard = {}) {
        modes_.send(mode, whiteboard);
    }
    // The reason is a TriggerType.
    void autoTrackClicked(int reason) { press(VideoMode::AutoTracking, reason); }
    void autoFramingClicked(int reason) { press(VideoMode::AutoFraming, reason); }
    void whiteBoardClicked(int reason) { press(VideoMode::WhiteBoard, reason); }
    void overheadShotClicked(int reason) { press(VideoMode::OverheadShot, reason); }
    void deskViewClicked(int reason) { press(VideoMode::DeskView, reason); }
    void exitAllMode() { modes_.send(VideoMode::Normal); }
    void setCameraClicked(int clicked) { reports_.setCameraClicked(clicked); }

    bool gettingTrackObjs() const { return people_.looking(); }
    /// The person with this centre; the size doesn't matter to the camera.
    void selectRect(int kind, float x, float y, float = 0, float = 0) { people_.select(kind, x, y); }
    void exitTrackingMode() { people_.exitTracking(); }

    /// Makes the camera a read-only disk with its log files.
    void enterReadOnlyStorageMode() { device_.enterReadOnlyStorageMode(); }
    /// -1: no preset is in use any longer.
    void setPTZPresetIndex(int index);

    void setPitch(double pitch, const std::string& operation = "adjustment") {
        ptz_.setPitch(pitch, operation);
    }
    void setRoll(double degrees) { settings_.set(CameraSetting::Roll, degrees); }
    void setZoom(double factor) { ptz_.setZoom(factor); }
    void setDefaultZoom(int percent) { ptz_.setSavedZoom(percent); }
    void resetPTZ(Webcam::Asker asker = Asker::User) { ptz_.resetPTZ(asker); }

    void resetImageSettings(Webcam::Asker asker = Asker::User) { settings_.resetImageSettings(asker); }
    void setAutoFocusChecked(bool on) { settings_.set(CameraSetting::AutoFocus, on); }
    void setManualFocusValue(int value) { settings_.set(CameraSetting::ManualFocus, value); }

signals:
    // Pan, tilt and zoom
    void enablePanTiltChanged();
    void enableZoomChanged();
    void zoomChanged();
    void appZoomChanged(int zoom, Webcam::VideoMode mode, bool ai_zoom);
    void cameraZoomChanged(int zoom, Webcam::VideoMode mode, bool ai_zoom, bool auto_framing,
                           const uvc::VideoModeAuxiliaryData& report);
    void hostPTZXChanged();
    void hostPTZYChanged();
    void hostPTZChanged();
    void useHostPresetChanged();
    void pitchChanged();
    void rollChanged();

    // Presets
    void presetSceneInfosChanged();
    void presetSceneUseRequested(int index, bool update_ptz);
    /// The picture no longer is that of the preset in use.
    void presetSceneCancelSelected();
    void popupPrivacyConfirmation(int index);

    // Picture
    void autoExposureChanged();
    void isoChanged();
    void shutterChanged();
    void autoWhiteBalanceChanged();
    void whiteBalanceChanged();
    void brightnessChanged();
    void contrastChanged();
    void saturationChanged();
    void sharpeningLevelChanged();
    void compensationChanged();
    void hdrCheckedStateChanged();
    void autoFocusCheckStateChanged();
    void manualFocusValueChanged();
    void filterModeChanged();

    void showHorizontalCorrectionErrorToast();
    void audioDeviceValidChanged();
    void uacStreamingChanged();

    // Modes
    void videoModeChanged();
    void autoTrackingModeChanged();
    void autoFramingModeChanged();
    void whiteBoardModeChanged();
    void overheadShotModeChanged();
    void deskViewModeChanged();
    void smartWhiteModeChanged();
    void specSceneModeChanged();
    void videoAuxdataChanged(Webcam::VideoMode mode, const uvc::VideoModeAuxiliaryData& report);
    /// 1: the whiteboard, 2: the desk view.
    void enterVideoModeFailed(int video_mode);
    void enterWhiteBoardFailedToast();
    void detectWhiteBoard();
    void enterWhiteBoardSuccess();
    void requestSetSmartboard(bool enabled);
    void ptzCheckResultFailedToast();
    void trackAreaStatusExceptionChanged();
    void defaultTrackModeChanged();
    void defaultWhiteBoardModeChanged();
    void cameraRotateChanged();
    void cameraClickedChanged();

    // People
    void selectingPersonChanged();
    void trackNoFaceHintChanged();
    void trackingAreaExceeded();
    void rectsChanged();
    void drawRectsChanged();

    // The connection
    void uvcConnectionFailed(const QString& serial);
    void rescanDevice();
    void resetBrokenOff();
    void resetFinished();

    // Work for features above: the tone curve must be read again, becomes a straight line in the views or in
    // the camera too, and the virtual camera forgets its settings for this camera.
    void toneCurveOutdated();
    void toneCurvePointsReset();
    void toneCurveResetRequested(const QString& serial);
    void virtualCameraResetRequested();

    // Sent from outside, to whoever watches the active camera
    void showToast(const QString& toast);
    void handleGlobalMouseChanged();
    void importantUpdateChanged();
    void updateNotesChanged();
    void downloadFinished();

    void allowMultiAppAccessChanged();

private:
    bool readSettings();
    void press(VideoMode button, int reason);

    /// Directly, so that a signal during Init isn't delivered later, to those who connect afterwards.
    template <class Part, class PartSignal, class OwnSignal>
    void relay(const Part& part, PartSignal signal, OwnSignal as);
    void relaySameNames(const QObject& part);
    void relayOtherNames();
    void relaySettings();
    /// Sends the signal by which QML knows the setting.
    void tell(CameraSetting setting);

    const uvc::Impatience impatience_;
    CameraLink link_;
    PreviewSituation preview_;
    bool identified_ = false;
    bool initialized_ = false;
    bool initSucceeded_ = true;
    bool allowMultiAppAccess_ = false;

    // Each part may use those above it.
    CameraDevice device_{link_};
    CameraMonitor monitor_{link_};
    CameraSettings settings_{link_, monitor_};
    CameraLooks looks_{link_, monitor_};
    CameraSound sound_{link_, settings_};
    VideoModes modes_{link_, monitor_, settings_};
    PanTiltZoom ptz_{link_, monitor_, settings_, modes_};
    PersonSelection people_{link_, preview_, monitor_, modes_, ptz_};
    ModeButtons buttons_{link_, modes_, ptz_, people_};
    PresetPositions positions_{link_, preview_, {monitor_, settings_, modes_, ptz_, people_, buttons_}};
    CameraPresets presets_{link_, monitor_};
    ChangedSettings changedSettings_{settings_, presets_};
    CameraReset reset_{link_, {monitor_, settings_, looks_, modes_, ptz_, presets_}};
    CameraReports reports_{link_, {monitor_, settings_, modes_, ptz_, changedSettings_, reset_}};
    CameraEvents events_{link_, {{settings_, looks_, modes_, ptz_, people_}, monitor_, positions_, reports_}};
};

#undef CAMERA_SETTING

}  // namespace Webcam
