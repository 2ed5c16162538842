#pragma once

#include <array>
#include <map>
#include <memory>
#include <mutex>

#include "platform/devices/keyboard.h"

struct xcb_connection_t;

namespace platform {

/// Knows the keyboard's layout, and reserves key combinations on the X server. It has a connection of its
/// own, because the server sends no raw keys to a client whose reserved key is down. Any thread may call.
class KeyGrabs {
public:
    KeyGrabs();

    [[nodiscard]] bool connected() const;
    /// Readable when takeEvents() has work.
    [[nodiscard]] int descriptor() const;
    /// Drops the presses of reserved keys, and follows a change of the layout.
    void takeEvents();

    [[nodiscard]] Key keyOf(std::uint8_t keycode) const;
    /// False when another client holds the combination.
    [[nodiscard]] bool reserve(int id, Modifiers modifiers, Key key);
    void release(int id);

private:
    struct Grab {
        std::uint8_t keycode;
        std::uint16_t modifiers;
    };

    void readLayout();

    const std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> connection_;
    std::uint32_t root_ = 0;
    mutable std::mutex mutex_;  ///< Guards what follows.
    std::array<Key, 256> layout_{};
    std::multimap<int, Grab> grabs_;
};

}  // namespace platform
