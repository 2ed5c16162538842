#include "desktop/hotkeys/km_bridge.h"

#include "desktop/hotkeys/hotkey_text.h"

namespace Webcam {

using platform::Key;
using Stroke = platform::Keyboard::Stroke;

void KMBridge::KeyboardHookProc(Key key, Stroke stroke) {
    QMetaObject::invokeMethod(
        this, [=, this] { take(key, stroke); }, Qt::QueuedConnection);
}

void KMBridge::take(Key key, Stroke stroke) {
    const bool down = stroke == Stroke::Down;
    if (key == Key::LeftControl || key == Key::RightControl) held_.control = down;
    if (key == Key::LeftShift || key == Key::RightShift) held_.shift = down;
    if (key == Key::LeftAlt || key == Key::RightAlt) held_.alt = down;

    if (!down) {
        emit keyReleased(hotkeyTextOf(held_, key));
    } else if (!VirtualKeyName(key).isEmpty()) {
        emit keyPressed(hotkeyTextOf(held_, key));
    }
}

}  // namespace Webcam

#include "moc_km_bridge.cpp"
