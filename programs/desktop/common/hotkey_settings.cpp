/*
 * Reads and writes the hotkeys in the settings, addressed by slot, which is the position in
 * kSlots. The table supplies the settings key and the default keys, while the on/off state falls
 * back to the global switch. Names belong to the first four devices, counted from 0. Reading keys
 * or a name with a number out of range gives an empty string, and storing one does nothing.
 */
#include <array>

#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"

namespace Webcam {
namespace {

struct HotkeySlot {
    const char* key;
    const char* keys;
};
// The order is part of the stored format: Device1 is slot 0, Tracking 4 and UiModeSwitch 25. Keys
// are stored by name but the on/off state by number, so inserting an entry in the middle would
// hand the states after it to other hotkeys.
constexpr std::array<HotkeySlot, 26> kSlots{{
    {"HotKey/Device1", "Control + Alt + 1"}, {"HotKey/Device2", "Control + Alt + 2"},
    {"HotKey/Device3", "Control + Alt + 3"}, {"HotKey/Device4", "Control + Alt + 4"},
    {"HotKey/Tracking", "Alt + T"},          {"HotKey/Whiteboard", "Alt + W"},
    {"HotKey/Overhead", "Alt + O"},          {"HotKey/DeskView", "Alt + D"},
    {"HotKey/GimbalUp", "Alt + Up"},         {"HotKey/GimbalDown", "Alt + Down"},
    {"HotKey/GimbalLeft", "Alt + Left"},     {"HotKey/GimbalRight", "Alt + Right"},
    {"HotKey/GimbalReset", "Alt + R"},       {"HotKey/ZoomIn", "Alt + +"},
    {"HotKey/ZoomOut", "Alt + -"},           {"HotKey/PresetPosition1", "Alt + 1"},
    {"HotKey/PresetPosition2", "Alt + 2"},   {"HotKey/PresetPosition3", "Alt + 3"},
    {"HotKey/PresetPosition4", "Alt + 4"},   {"HotKey/PresetPosition5", "Alt + 5"},
    {"HotKey/PresetPosition6", "Alt + 6"},   {"HotKey/PresetPosition7", "Alt + 7"},
    {"HotKey/PresetPosition8", "Alt + 8"},   {"HotKey/PresetPosition9", "Alt + 9"},
    {"HotKey/PresetPosition0", "Alt + 0"},   {"HotKey/UiModeSwitch", "Alt + M"},
}};
constexpr int kNamedDevices = 4;

bool isSlot(int slot) {
    return slot >= 0 && slot < int(kSlots.size());
}
QString enabledKey(int slot) {
    return QString("HotKeyEnabled/%1").arg(slot);
}
bool isNamedDevice(int index) {
    return index >= 0 && index < kNamedDevices;
}
// Indexes start at 0 and stored names at 1: index 0 is "HotKeyName/Device1".
QString nameKey(int index) {
    return QString("HotKeyName/Device%1").arg(index + 1);
}

}  // namespace

QString AppSettings::defaultHotkey(int slot) {
    return isSlot(slot) ? kSlots[slot].keys : QString();
}

QString AppSettings::getHotkey(int slot) const {
    return isSlot(slot) ? file_.text(kSlots[slot].key, kSlots[slot].keys) : QString();
}

void AppSettings::setHotkey(int slot, const QString& keys) {
    if (isSlot(slot)) file_.store(kSlots[slot].key, keys);
    file_.sync();
}

// A slot without a state of its own follows the global switch, also after that is changed.
bool AppSettings::isHotkeyEnabled(int slot) const {
    return file_.flag(enabledKey(slot), enableGlobalHotkey());
}

void AppSettings::setHotkeyEnabled(int slot, bool enabled) {
    file_.store(enabledKey(slot), enabled);
}

QString AppSettings::getHotkeyDeviceName(int index) const {
    return isNamedDevice(index) ? file_.text(nameKey(index)) : QString();
}

// Without a stored name, index 1 is shown as the translated word followed by 2. This text is not
// stored, so it follows the language.
QString AppSettings::shownHotkeyDeviceName(int index) const {
    if (!isNamedDevice(index)) return {};
    const QString device = KorTranslator::instance()->translateText("moreset_key_switch");
    return file_.text(nameKey(index), QString("%1 %2").arg(device).arg(index + 1));
}

void AppSettings::setHotkeyDeviceName(int index, const QString& name) {
    if (isNamedDevice(index)) file_.store(nameKey(index), name);
}

void AppSettings::clearHotkeyDeviceNames() {
    // Removing the entries, rather than storing empty names, brings the numbered default back.
    for (int index = 0; index < kNamedDevices; ++index)
        file_.remove(nameKey(index));
}

}  // namespace Webcam
