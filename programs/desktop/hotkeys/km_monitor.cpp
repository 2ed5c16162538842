#include "desktop/hotkeys/km_monitor.h"

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "desktop/hotkeys/hotkey.h"
#include "desktop/hotkeys/hotkey_text.h"

namespace Webcam {

KMMonitor::KMMonitor() {
    connect(&bridge_, &KMBridge::keyPressed, this, &KMMonitor::hotkeyPressAndHovered);
    connect(&bridge_, &KMBridge::keyReleased, this, &KMMonitor::hotkeyReleased);
}

void KMMonitor::startMonitor() {
    if (!AppSettings::instance()->enableGlobalHotkey()) return stopMonitor();
    if (!openKeyboard()) return;
    // A hook that is there stays: a hotkey that switches the camera comes here while its keys are down, and
    // their release must not be missed.
    keyboard_->installHook(std::bind_front(&KMBridge::KeyboardHookProc, &bridge_));
    unregisterHotkeys();
    registerHotkeys();
}

void KMMonitor::stopMonitor() {
    if (!keyboard_) return;
    keyboard_->removeHook();
    unregisterHotkeys();
}

bool KMMonitor::openKeyboard() {
    if (std::exchange(triedKeyboard_, true)) return keyboard_ != nullptr;
    keyboard_ = platform::Keyboard::open();
    if (!keyboard_) {
        LOG_W() << "hotkeys don't work: this system doesn't let the program hear the keyboard";
    } else if (!platform::Keyboard::hearsEveryProgram()) {
        LOG_W()
            << "hotkeys work only while certain programs are in front: this desktop keeps the others' keys";
    }
    return keyboard_ != nullptr;
}

void KMMonitor::registerHotkeys() {
    for (const Hotkey* hotkey : std::as_const(hotkeys_)) {
        if (!hotkey->enabled()) continue;
        for (const platform::Key key : HotkeyVirtualKeys(hotkey->key())) {
            if (!keyboard_->registerHotkey(hotkey->id(), HotkeyModifiers(hotkey->key()), key))
                emit hotkeyRegistrationFailed(hotkey->id());
        }
    }
}

/// Of every type, since the list may have been another camera's when they were reserved.
void KMMonitor::unregisterHotkeys() {
    for (int type = 0; type < Hotkey::kTypeCount; ++type)
        keyboard_->unregisterHotkey(type);
}

}  // namespace Webcam

#include "moc_km_monitor.cpp"
