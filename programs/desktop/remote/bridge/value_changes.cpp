#include "desktop/remote/bridge/value_changes.h"

#include <cmath>

#include "WebTransport.pb.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kReportPause = 3s;
constexpr Asker kPage = Asker::RemoteControl;

// The ends of the window's sliders, for setters that rely on those and have no limits of their own.
constexpr double kMostCompensation = 3;
constexpr int kLeastPitch = 10;
constexpr int kMostPitch = 80;

/// What isn't a number counts as 0.
double within(double value, double least, double most) {
    return std::clamp(std::isnan(value) ? 0 : value, least, most);
}

/// One message of the page, and all that it may change.
struct Change {
    const ValueChangeNotification& message;
    CameraKorva& camera;
    CameraPicture& picture;
    PtzZeruzezera& ptz;
    ImageParamZeruzezera& looks;
    VirtualCameraZeruzezera& effects;
    CameraPreviewer& previewer;

    [[nodiscard]] bool on() const { return value_text::toTruth(message.newvalue()); }
    [[nodiscard]] int integer() const { return value_text::toInteger(message.newvalue()); }
    [[nodiscard]] float number(double least, double most) const {
        return static_cast<float>(within(value_text::toNumber(message.newvalue()), least, most));
    }
    [[nodiscard]] double level() const { return static_cast<float>(std::clamp(integer(), 0, 100)) / 100.0F; }
};

using Action = void (*)(const Change&);
using Actions = std::map<ParamType, Action>;

// Motion

void setVideoMode(const Change& c) {
    const auto mode = static_cast<VideoMode>(c.integer());
    if (mode == VideoMode::AutoTracking) {
        c.camera.setDefaultTrackMode(0);
        c.camera.autoTrackClicked(CameraKorva::H5);
    } else if (mode == VideoMode::AutoFraming) {
        c.camera.setDefaultTrackMode(1);
        c.camera.autoFramingClicked(CameraKorva::H5);
    } else {
        // Else the tracking that waits for a person would start later, in place of this mode.
        if (c.camera.people().modeChangePending()) c.camera.exitTrackingMode();
        c.camera.setVideoModeToCamera(mode);
    }
}

void turn(const Change& c) {
    const PTZParam& speeds = c.message.ptzparam();
    c.ptz.movePanTilt(within(speeds.panspeed(), -1, 1), within(speeds.tiltspeed(), -1, 1), kPage);
}

void step(const Change& c) {
    constexpr double kAny = std::numeric_limits<float>::max();  // The camera limits the speed.
    const PTZParam& steps = c.message.ptzparam();
    c.ptz.addPanTilt(within(steps.panvalue(), -kAny, kAny), within(steps.tiltvaule(), -kAny, kAny), kPage);
}

void moveWindow(const Change& c) {
    c.ptz.setHostPTZX(within(c.message.ptzparam().hostptzx(), 0, 1));
    c.ptz.setHostPTZY(within(c.message.ptzparam().hostptzy(), 0, 1));
    c.ptz.setHostPTZ();
}

// The picture

void resetPicture(const Change& c) {
    c.camera.resetImageSettings(kPage);
    c.camera.events().remoteImageAdjusted(true);
}

// Effects

void setBlurRadius(const Change& c) {
    c.effects.blurredMode() == kStandardBlur ? c.effects.setBlurRadius(c.integer())
                                             : c.effects.setBlurRadiusPro(c.integer());
}

void startBlur(const Change& c) {
    c.effects.setEnableBlurred(true);
    c.effects.setBlurredMode(c.integer());
}

/// A background that has been deleted meanwhile leaves the effect as it is, which may be hiding the room.
void replaceBackground(const Change& c) {
    const QStandardItem* const background = c.effects.backgroundSingleton()->find(c.integer());
    if (!background) return;
    c.previewer.setVirtual(true);
    c.effects.backgroundReplace(true, c.integer(),
                                background->data(BackgroundTemplateManager::LocalSource).toString());
}

void deleteBackground(const Change& c) {
    const QStandardItem* const background = c.effects.backgroundSingleton()->find(c.integer());
    if (background && BackgroundTemplateManager::isUsers(background))
        c.effects.removeCustomReplace(c.integer());
}

void endBackgroundEffect(const Change& c) {
    const bool blurred = c.effects.isBlurred();
    if (!blurred && !c.effects.isBackReplace()) return;
    c.effects.setUseVirtualParam(true);
    blurred ? c.effects.setEnableBlurred(false) : c.effects.backgroundReplace(false);
}

constexpr int kOnlySelect = -1;

void setBeauty(const Change& c) {
    const BeautyParam& beauty = c.message.beautyparam();
    if (beauty.whitening() == kOnlySelect && beauty.smooth() == kOnlySelect && beauty.clear() == kOnlySelect)
        return c.effects.selectBeautyTemplate(beauty.beatyid());
    c.effects.setBeautyTemplateParams(beauty.beatyid(), beauty.whitening(), beauty.smooth(), beauty.clear());
}

void setMakeup(const Change& c) {
    const MakeupParam& makeup = c.message.makeupparam();
    if (makeup.intensity() == kOnlySelect) return c.effects.selectBeautyFilter(makeup.templateid());
    c.effects.setBeautyFilterParams(makeup.templateid(), makeup.intensity());
}

void setGreenScreen(const Change& c) {
    const GreenScreenParam& key = c.message.greenscreenparam();
    c.effects.setChromaKeyEnabled(key.enabled());
    if (!key.enabled()) return;
    const QColor color = QColor::fromString(QString::fromStdString(key.color()));
    if (color.isValid() && color != c.effects.keyColor()) {
        c.effects.setKeyColor(color);
        c.effects.applyCurrentColorParams();
    }
    if (key.has_intensity()) c.effects.setSimilarity(key.intensity());
    if (key.has_smooth()) c.effects.setSmoothness(key.smooth());
    if (key.has_remove()) c.effects.setSpill(key.remove());
    if (key.has_enhance()) c.effects.setEdgeEnhancement(key.enhance());
}

// What each type does. The tables differ in what goes with the change.

const Actions kPlain{
    {PARAM_RESET_PTZ, [](const Change& c) { c.ptz.resetPTZ(kPage); }},
    {PARAM_ZOOM, [](const Change& c) { c.ptz.setZoom(c.integer() / 100.0); }},
    {PARAM_VIDEO_MODE, setVideoMode},
    {PARAM_PTZ_MID, turn},
    {PARAM_PTZ_OP, step},
    {PATAM_PTZ_HOST, moveWindow},
    {PARAM_HOST_PTZ_INFO, moveWindow},
    {PARAM_FINE_TUNING, [](const Change& c) { c.ptz.setRoll(c.number(c.ptz.minRoll(), c.ptz.maxRoll())); }},
    {PARAM_PITCH, [](const Change& c) { c.ptz.setPitch(std::clamp(c.integer(), kLeastPitch, kMostPitch)); }},
    {PARAM_DEFAULT_TRACK, [](const Change& c) { c.camera.setDefaultTrackMode(c.integer()); }},
    {PARAM_COMPOSITION_STYLE, [](const Change& c) { c.camera.setCompositionType(c.integer()); }},
    {PARAM_AUTO_TRACK, [](const Change& c) { c.camera.setAutoTrackingEnabled(c.on()); }},
    {PARAM_SINGLE_TAPTRACKING, [](const Change& c) { c.camera.setSingleTapTrackingEnabled(c.on()); }},
    {PARAM_AUTO_FOCUS, [](const Change& c) { c.camera.setAutoFocusChecked(c.on()); }},
    {PARAM_MANUAL_FOCUS_VALUE, [](const Change& c) { c.camera.setManualFocusValue(c.integer()); }},
    {PARAM_AUTI_FLICK, [](const Change& c) { c.camera.setAntiFlash(c.integer()); }},
    {PARAM_AUDIO_CAPTURE_MODE, [](const Change& c) { c.camera.setAudioCaptureMode(c.integer()); }},
    {PARAM_AUDIO_MODE, [](const Change& c) { c.camera.setAudioDirectionMode(c.integer()); }},
    {PARAM_SMART_ADJUST, [](const Change& c) { c.camera.setSmartAdjustmentChecked(c.on()); }},
    {PARAM_PRIVACY_MODE, [](const Change& c) { c.camera.setUltiPrivacyModeChecked(c.on()); }},
    {PARAM_VIDEO_PRIVACY_MODE, [](const Change& c) { c.camera.setOpenPrivacyModeWithH5(); }},
    {PARAM_LOWER_RES, [](const Change& c) { c.camera.setLowResolution(c.on()); }},
    {PARAM_VERTICAL_SCREEN, [](const Change& c) { c.camera.setVerticalModeEnabled(c.on()); }},
    {PARAM_VER_SCREEN_LOCK, [](const Change& c) { c.camera.setForcedVertical(c.on()); }},
    {PARAM_GESTURE_TOTAL_SWITCH, [](const Change& c) { c.camera.setEnableAllGestures(c.on()); }},
    {PARAM_GESTURE_PALM_SWITCH, [](const Change& c) { c.camera.setUseGesturePalm(c.on()); }},
    {PARAM_GESTURE_V_SWITCH, [](const Change& c) { c.camera.setUseGestureV(c.on()); }},
    {PARAM_GESTURE_L_SWITCH, [](const Change& c) { c.camera.setUseGestureL(c.on()); }},
    {PARAM_GESTURE_ROCK_SWITCH, [](const Change& c) { c.camera.setUseGestureRock(c.on()); }},
    {PARAM_GESTURE_OK_SWITCH, [](const Change& c) { c.camera.setUseGestureOK(c.on()); }},
    {PARAM_SAVE_IMAGEPARAM_PRESET, [](const Change& c) { c.camera.setStartupParamsEnabled(c.on()); }},
    {PARAM_IMAGE_FILTER, [](const Change& c) { c.looks.filters().useFilter(c.integer()); }},
    {PARAM_IMAGE_TEMPLATE, [](const Change& c) { c.looks.useImageTemplate(c.integer()); }},
    {PARAM_IMAGEPARAM_RESET, resetPicture},
    {PARAM_REPLACE_INDEX, replaceBackground},
    {PARAM_BACKGROUND_DETELE, deleteBackground},
    {PARAM_CLOSE_BLUR_REPLACE, endBackgroundEffect},
    {PARAM_GREEN_SCREEN, setGreenScreen},
    {PARAM_AUTO_PICK_COLOR, [](const Change& c) { emit c.effects.keyColorNeeded(); }},
};

const Actions kMirrors{
    {PARAM_MIRROR_VER, [](const Change& c) { c.camera.setVerticallyMirrorChecked(c.on()); }},
    {PARAM_MIRROR_HOR, [](const Change& c) { c.camera.setMirrorChecked(c.on()); }},
};

const Actions kQuickSettings{
    {PARAM_TRACK_SPEED, [](const Change& c) { c.camera.setTrackingSpeed(c.integer(), kPage); }},
    {PARAM_COMPOSITION_STYLE_SWITCH, [](const Change& c) { c.camera.setAiZoomChecked(c.on(), kPage); }},
    {PARAM_HDR, [](const Change& c) { c.camera.setHdrChecked(c.on(), kPage); }},
};

const Actions kPicture{
    {PARAM_AUTO_EXPOSURE, [](const Change& c) { c.picture.setAutoExposure(c.on(), kPage); }},
    {PARAM_ISO_VALUE, [](const Change& c) { c.picture.setIso(c.integer(), kPage); }},
    {PARAM_SHUTTER_VALUE, [](const Change& c) { c.picture.setShutter(c.integer(), kPage); }},
    {PARAM_EXPOSURE_COMPENSATION,
     [](const Change& c) {
         c.picture.setCompensation(c.number(-kMostCompensation, kMostCompensation), kPage);
     }},
    {PARAM_AUTO_WHITEBALANCE, [](const Change& c) { c.picture.setAutoWhiteBalance(c.on(), kPage); }},
    {PARAM_WHITE_BALANCE_TEMP, [](const Change& c) { c.picture.setWhiteBalance(c.integer(), kPage); }},
    {PARAM_BRIGHTNESS, [](const Change& c) { c.picture.setBrightness(c.level(), kPage); }},
    {PARAM_CONTRAST, [](const Change& c) { c.picture.setContrast(c.level(), kPage); }},
    {PARAM_SATURATION, [](const Change& c) { c.picture.setSaturation(c.level(), kPage); }},
    {PARAM_SHARPNESS, [](const Change& c) { c.picture.setSharpeningLevel(c.level(), kPage); }},
};

const Actions kEffects{
    {PARAM_BLUR_SWITCH, [](const Change& c) { c.effects.setIsBlurred(c.on()); }},
    {PARAM_REPLACE_SWITCH, [](const Change& c) { c.effects.setIsBackReplace(c.on()); }},
    {PARAM_BLUR_RADIUS, setBlurRadius},
    {PARAM_BLUR_MODE, startBlur},
    {PARAM_IMAGE_BEATY, setBeauty},
    {PARAM_IMAGE_BEATY_TEMPLATE, setMakeup},
};

/// False when the table doesn't have the change's type.
bool apply(const Actions& actions, const Change& change) {
    const auto action = actions.find(change.message.paramtype());
    if (action != actions.end()) action->second(change);
    return action != actions.end();
}

}  // namespace

ValueChanges::ValueChanges(const RemoteSubjects& subjects) : subjects_(subjects) {
    reportTimer.setSingleShot(true);
    reportTimer.callOnTimeout(this, [this] {
        if (CameraKorva* const camera = subjects_.cameras.camera())
            camera->events().remoteImageAdjusted(false);
    });
}

void ValueChanges::HandleValueChangeNotify(const ValueChangeNotification& message) {
    subjects_.cameras.NotifyUserOperation(true);
    const std::shared_ptr<CameraKorva> camera = subjects_.cameras.activeCamera();
    if (!camera) return;
    const Change change{.message = message,
                        .camera = *camera,
                        .picture = camera->picture(),
                        .ptz = subjects_.controls.ptz(),
                        .looks = subjects_.controls.picture(),
                        .effects = subjects_.effects,
                        .previewer = subjects_.previewer};

    if (apply(kMirrors, change)) {
        camera->events().remoteTouchpadAdjusted(false);
    } else if (apply(kQuickSettings, change)) {
        camera->events().remoteSettingsAdjusted();
    } else if (apply(kPicture, change)) {
        if (!reportTimer.isActive())
            reportTimer.start(
                std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(kReportPause)));
    } else if (kEffects.contains(message.paramtype())) {
        subjects_.previewer.setVirtual(true);
        apply(kEffects, change);
    } else if (message.paramtype() == PARAM_CHANGE_DEVICE_NAME) {
        emit deviceNameChanged(QString::fromStdString(message.newvalue()),
                               QString::fromStdString(message.curdeviceserialnum()));
    } else if (!apply(kPlain, change)) {
        LOG_E() << "unsupport param type: " << static_cast<int>(message.paramtype());
    }
}

}  // namespace Webcam

#include "moc_value_changes.cpp"
