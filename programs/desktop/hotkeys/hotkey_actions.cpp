/*
 * Carries out a hotkey on the active camera. A press passes through run(), which leaves privacy
 * mode where needed, checks the camera's mode, acts and reports. Turning the gimbal is the one
 * action that lasts: run() remembers the main key, and the gimbal goes on until stopGimbal() is
 * called, normally on the release of that key. The caller must see to that release, and to there
 * being a camera.
 */
#include "desktop/hotkeys/hotkey_actions.h"

#include "desktop/areas/areas_feature.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera_controls/presets/preset_scene_manager.h"
#include "desktop/camera_controls/ptz_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/hotkeys/hotkey_text.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/whiteboard/smart_whiteboard_surface.h"

namespace Webcam {
namespace {

constexpr double kTurnSpeed = 0.5;
constexpr double kZoomStep = 0.1;

}  // namespace

void HotkeyActions::run(const Hotkey& hotkey) {
    // Nothing is done here, but the press is still reported, with an empty function name.
    if (areas_.editorOpen() || whiteboard_.isSmartboard()) return report(hotkey, {});
    CameraKorva& camera = *cameras_.camera();
    // For a preset the user is asked first.
    if (camera.privacyModeChecked() && needsPicture(hotkey.id()) && !usesPreset(hotkey.id())) {
        LOG_I() << "Exiting privacy mode before hotkey execution";
        camera.setPrivacyModeChecked(false);
    }
    // Unlike the case above, a press that the camera's mode forbids goes to the log alone and not
    // to the statistics.
    if (isBlocked(hotkey.id(), camera)) {
        LOG_W() << "assert failed!";
        return;
    }
    // Remembered before the gimbal starts, so that the release can be matched by turnsBy() even if
    // its modifiers differ by then.
    if (turnsGimbal(hotkey.id())) turningKey_ = mainKeyOf(hotkey.key());
    act(hotkey.id(), camera);
    report(hotkey, hotkeyFunctionName(hotkey.id()));
}

bool HotkeyActions::turnsBy(const QString& key) const {
    // Without the first test, a text with no main key would equal the empty turningKey_ while
    // nothing turns.
    return turning() && mainKeyOf(key) == turningKey_;
}

void HotkeyActions::stopGimbal() {
    // Cleared along with the stop, so turning() is false from here on. A stop is sent even if no
    // hotkey had started a turn.
    turningKey_.clear();
    ptz_.movePanTilt(0, 0);
}

/// The view moves to the side that the user pressed, also when the picture is mirrored.
void HotkeyActions::turn(const CameraKorva& camera, double right, double up) const {
    // With the picture mirrored, GimbalRight passes 0.5 in and -0.5 goes out. The two axes are
    // turned round independently.
    ptz_.movePanTilt(camera.mirrorChecked() ? -right : right, camera.verticallyMirrorChecked() ? -up : up);
}

bool HotkeyActions::isBlocked(Hotkey::Type type, const CameraKorva& camera) const {
    const bool whiteboard = camera.whiteBoardMode();
    const bool overhead = camera.overheadShotMode();
    const bool smartWhiteboard = camera.smartWhiteMode();
    switch (type) {
        case Hotkey::AutoTracking:
            return whiteboard || overhead;
        case Hotkey::Whiteboard:
            return overhead;
        case Hotkey::Overhead:
            return whiteboard;
        case Hotkey::Deskview:
            return whiteboard || overhead || previewer_.isVerticalResolution();
        case Hotkey::GimbalReset:
            return whiteboard || smartWhiteboard;
        case Hotkey::ZoomIn:
        case Hotkey::ZoomOut:
            return smartWhiteboard;
        default:
            // The four turning hotkeys share this rule. Devices, presets and the switch of the
            // interface also arrive here and are never blocked.
            return turnsGimbal(type) && (whiteboard || overhead || smartWhiteboard);
    }
}

void HotkeyActions::act(Hotkey::Type type, CameraKorva& camera) {
    switch (type) {
        case Hotkey::AutoTracking:
            // One hotkey serves two functions: the camera's default mode decides between following
            // one person and framing.
            return camera.defaultTrackMode() == VideoModes::OnePerson
                       ? camera.autoTrackClicked(CameraKorva::Hotkey)
                       : camera.autoFramingClicked(CameraKorva::Hotkey);
        case Hotkey::Whiteboard:
            return camera.whiteBoardClicked(CameraKorva::Hotkey);
        case Hotkey::Overhead:
            return camera.overheadShotClicked(CameraKorva::Hotkey);
        case Hotkey::Deskview:
            return camera.deskViewClicked(CameraKorva::Hotkey);
        case Hotkey::GimbalUp:
            return turn(camera, 0, kTurnSpeed);
        case Hotkey::GimbalDown:
            return turn(camera, 0, -kTurnSpeed);
        case Hotkey::GimbalLeft:
            return turn(camera, -kTurnSpeed, 0);
        case Hotkey::GimbalRight:
            return turn(camera, kTurnSpeed, 0);
        case Hotkey::GimbalReset:
            return ptz_.resetPTZ();
        case Hotkey::ZoomIn:
            return ptz_.addZoom(kZoomStep);
        case Hotkey::ZoomOut:
            return ptz_.reduceZoom(kZoomStep);
        case Hotkey::UiModeSwitch:
            return cameras_.SwitchUIMode();
        default:
            // Both receivers get numbers from 0: Device3 becomes 2, and PresetPos0, the tenth
            // preset, becomes 24 - 15 = 9. A new type without a case of its own would be taken for
            // a preset.
            return switchesDevice(type) ? cameras_.cameraRequested(type - Hotkey::Device1)
                                        : presets_.hotkeyUsePTZ(type - Hotkey::PresetPos1);
    }
}

void HotkeyActions::report(const Hotkey& hotkey, const QString& function) const {
    LOG_I() << "function: " << function;
    cameras_.camera()->events().report("hotkey",
                                       {{"key", hotkey.key()},
                                        {"function", function},
                                        {"isglobal", AppSettings::instance()->enableGlobalHotkey()}});
}

}  // namespace Webcam
