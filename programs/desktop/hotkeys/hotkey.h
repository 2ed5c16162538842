#pragma once

#include <QObject>
#include <QString>

namespace Webcam {

/// One action with the keys that start it. QML finds these in "HotkeyManager.hotkeyGroup".
class Hotkey : public QObject {
    Q_OBJECT
    Q_PROPERTY(Type id READ id CONSTANT)
    /// As "Alt + Up"; empty for none. The manager's hotkeyGroupChanged() tells of a new one.
    Q_PROPERTY(QString key READ key)
    Q_PROPERTY(bool enabled READ enabled WRITE setEnabled NOTIFY enabledChanged)

public:
    /// The settings store hotkeys by these numbers.
    enum Type {
        Device1,
        Device2,
        Device3,
        Device4,
        AutoTracking,
        Whiteboard,
        Overhead,
        Deskview,
        GimbalUp,
        GimbalDown,
        GimbalLeft,
        GimbalRight,
        GimbalReset,
        ZoomIn,
        ZoomOut,
        PresetPos1,
        PresetPos2,
        PresetPos3,
        PresetPos4,
        PresetPos5,
        PresetPos6,
        PresetPos7,
        PresetPos8,
        PresetPos9,
        PresetPos0,  ///< The tenth preset.
        UiModeSwitch,
    };
    Q_ENUM(Type)
    static constexpr int kTypeCount = UiModeSwitch + 1;

    Hotkey(Type id, QObject* parent) : QObject(parent), id_(id) {}

    [[nodiscard]] Type id() const { return id_; }
    [[nodiscard]] const QString& key() const { return key_; }
    void setKey(const QString& key) { key_ = key; }
    [[nodiscard]] bool enabled() const { return enabled_; }
    void setEnabled(bool enabled);

signals:
    void enabledChanged();

private:
    const Type id_;
    QString key_;
    bool enabled_ = true;
};

[[nodiscard]] constexpr bool switchesDevice(int type) {
    return type >= Hotkey::Device1 && type <= Hotkey::Device4;
}
/// The gimbal turns for as long as such a hotkey is held.
[[nodiscard]] constexpr bool turnsGimbal(Hotkey::Type type) {
    return type >= Hotkey::GimbalUp && type <= Hotkey::GimbalRight;
}
[[nodiscard]] constexpr bool usesPreset(Hotkey::Type type) {
    return type >= Hotkey::PresetPos1 && type <= Hotkey::PresetPos0;
}

/// Other hotkeys leave the camera in privacy mode.
[[nodiscard]] constexpr bool needsPicture(Hotkey::Type type) {
    return !switchesDevice(type) && type != Hotkey::UiModeSwitch;
}

class CameraKorva;

/// Whether the hotkey means anything to this camera.
[[nodiscard]] bool isOffered(Hotkey::Type type, const CameraKorva& camera);
[[nodiscard]] QString defaultHotkeyText(Hotkey::Type type);
/// Of a hotkey that switches to a camera, in the current language; empty for the others.
[[nodiscard]] QString defaultHotkeyName(Hotkey::Type type);
/// What the user reads: in the current language, or the name that the user gave.
[[nodiscard]] QString shownHotkeyName(Hotkey::Type type);
/// What the log and the usage statistics call the action.
[[nodiscard]] QString hotkeyFunctionName(Hotkey::Type type);

}  // namespace Webcam
