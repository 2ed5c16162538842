#pragma once

#include <QList>
#include <QObject>
#include <QSet>
#include <QStringList>

#include "desktop/common/idynamic_update.h"
#include "desktop/hotkeys/hotkey_actions.h"
#include "desktop/hotkeys/km_monitor.h"

namespace Webcam {

/// The table of the hotkeys that the active camera has: it keeps them in the settings, and starts their
/// actions when their keys are pressed anywhere on the desktop. An `index` is a place in the table, which is
/// a Hotkey::Type only when the camera has every hotkey. QML knows it as "HotkeyManager".
class HotkeyManager : public QObject, public IDynamicUpdate {
    Q_OBJECT
    Q_PROPERTY(QList<Webcam::Hotkey*> hotkeyGroup READ hotkeyGroup NOTIFY hotkeyGroupChanged)
    Q_PROPERTY(int hotkeySize READ hotkeySize NOTIFY hotkeySizeChanged)
    Q_PROPERTY(QStringList hotkeyNames MEMBER names_ NOTIFY hotkeyNamesChanged)
    /// Anything differs from what reloadHotkey() would bring back.
    Q_PROPERTY(bool hasHotkeyChanges READ hasHotkeyChanges NOTIFY hasHotkeyChangesChanged)
    /// False where they work only while this program is in front.
    Q_PROPERTY(bool heardEverywhere READ heardEverywhere CONSTANT)

public:
    HotkeyManager(CameraZeruzezera& cameras, const CameraPreviewer& previewer, PtzZeruzezera& ptz,
                  PresetSceneManager& presets, const SmartWhiteboardSurface& whiteboard,
                  const AreasFeature& areas);

    /// For another active camera. Without a camera the table stays.
    void Init();
    /// While the program must be updated, no hotkey acts.
    void setUpdateForced(bool forced) { updateForced_ = forced; }
    void UpdateTranslation() override { retranslate(); }

    [[nodiscard]] const QList<Hotkey*>& hotkeyGroup() const { return table_; }
    [[nodiscard]] int hotkeySize() const { return static_cast<int>(table_.size()); }
    [[nodiscard]] const QStringList& hotkeyNames() const { return names_; }
    [[nodiscard]] bool hasHotkeyChanges() const;
    [[nodiscard]] static bool heardEverywhere() { return platform::Keyboard::hearsEveryProgram(); }

    /// A text that isn't valid leaves the keys as they are. Conflicts are the caller's to look for.
    Q_INVOKABLE void updateHotKey(int index, const QString& key);
    Q_INVOKABLE bool hotkeyNameEditable(int index) const { return switchesDevice(index); }
    /// Names a device hotkey, and with it the camera at that place. False for a name that is empty or taken.
    Q_INVOKABLE bool updateHotkeyName(int index, const QString& name);
    /// Back to the default keys and names, with every hotkey disabled.
    Q_INVOKABLE void reloadHotkey();
    Q_INVOKABLE QString getHotkeyDefault(int index) const;
    Q_INVOKABLE void setHotkeyEnabled(int index, bool enabled);
    /// While the user records keys, none is heard or reserved.
    Q_INVOKABLE void setHotkeyEditing(bool editing);
    /// The name of another hotkey with these keys, enabled or not; empty when there is none.
    Q_INVOKABLE QString getConflictHotkeyName(int index, const QString& key) const;
    /// Another program holds the keys.
    Q_INVOKABLE bool isHotkeyRegistrationFailed(int index) const;

    // No view calls these; their names are kept.
    /// No other hotkey has these keys.
    Q_INVOKABLE bool hotkeyValid(int index, const QString& key) const;
    /// Builds the table and its names anew.
    Q_INVOKABLE void initHotykey();
    Q_INVOKABLE void retranslate();
    Q_INVOKABLE bool hotkeyEnabled(int index) const;

public slots:
    /// Here the number is a Hotkey::Type.
    void onHotkeyTriggered(int index);
    void onHotkeyPressAndHovered(const QString& key);
    void onHotkeyReleased(const QString& key);

signals:
    void hotkeyNamesChanged();
    void hotkeySizeChanged();
    void hotkeyGroupChanged();
    void hasHotkeyChangesChanged();
    void hotkeyRegistrationFailedIndicesChanged();

private:
    void InitHotkeyGroup();
    void renewMonitor();
    [[nodiscard]] bool mayAct() const;
    [[nodiscard]] const Hotkey* withKey(const QString& key, const Hotkey* except = nullptr) const;

    CameraZeruzezera& cameras_;
    HotkeyActions actions_;
    QList<Hotkey*> all_;  ///< One of each type, in their order; they are this object's children.
    QList<Hotkey*> table_;
    QStringList names_;
    bool editing_ = false;
    bool updateForced_ = false;
    QSet<int> failedTypes_;
    KMMonitor monitor_;
};

}  // namespace Webcam
