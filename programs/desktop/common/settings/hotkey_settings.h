#pragma once

#include <QString>

namespace Webcam {

class SettingsFile;

/// What the user chose for the hotkeys. A slot is the number of a Hotkey::Type, from 0 to 25; the first four
/// switch to a camera, and have a name.
class HotkeySettings {
public:
    explicit HotkeySettings(SettingsFile& file) : file_(file) {}

    /// As a text such as "Alt + Up".
    [[nodiscard]] static QString defaultKeys(int slot);
    [[nodiscard]] QString keys(int slot) const;
    void setKeys(int slot, const QString& keys);

    /// A hotkey without a flag of its own answers the fallback.
    [[nodiscard]] bool isEnabled(int slot, bool fallback) const;
    void setEnabled(int slot, bool enabled);

    /// In the current language.
    [[nodiscard]] static QString defaultDeviceName(int index);
    [[nodiscard]] QString deviceName(int index, const QString& fallback = {}) const;
    void setDeviceName(int index, const QString& name);
    void clearDeviceNames();

private:
    SettingsFile& file_;
};

}  // namespace Webcam
