#pragma once

#include <QList>
#include <QString>
#include <memory>
#include <string>
#include <vector>

#include "desktop/camera/asker.h"
#include "desktop/camera/device/camera_device_supporter.h"
#include "desktop/camera/motion/video_mode.h"
#include "desktop/camera/settings/camera_setting.h"

Q_MOC_INCLUDE("desktop/camera/motion/detected_rect.h")

namespace Webcam {

class CameraDevice;
class CameraEvents;
class CameraLooks;
class CameraMonitor;
class CameraPresets;
class CameraReports;
class CameraReset;
class CameraSettings;
class CameraSound;
class ChangedSettings;
class DetectedRect;
class ModeButtons;
class PanTiltZoom;
class PersonSelection;
class PresetPositions;
struct PreviewSituation;
class VideoModes;

/// A setting as QML knows it: its property, with getter, setter and signal.
#define CAMERA_SETTING(type, getter, setter, signal, setting)                        \
    Q_PROPERTY(type getter READ getter WRITE setter NOTIFY signal)                   \
public:                                                                              \
    type getter() const {                                                            \
        return static_cast<type>(value(CameraSetting::setting));                     \
    }                                                                                \
    Q_INVOKABLE void setter(type value, Webcam::Asker asker = Webcam::Asker::User) { \
        set(CameraSetting::setting, value, asker);                                   \
    }                                                                                \
    Q_SIGNAL void signal();

/// Marks a signal that a part has under the same name: it is passed on by itself.
#ifndef Q_MOC_RUN
#define OF_PART
#endif

/// One connected camera. C++ asks its parts, one a subject, and includes the header of the part that it uses.
/// The rest is there for QML, which finds everything in this one object: calls go on to the parts, and their
/// signals come back under the names that QML knows.
///
/// Lives on the GUI thread; only identify() and Init() may run elsewhere, before anybody else has it. When
/// the camera has let a request time out, calls from the GUI thread fail at once until the monitor hears it
/// again.
class CameraKorva : public CameraDeviceSupporter {
    Q_OBJECT
    Q_PROPERTY(QString friendlyName READ friendlyName CONSTANT)
    Q_PROPERTY(QString displayName READ displayName CONSTANT)
    Q_PROPERTY(QString serialNumSimple READ serialNumSimple CONSTANT)
    Q_PROPERTY(QString casingName READ casingName CONSTANT)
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
    Q_PROPERTY(QString version READ version CONSTANT)
    Q_PROPERTY(QString showVersion READ version CONSTANT)
    Q_PROPERTY(QString ptzVersion READ ptzVersion CONSTANT)
    Q_PROPERTY(QString serialNum READ serialNum CONSTANT)
    Q_PROPERTY(bool whiteVer READ whiteVer CONSTANT)
    Q_PROPERTY(bool isOstrel READ isOstrel CONSTANT)
    Q_PROPERTY(bool isVzt2 READ isVzt2 CONSTANT)
    Q_PROPERTY(bool isVzt3 READ isVzt3 CONSTANT)

    CAMERA_SETTING(bool, useGesturePalm, setUseGesturePalm, useGesturePalmChanged, PalmGesture)
    CAMERA_SETTING(bool, useGestureL, setUseGestureL, useGestureLChanged, LGesture)
    CAMERA_SETTING(bool, useGestureV, setUseGestureV, useGestureVChanged, VGesture)
    CAMERA_SETTING(bool, enableAllGestures, setEnableAllGestures, enableAllGesturesChanged, AllGestures)
    CAMERA_SETTING(int, trackingSpeed, setTrackingSpeed, trackingSpeedChanged, TrackingSpeed)
    CAMERA_SETTING(int, compositionType, setCompositionType, compositionTypeChanged, Composition)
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

    // No view reads these; the phone does.
    CAMERA_SETTING(bool, enableStartupParams, setStartupParamsEnabled, enableStartupParamsChanged,
                   StartupParameters)
    CAMERA_SETTING(bool, useGestureRock, setUseGestureRock, useGestureRockChanged, RockGesture)
    CAMERA_SETTING(bool, useGestureOK, setUseGestureOK, useGestureOKChanged, OkGesture)
    CAMERA_SETTING(int, antiFlash, setAntiFlash, antiFlashChanged, AntiFlash)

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
    /// Says again everything that the views show, for a camera that has just become the active one.
    void RefreshUI();
    void UpdateVideoDeviceIndex(int number);

    // Its parts
    const CameraLink& link() const override;
    /// The previewer tells it what the camera must know of the live picture.
    PreviewSituation& preview();
    CameraDevice& device();
    CameraMonitor& monitor();
    CameraSettings& settings();
    const CameraSettings& settings() const;
    CameraLooks& looks();
    const CameraLooks& looks() const;
    CameraSound& sound();
    VideoModes& modes();
    const VideoModes& modes() const;
    PanTiltZoom& ptz();
    const PanTiltZoom& ptz() const;
    PersonSelection& people();
    ModeButtons& buttons();
    PresetPositions& positions();
    CameraPresets& presets();
    const CameraPresets& presets() const;
    ChangedSettings& changedSettings();
    CameraReset& reset();
    CameraReports& reports();
    const CameraReports& reports() const;
    CameraEvents& events();

    // Who the camera is. The models are for pictures and names; what it can do is asked with can().
    QString friendlyName() const { return QString::fromStdString(link().record.friendly_name); }
    QString devicePath() const { return QString::fromStdString(link().record.display_name); }
    QString version() const { return link().version; }
    QString ptzVersion() const { return link().ptzVersion; }
    QString displayName() const;
    QString serialNum() const { return link().serial; }
    QString serialNumSimple() const { return link().shortSerial(); }
    QString casingName() const { return link().model().onCasing; }
    bool whiteVer() const { return link().isWhite(); }
    bool isOstrel() const { return link().model().generation == 1; }
    bool isVzt2() const { return link().model().generation == 2; }
    bool isVzt3() const { return link().model().generation == 3; }
    bool isHostCamera() const { return can(Capability::MovableWindow); }
    bool supportFirmwarePreset() const { return can(Capability::FirmwarePreset); }
    bool supportMeetingReminder() const { return can(Capability::MeetingReminder); }
    bool usePortraitResolutionText() const { return can(Capability::PortraitResolutionText); }

    // Modes
    int videoMode() const { return static_cast<int>(mode()); }
    bool autoTrackingMode() const { return mode() == VideoMode::AutoTracking; }
    bool autoFramingMode() const { return mode() == VideoMode::AutoFraming; }
    bool whiteBoardMode() const { return mode() == VideoMode::WhiteBoard; }
    bool overheadShotMode() const { return mode() == VideoMode::OverheadShot; }
    bool deskViewMode() const { return mode() == VideoMode::DeskView; }
    bool smartWhiteMode() const { return isSmartWhiteBoard(mode()); }
    /// A scene is shown, not people.
    bool specSceneMode() const { return showsScene(mode()); }
    int defaultTrackMode() const;
    void setDefaultTrackMode(int mode);
    int defaultWhiteBoardMode() const;
    void setDefaultWhiteBoardMode(int mode);
    int cameraRotate() const;
    void setCameraRotate(int rotation);
    int cameraClicked() const;

    // People
    bool selectingPerson() const;
    bool trackNoFaceHint() const;
    QList<DetectedRect*> rects() const;
    QList<DetectedRect*> drawRects() const;

public slots:
    bool supportForcedVerticalAndRollAdjustment() const { return can(Capability::ForcedVerticalAndRoll); }

    /// Back to the factory's settings, in the camera and for its presets. Returns at once.
    void resetCameraSettings();
    void resetImageSettings(Webcam::Asker asker = Asker::User);
    void setHdrChecked(bool on, Webcam::Asker asker = Asker::User) { set(CameraSetting::Hdr, on, asker); }
    void setAutoFocusChecked(bool on) { set(CameraSetting::AutoFocus, on); }
    void setManualFocusValue(int value) { set(CameraSetting::ManualFocus, value); }
    void setRoll(double degrees) { set(CameraSetting::Roll, degrees); }
    void setPitch(double pitch, const std::string& operation = "adjustment");
    void setZoom(double factor);
    void setDefaultZoom(int percent);
    void resetPTZ(Webcam::Asker asker = Asker::User);

    void setVideoModeToCamera(Webcam::VideoMode mode, const std::vector<uint8_t>& whiteboard = {});
    // The reason is a TriggerType.
    void autoTrackClicked(int reason) { press(VideoMode::AutoTracking, reason); }
    void autoFramingClicked(int reason) { press(VideoMode::AutoFraming, reason); }
    void whiteBoardClicked(int reason) { press(VideoMode::WhiteBoard, reason); }
    void overheadShotClicked(int reason) { press(VideoMode::OverheadShot, reason); }
    void deskViewClicked(int reason) { press(VideoMode::DeskView, reason); }
    void exitAllMode() { setVideoModeToCamera(VideoMode::Normal); }
    void setCameraClicked(int clicked);

    bool gettingTrackObjs() const;
    /// The person with this centre; the size doesn't matter to the camera.
    void selectRect(int kind, float x, float y, float = 0, float = 0);
    void exitTrackingMode();

    /// Makes the camera a read-only disk with its log files.
    void enterReadOnlyStorageMode();
    /// -1: no preset is in use any longer.
    void setPTZPresetIndex(int index);

signals:
    // Pan, tilt and zoom
    void enablePanTiltChanged();
    void enableZoomChanged();
    OF_PART void zoomChanged();
    OF_PART void appZoomChanged(int zoom, Webcam::VideoMode mode, bool ai_zoom);
    OF_PART void cameraZoomChanged(int zoom, Webcam::VideoMode mode, bool ai_zoom, bool auto_framing,
                                   const uvc::VideoModeAuxiliaryData& report);
    OF_PART void hostPTZXChanged();
    OF_PART void hostPTZYChanged();
    OF_PART void hostPTZChanged();
    OF_PART void useHostPresetChanged();
    void pitchChanged();
    void rollChanged();

    // Presets
    OF_PART void presetSceneInfosChanged();
    void presetSceneUseRequested(int index, bool update_ptz);
    /// The picture no longer is that of the preset in use. What the user alone changes counts also while the
    /// camera is on its way to the preset.
    void presetSceneCancelSelected(bool byUser = false);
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
    OF_PART void filterModeChanged();
    void showHorizontalCorrectionErrorToast();

    // Modes
    void videoModeChanged();
    void autoTrackingModeChanged();
    void autoFramingModeChanged();
    void whiteBoardModeChanged();
    void overheadShotModeChanged();
    void deskViewModeChanged();
    void smartWhiteModeChanged();
    void specSceneModeChanged();
    OF_PART void videoAuxdataChanged(Webcam::VideoMode mode, const uvc::VideoModeAuxiliaryData& report);
    /// 1: the whiteboard, 2: the desk view.
    OF_PART void enterVideoModeFailed(int video_mode);
    OF_PART void enterWhiteBoardFailedToast();
    OF_PART void detectWhiteBoard();
    OF_PART void enterWhiteBoardSuccess();
    void requestSetSmartboard(bool enabled);
    OF_PART void defaultTrackModeChanged();
    OF_PART void defaultWhiteBoardModeChanged();
    OF_PART void cameraRotateChanged();

    // People
    OF_PART void selectingPersonChanged();
    OF_PART void trackNoFaceHintChanged();
    OF_PART void trackingAreaExceeded();
    OF_PART void rectsChanged();
    OF_PART void drawRectsChanged();

    // The camera's reports and its connection
    OF_PART void cameraClickedChanged();
    OF_PART void audioDeviceValidChanged();
    OF_PART void uacStreamingChanged();
    OF_PART void trackAreaStatusExceptionChanged();
    void ptzCheckResultFailedToast();
    void uvcConnectionFailed(const QString& serial);
    void rescanDevice();

    // Sent from outside, to whoever watches the active camera
    void showToast(const QString& toast);
    void handleGlobalMouseChanged();
    void importantUpdateChanged();
    void updateNotesChanged();
    void downloadFinished();

    void allowMultiAppAccessChanged();

private:
    struct Parts;

    bool readSettings();
    double value(CameraSetting setting) const;
    void set(CameraSetting setting, double value, Asker asker = Asker::User);
    VideoMode mode() const;
    void press(VideoMode button, int reason);

    /// Directly, so that a signal during Init isn't delivered later, to those who connect afterwards.
    template <class Part, class PartSignal, class OwnSignal>
    void relay(const Part& part, PartSignal signal, OwnSignal as);
    void relaySameNames();
    void relayOtherNames();
    void relaySettings();
    /// Sends the signal by which QML knows the setting.
    void tell(CameraSetting setting);

    const std::unique_ptr<Parts> parts_;
    bool identified_ = false;
    bool initialized_ = false;
    bool initSucceeded_ = true;
    bool allowMultiAppAccess_ = false;
};

#undef CAMERA_SETTING
#undef OF_PART

}  // namespace Webcam
