/*
 * Holds the fixed facts about each hotkey: its text key, its name for the statistics and the
 * camera capability it needs. Devices and presets are not in the table, as their names are made
 * from a number or come from the settings. The functions therefore sort out these two groups first
 * and look up the rest.
 */
#include "desktop/hotkeys/hotkey.h"

#include <map>
#include <optional>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/hotkeys/hotkey_text.h"

namespace Webcam {
namespace {

// An empty "needs" means that the hotkey is offered with every camera.
struct Description {
    const char* textKey;
    const char* function;
    std::optional<Capability> needs;
};

/// All but the hotkeys for devices and presets, which are numbered.
const std::map<Hotkey::Type, Description> kDescriptions{
    {Hotkey::AutoTracking, {"moreset_key_autotrack", "Tracking", {}}},
    {Hotkey::Whiteboard, {"moreset_key_board", "Whiteboard", {}}},
    {Hotkey::Overhead, {"moreset_key_Aerial", "Overhead", Capability::OverheadShot}},
    {Hotkey::Deskview, {"moreset_key_smartAerial", "Deskview", {}}},
    {Hotkey::GimbalUp, {"moreset_key_top", "Gimbal Up", Capability::PtzDrag}},
    {Hotkey::GimbalDown, {"moreset_key_down", "Gimbal Down", Capability::PtzDrag}},
    {Hotkey::GimbalLeft, {"moreset_key_left", "Gimbal Left", Capability::PtzDrag}},
    {Hotkey::GimbalRight, {"moreset_key_right", "Gimbal Right", Capability::PtzDrag}},
    {Hotkey::GimbalReset, {"moreset_key_return", "Gimbal Reset", Capability::PtzDrag}},
    {Hotkey::ZoomIn, {"moreset_key_enlarge", "Zoom In", {}}},
    {Hotkey::ZoomOut, {"moreset_key_narrow", "Zoom Out", {}}},
    {Hotkey::UiModeSwitch, {"moreset_key_toolbar", "Switch UI Mode", {}}},
};

QString numbered(const QString& name, Hotkey::Type type, Hotkey::Type first) {
    // Counts from 1 within the group: PresetPos3 is 17 and PresetPos1 is 15, which gives 3;
    // PresetPos0 gives 10.
    return name + ' ' + QString::number(type - first + 1);
}

}  // namespace

void Hotkey::setEnabled(bool enabled) {
    enabled_ = enabled;
    emit enabledChanged();
}

bool isOffered(Hotkey::Type type, const CameraKorva& camera) {
    const auto found = kDescriptions.find(type);
    // Devices and presets are not found and so need nothing, like an entry without a capability.
    const auto needs = found == kDescriptions.end() ? std::nullopt : found->second.needs;
    return !needs || camera.can(*needs);
}

QString defaultHotkeyText(Hotkey::Type type) {
    return canonicalHotkeyText(AppSettings::defaultHotkey(type));
}

QString defaultHotkeyName(Hotkey::Type type) {
    return HotkeySettings::defaultDeviceName(type);
}

QString shownHotkeyName(Hotkey::Type type) {
    const KorTranslator& translator = *KorTranslator::instance();
    // Both groups must be handled before the last line, where at() throws for a type that the
    // table lacks.
    if (switchesDevice(type)) return AppSettings::instance()->shownHotkeyDeviceName(type);
    if (usesPreset(type))
        return numbered(translator.translateText("moreset_key_preset"), type, Hotkey::PresetPos1);
    return translator.translateText(kDescriptions.at(type).textKey);
}

QString hotkeyFunctionName(Hotkey::Type type) {
    // These names are not translated, so the statistics read the same in every language.
    if (switchesDevice(type)) return numbered("Device", type, Hotkey::Device1);
    if (usesPreset(type)) return numbered("Preset Position", type, Hotkey::PresetPos1);
    return kDescriptions.at(type).function;
}

}  // namespace Webcam

#include "moc_hotkey.cpp"
