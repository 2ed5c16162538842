#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace platform {

/// The keys that hotkeys are made of, whatever the keyboard's layout. Digits and letters are their ASCII
/// codes.
enum class Key : std::uint8_t {
    Other = 0,
    Left = 0x25,
    Up = 0x26,
    Right = 0x27,
    Down = 0x28,
    Digit0 = '0',
    Digit9 = '9',
    A = 'A',
    Z = 'Z',
    Pad0 = 0x60,
    Pad9 = 0x69,
    PadPlus = 0x6B,
    PadMinus = 0x6D,
    LeftShift = 0xA0,
    RightShift = 0xA1,
    LeftControl = 0xA2,
    RightControl = 0xA3,
    LeftAlt = 0xA4,
    RightAlt = 0xA5,
    Plus = 0xBB,  ///< The key with "=" on an American keyboard.
    Minus = 0xBD,
};

/// The key so many places after the first one of the digits, the letters or the pad.
[[nodiscard]] constexpr Key keyAfter(Key first, int places) {
    return static_cast<Key>(static_cast<int>(first) + places);
}

struct Modifiers {
    bool control = false;
    bool shift = false;
    bool alt = false;
};

/// The keyboard of the whole desktop, whichever program is in front. For one thread, its owner's.
class Keyboard {
public:
    enum class Stroke { Down, Up };
    using Hook = std::function<void(Key, Stroke)>;

    /// False on a desktop that keeps the keys of some programs to itself.
    [[nodiscard]] static bool hearsEveryProgram();
    /// Null where the system lets no program hear the keys of others.
    [[nodiscard]] static std::unique_ptr<Keyboard> open();
    /// Removes the hook and frees all hotkeys.
    virtual ~Keyboard() = default;

    /// From now on the hook gets every key, in order and with the repeats of a key that is held; it swallows
    /// none. It is called on another thread and must return at once. It replaces an earlier hook without a
    /// gap.
    virtual void installHook(Hook hook) = 0;
    /// The hook isn't called after this returns.
    virtual void removeHook() = 0;

    /// Keeps a combination from all other programs. False when one of them holds it. Several combinations may
    /// have one id. Presses come through the hook only.
    [[nodiscard]] virtual bool registerHotkey(int id, Modifiers modifiers, Key key) = 0;
    /// Frees all combinations of this id.
    virtual void unregisterHotkey(int id) = 0;
};

}  // namespace platform
