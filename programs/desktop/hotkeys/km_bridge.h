#pragma once

#include <QObject>

#include "platform/devices/keyboard.h"

namespace Webcam {

/// Brings the keys that the keyboard's hook hears to the GUI thread, as canonical key texts.
class KMBridge : public QObject {
    Q_OBJECT

public:
    /// Only queues the key, so any thread may call it and nobody's typing waits for a camera.
    void KeyboardHookProc(platform::Key key, platform::Keyboard::Stroke stroke);

signals:
    /// For main keys only, and again for each repeat of one that is held.
    void keyPressed(const QString& key);
    /// For every key. For one without a name the text is the modifiers that are still held, or empty.
    void keyReleased(const QString& key);

private:
    void take(platform::Key key, platform::Keyboard::Stroke stroke);

    platform::Modifiers held_;
};

}  // namespace Webcam
