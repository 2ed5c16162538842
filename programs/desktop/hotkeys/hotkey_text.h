#pragma once

#include <QString>
#include <vector>

#include "platform/devices/keyboard.h"

/// Key combinations as texts: modifiers and one main key, joined by " + ", as in "Ctrl + Alt + 1". The empty
/// text is no combination.
namespace Webcam {

/// "Ctrl", "Control", "Shift", "Alt", "Option", "Meta" or "Command", in any case.
[[nodiscard]] bool isModifierName(const QString& part);
/// The usual spelling of a main key; empty for a key that no hotkey takes.
[[nodiscard]] QString normalizeKeyName(const QString& part);
[[nodiscard]] bool isValidHotkeyText(const QString& text);
/// The form that is stored: each modifier once, in the order Ctrl, Shift, Alt, Meta, and the usual spellings.
[[nodiscard]] QString canonicalHotkeyText(const QString& text);
/// The same, but with the main key as it is written. Two texts match when these forms are equal.
[[nodiscard]] QString comparableHotkeyText(const QString& text);
/// Of a canonical text: what follows the modifiers.
[[nodiscard]] QString mainKeyOf(const QString& text);

// From the keyboard's keys to canonical texts and back

/// Empty for a key that is no main key.
[[nodiscard]] QString VirtualKeyName(platform::Key key);
/// Ends with the separator when the key has no name.
[[nodiscard]] QString hotkeyTextOf(platform::Modifiers held, platform::Key key);
[[nodiscard]] platform::Modifiers HotkeyModifiers(const QString& text);
/// The keys to reserve for a combination, such as both keys of a digit. There are none for a combination with
/// Meta, which is never heard: its key would be taken from all programs without the Meta.
[[nodiscard]] std::vector<platform::Key> HotkeyVirtualKeys(const QString& text);

}  // namespace Webcam
