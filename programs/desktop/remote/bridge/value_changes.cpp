/*
 * Applies one message of the remote page to the active camera, its controls or the effects. The
 * message's type is looked for in a fixed order: among the effects, which first turn the virtual
 * picture on, then as a device name or an end of privacy, which only emit signals, then among the
 * plain actions, and last among the camera's settings. The first match ends the search. Changes of
 * picture settings share a delayed usage event, which one timer holds back.
 */
#include "desktop/remote/bridge/value_changes.h"

#include <cmath>

#include "WebTransport.pb.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/remote/bridge/camera_setting_values.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kReportPause = 3s;
constexpr Asker kPage = Asker::RemoteControl;

// The ends of the window's slider; the setter has none.
constexpr int kLeastPitch = 10;
constexpr int kMostPitch = 80;

/// What isn't a number counts as 0.
double within(double value, double least, double most) {
    // The test has to come before the clamp: comparisons with NaN are false, so std::clamp would
    // hand it on. An infinity ends at the limit, so within(inf, -1, 1) is 1.
    return std::clamp(std::isnan(value) ? 0 : value, least, most);
}

/// One message of the page, and all that it may change.
struct Change {
    // These are references into the one call of HandleValueChangeNotify that builds the struct, so
    // an action must not keep them for later.
    const ValueChangeNotification& message;
    CameraKorva& camera;
    PtzZeruzezera& ptz;
    ImageParamZeruzezera& looks;
    VirtualCameraZeruzezera& effects;
    CameraPreviewer& previewer;

    [[nodiscard]] bool on() const { return value_text::toTruth(message.newvalue()); }
    [[nodiscard]] int integer() const { return value_text::toInteger(message.newvalue()); }
};

using Action = void (*)(const Change&);
using Actions = std::map<ParamType, Action>;

// Motion

void setVideoMode(const Change& c) {
    const auto mode = static_cast<VideoMode>(c.integer());
    if (mode == VideoMode::AutoTracking) {
        // The default mode goes along with the choice, 0 for tracking and 1 for framing.
        // PARAM_DEFAULT_TRACK sets the same value without starting anything else here.
        c.camera.setDefaultTrackMode(0);
        c.camera.autoTrackClicked(CameraKorva::H5);
    } else if (mode == VideoMode::AutoFraming) {
        c.camera.setDefaultTrackMode(1);
        c.camera.autoFramingClicked(CameraKorva::H5);
    } else if (mode == VideoMode::DeskView && c.previewer.isVerticalResolution()) {
        // With a vertical resolution the mode stays as it is and the user sees only the toast.
        // Otherwise desk view goes to the buttons like the remaining modes.
        emit c.camera.showToast("bottom_smartfupai_disable");
    } else {
        c.camera.buttons().choose(mode, kPage);
    }
}

// Takes a speed for each axis: a pan of 1.7 counts as 1, and one that isn't a number as 0.
void turn(const Change& c) {
    const PTZParam& speeds = c.message.ptzparam();
    c.ptz.movePanTilt(within(speeds.panspeed(), -1, 1), within(speeds.tiltspeed(), -1, 1), kPage);
}

void step(const Change& c) {
    // The bound only keeps infinities out; an ordinary step passes unchanged.
    constexpr double kAny = std::numeric_limits<float>::max();  // The camera limits the speed.
    const PTZParam& steps = c.message.ptzparam();
    c.ptz.addPanTilt(within(steps.panvalue(), -kAny, kAny), within(steps.tiltvaule(), -kAny, kAny), kPage);
}

// Both coordinates have to be set before setHostPTZ, which takes none itself.
void moveWindow(const Change& c) {
    c.ptz.setHostPTZX(within(c.message.ptzparam().hostptzx(), 0, 1));
    c.ptz.setHostPTZY(within(c.message.ptzparam().hostptzy(), 0, 1));
    c.ptz.setHostPTZ();
}

// The picture

void resetPicture(const Change& c) {
    c.camera.resetImageSettings(kPage);
    // A reset is reported at once and with true; the timer reports adjustments later and with
    // false.
    c.camera.events().remoteImageAdjusted(true);
}

// Effects

void setBlurRadius(const Change& c) {
    // The radius goes to the blur mode in use at this moment, so a page that changes both has to
    // send the mode first.
    c.effects.blurredMode() == kStandardBlur ? c.effects.setBlurRadius(c.integer())
                                             : c.effects.setBlurRadiusPro(c.integer());
}

/// A background that has been deleted meanwhile leaves the effect as it is, which may be hiding the room.
void replaceBackground(const Change& c) {
    const QStandardItem* const background = c.effects.backgroundSingleton()->find(c.integer());
    if (!background) return;
    // The effects table would turn the virtual picture on before the lookup, so this action is in
    // the plain table and does it only for a background that was found.
    c.previewer.setVirtual(true);
    c.effects.backgroundReplace(true, c.integer(),
                                background->data(BackgroundTemplateManager::LocalSource).toString());
}

void deleteBackground(const Change& c) {
    const QStandardItem* const background = c.effects.backgroundSingleton()->find(c.integer());
    // A background that isn't the user's stays, whatever the page asks.
    if (background && BackgroundTemplateManager::isUsers(background))
        c.effects.removeCustomReplace(c.integer());
}

// Stands in place of a strength when the page only chooses a template. For beauty all three
// strengths must have it, for makeup the intensity alone.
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
    // When the key is switched off, the color and strengths of the same message are left unread.
    if (!key.enabled()) return;
    const QColor color = QColor::fromString(QString::fromStdString(key.color()));
    // A text that is no color leaves the key color alone, and the color already in use isn't
    // applied again.
    if (color.isValid() && color != c.effects.keyColor()) {
        c.effects.setKeyColor(color);
        c.effects.applyCurrentColorParams();
    }
    // What counts is whether the field was sent, not its value: an intensity sent as 0 is set to
    // 0, and one that wasn't sent stays as it was.
    if (key.has_intensity()) c.effects.setSimilarity(key.intensity());
    if (key.has_smooth()) c.effects.setSmoothness(key.smooth());
    if (key.has_remove()) c.effects.setSpill(key.remove());
    if (key.has_enhance()) c.effects.setEdgeEnhancement(key.enhance());
}

/// Without an effect it means nothing, and the preset in use stays.
void closeEffect(const Change& c) {
    if (!c.effects.useVirtualParam()) c.effects.setEnableBlurred(false);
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
    {PARAM_PITCH, [](const Change& c) { c.ptz.setPitch(std::clamp(c.integer(), kLeastPitch, kMostPitch)); }},
    {PARAM_DEFAULT_TRACK, [](const Change& c) { c.camera.setDefaultTrackMode(c.integer()); }},
    {PARAM_IMAGE_FILTER, [](const Change& c) { c.looks.filters().useFilter(c.integer()); }},
    {PARAM_IMAGE_TEMPLATE, [](const Change& c) { c.looks.useImageTemplate(c.integer()); }},
    {PARAM_IMAGEPARAM_RESET, resetPicture},
    {PARAM_REPLACE_INDEX, replaceBackground},
    {PARAM_BACKGROUND_DETELE, deleteBackground},
    {PARAM_CLOSE_BLUR_REPLACE, closeEffect},
    {PARAM_GREEN_SCREEN, setGreenScreen},
    {PARAM_AUTO_PICK_COLOR, [](const Change& c) { emit c.effects.keyColorNeeded(); }},
};

// For each type in this table the virtual picture is turned on before the action runs, even if the
// action switches something off. A type that must not do so belongs in kPlain.
const Actions kEffects{
    {PARAM_BLUR_SWITCH, [](const Change& c) { c.effects.setIsBlurred(c.on()); }},
    {PARAM_REPLACE_SWITCH, [](const Change& c) { c.effects.setIsBackReplace(c.on()); }},
    {PARAM_BLUR_RADIUS, setBlurRadius},
    {PARAM_BLUR_MODE, [](const Change& c) { c.effects.setBlurredMode(c.integer()); }},
    {PARAM_IMAGE_BEATY, setBeauty},
    {PARAM_IMAGE_BEATY_TEMPLATE, setMakeup},
};

/// Also of the sound: privacy mode can take the microphone along.
bool endsPrivacy(const Change& c) {
    // The first type counts whatever its value is. The second counts only with the text "0" and
    // while privacy mode is on; with "1" the search goes on to the tables.
    return c.message.paramtype() == PARAM_VIDEO_PRIVACY_MODE ||
           (c.message.paramtype() == PARAM_PRIVACY_MODE && !c.on() && c.camera.privacyModeChecked());
}

/// False when the table doesn't have the change's type.
bool apply(const Actions& actions, const Change& change) {
    const auto action = actions.find(change.message.paramtype());
    if (action != actions.end()) action->second(change);
    return action != actions.end();
}

}  // namespace

ValueChanges::ValueChanges(const RemoteSubjects& subjects) : subjects_(subjects) {
    reportTimer.setSingleShot(true);
    // The camera is looked up when the time is over, so the event goes to the one in use then, or
    // is dropped if there is none.
    reportTimer.callOnTimeout(this, [this] {
        if (CameraKorva* const camera = subjects_.cameras.camera())
            camera->events().remoteImageAdjusted(false);
    });
}

void ValueChanges::HandleValueChangeNotify(const ValueChangeNotification& message) {
    subjects_.cameras.NotifyUserOperation(true);
    // Holding the shared pointer to the end keeps the camera alive for the action, even if the
    // list lets go of it meanwhile.
    const std::shared_ptr<CameraKorva> camera = subjects_.cameras.activeCamera();
    if (!camera) return;
    const Change change{.message = message,
                        .camera = *camera,
                        .ptz = subjects_.controls.ptz(),
                        .looks = subjects_.controls.picture(),
                        .effects = subjects_.effects,
                        .previewer = subjects_.previewer};

    if (kEffects.contains(message.paramtype())) {
        subjects_.previewer.setVirtual(true);
        apply(kEffects, change);
    } else if (message.paramtype() == PARAM_CHANGE_DEVICE_NAME) {
        emit deviceNameChanged(QString::fromStdString(message.newvalue()),
                               QString::fromStdString(message.curdeviceserialnum()));
    } else if (endsPrivacy(change)) {
        // This only asks; privacy mode itself isn't changed here.
        emit openPrivacyModeWithH5();
    } else if (apply(kPlain, change)) {
        return;
    } else if (const SettingRow* const row = setting_values::settingOf(message.paramtype())) {
        changeSetting(*camera, *row, message.newvalue());
    } else {
        LOG_E() << "unsupport param type: " << static_cast<int>(message.paramtype());
    }
}

/// The page's own usage events stand for some changes; the others count as the user's.
void ValueChanges::changeSetting(CameraKorva& camera, const SettingRow& row, const std::string& text) {
    using enum CameraSetting;
    const bool isPicture = row.has(SettingRow::AdjustsPicture);
    const bool isQuick = row.setting == TrackingSpeed || row.setting == AiZoom || row.setting == Hdr;
    CameraSettings& settings = camera.settings();
    settings.set(row.setting, setting_values::fromText(row, settings.told(row.setting), text),
                 isPicture || isQuick ? kPage : Asker::User);
    if (row.setting == Mirror || row.setting == VerticalMirror) camera.events().remoteTouchpadAdjusted(false);
    if (isQuick) camera.events().remoteSettingsAdjusted();
    // A running timer isn't started again, or a long drag would put the event off until its end.
    // With a pause of 3 seconds, changes at 0, 1 and 2 seconds give one event at 3, and a change
    // at 4 starts the wait for another at 7. Rounding up keeps the pause from becoming shorter
    // than asked.
    if (isPicture && !reportTimer.isActive())
        reportTimer.start(
            std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(kReportPause)));
}

}  // namespace Webcam

#include "moc_value_changes.cpp"
