/*
 * Reads and writes the hotkeys, their on and off flags and the names of the first devices in the
 * settings file. A hotkey is addressed by its slot, the position in kSlots, which supplies both
 * the key in the file and the default. Names of devices are a separate, shorter range with an
 * index of their own. The class holds no values itself; each call goes to the file.
 */
#include "desktop/common/settings/hotkey_settings.h"

#include <array>

#include "desktop/common/kor_translator.h"
#include "desktop/common/settings/settings_file.h"

namespace Webcam {
namespace {

// One hotkey: where its key combination is stored, and what applies until the user chooses
// another.
struct Slot {
    const char* setting;
    const char* defaultKeys;
};
// The position is the slot's number and is also part of the stored flag's key: Tracking is slot 4,
// with its flag in "HotKeyEnabled/4". A row put in between would give the saved flags behind it to
// other hotkeys, so new rows belong at the end, with the size raised to match.
constexpr std::array<Slot, 26> kSlots{{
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
// Indexes count from 0 but the stored keys from 1: index 0 is "HotKeyName/Device1", index 3 is
// "HotKeyName/Device4".
QString nameKey(int index) {
    return QString("HotKeyName/Device%1").arg(index + 1);
}

}  // namespace

QString HotkeySettings::defaultKeys(int slot) {
    return isSlot(slot) ? kSlots[slot].defaultKeys : QString();
}

QString HotkeySettings::keys(int slot) const {
    // The range is checked before the table is read; a slot outside it gives an empty text, just
    // as a write to it is ignored in setKeys.
    return isSlot(slot) ? file_.text(kSlots[slot].setting, kSlots[slot].defaultKeys) : QString();
}

void HotkeySettings::setKeys(int slot, const QString& keys) {
    if (isSlot(slot)) file_.store(kSlots[slot].setting, keys);
}

bool HotkeySettings::isEnabled(int slot, bool fallback) const {
    // The table has no default for the flag, so the caller brings it.
    return file_.flag(enabledKey(slot), fallback);
}

void HotkeySettings::setEnabled(int slot, bool enabled) {
    file_.store(enabledKey(slot), enabled);
}

QString HotkeySettings::defaultDeviceName(int index) {
    if (!isNamedDevice(index)) return {};
    // Only composed, never stored here: a translated word and the number counted from 1, so index
    // 1 ends in "2".
    return QString("%1 %2")
        .arg(KorTranslator::instance()->translateText("moreset_key_switch"))
        .arg(index + 1);
}

QString HotkeySettings::deviceName(int index, const QString& fallback) const {
    // An index outside the range gives an empty text, not the fallback.
    return isNamedDevice(index) ? file_.text(nameKey(index), fallback) : QString();
}

void HotkeySettings::setDeviceName(int index, const QString& name) {
    if (isNamedDevice(index)) file_.store(nameKey(index), name);
}

// Removes the entries instead of storing empty names, so that deviceName() comes back to its
// caller's fallback.
void HotkeySettings::clearDeviceNames() {
    for (int index = 0; index < kNamedDevices; ++index)
        file_.remove(nameKey(index));
}

}  // namespace Webcam
