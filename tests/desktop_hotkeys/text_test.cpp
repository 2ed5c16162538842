/*
 * Checks that the text of a hotkey and the keys of the keyboard agree. Typed text is validated and
 * brought to one spelling, the keys that produce it are looked up, and each of them is turned back
 * into text. The bridge goes the other way, from strokes at the hook to signals that carry such
 * text.
 */
#include <QCoreApplication>

#include <gtest/gtest.h>

#include "desktop/hotkeys/hotkey_text.h"
#include "desktop/hotkeys/km_bridge.h"

using namespace Webcam;
using platform::Key;

TEST(HotkeyText, HasOneFormForEachValidCombination) {
    const std::pair<const char*, const char*> valid[] = {
        {" ", ""},
        {"escape", "Escape"},
        {"control + alt + u", "Ctrl + Alt + U"},
        {"Alt + Shift + 1", "Shift + Alt + 1"},
        {"Option + left", "Alt + Left"},
        {"Alt + +", "Alt + +"},
        {"Ctrl + Control + A", "Ctrl + A"},
        {"Command + Alt +  + Shift + Ctrl + x", "Ctrl + Shift + Alt + Meta + X"},
    };
    for (const auto& [text, canonical] : valid) {
        EXPECT_TRUE(isValidHotkeyText(text)) << text;
        EXPECT_EQ(canonicalHotkeyText(text).toStdString(), canonical);
    }
    // The last text has six words and is refused, although "Ctrl + Control + A" passes above. The
    // same spelling twice is refused even if its case differs.
    for (const char* text : {"A", "Alt", " + ", "Alt+A", "Alt + F1", "Alt + é", "A + B", "Ctrl + ctrl + A",
                             "Ctrl + Control + Shift + Alt + Meta + X"})
        EXPECT_FALSE(isValidHotkeyText(text)) << text;
    EXPECT_EQ(comparableHotkeyText("option + t"), "Alt + t");
}

TEST(HotkeyText, ReservesOnlyKeysThatAreHeardAsIt) {
    const std::pair<const char*, std::size_t> cases[] = {
        {"Ctrl + Alt + 1", 2}, {"Alt + +", 1}, {"Shift + Alt + -", 2}, {"Alt + Down", 1},
        {"Ctrl + Z", 1},       {"Escape", 0},  {"Meta + X", 0},        {"", 0}};
    for (const auto& [text, count] : cases) {
        EXPECT_EQ(HotkeyVirtualKeys(text).size(), count) << text;
        // Each key must turn back into the very same text, so that no key is reserved that would
        // be heard as another hotkey.
        for (const Key key : HotkeyVirtualKeys(text))
            EXPECT_EQ(hotkeyTextOf(HotkeyModifiers(text), key).toStdString(), text);
    }
}

TEST(KeyBridge, TellsPressesOfMainKeysAndEveryRelease) {
    using enum platform::Keyboard::Stroke;
    KMBridge bridge;
    QStringList told;
    QObject::connect(&bridge, &KMBridge::keyPressed, [&](const QString& key) { told += "down " + key; });
    QObject::connect(&bridge, &KMBridge::keyReleased, [&](const QString& key) { told += "up " + key; });
    for (const Key key : {Key::RightAlt, Key::LeftControl, Key::Other, Key::PadPlus})
        bridge.KeyboardHookProc(key, Down);
    for (const Key key : {Key::PadPlus, Key::LeftControl, Key::RightAlt})
        bridge.KeyboardHookProc(key, Up);
    EXPECT_EQ(told, QStringList()) << "the hook itself does nothing";
    // The signals are delivered from the event loop, so the hook returns before a receiver runs.
    QCoreApplication::processEvents();
    // The release of a main key repeats its whole text. The release of a modifier names the
    // modifiers still held: Ctrl up leaves "Alt + ", and Alt up leaves nothing.
    EXPECT_EQ(told, QStringList({"down Ctrl + Alt + +", "up Ctrl + Alt + +", "up Alt + ", "up "}));
}
