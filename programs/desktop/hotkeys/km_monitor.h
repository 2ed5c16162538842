#pragma once

#include <QList>
#include <QObject>
#include <memory>

#include "desktop/hotkeys/km_bridge.h"

namespace Webcam {

class Hotkey;

/// Watches the keyboard of the whole desktop, and reserves the keys of the enabled hotkeys. The system's
/// keyboard is opened only when it is first wanted.
class KMMonitor : public QObject {
    Q_OBJECT

public:
    KMMonitor();

    /// The hotkeys stay the caller's. Their keys are reserved at the next start.
    void setHotkeys(const QList<Hotkey*>& hotkeys) { hotkeys_ = hotkeys; }
    /// Listens, with all reservations made anew, if the settings want global hotkeys; else it stops.
    void startMonitor();
    /// Ceases to listen, and frees all keys.
    void stopMonitor();

signals:
    void hotkeyPressAndHovered(const QString& key);
    void hotkeyReleased(const QString& key);
    /// Another program holds the keys of the hotkey with this Hotkey::Type. They are heard all the same.
    void hotkeyRegistrationFailed(int index);

private:
    bool openKeyboard();
    void registerHotkeys();
    void unregisterHotkeys();

    QList<Hotkey*> hotkeys_;
    bool triedKeyboard_ = false;
    KMBridge bridge_;
    std::unique_ptr<platform::Keyboard> keyboard_;  ///< Its hook calls the bridge, so it ends first.
};

}  // namespace Webcam
