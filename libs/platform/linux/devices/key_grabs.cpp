#include "platform/linux/devices/key_grabs.h"

#include <algorithm>
#include <span>
#include <vector>

#include <X11/keysym.h>
#include <xcb/xcb.h>

#include "platform/linux/devices/xcb_reply.h"

namespace platform {
namespace {

/// Symbols from `first` to `last` are the keys from `key` on.
struct Symbols {
    xcb_keysym_t first;
    xcb_keysym_t last;
    Key key;
};

constexpr Symbols kSymbols[] = {
    {XK_Left, XK_Down, Key::Left},
    {XK_0, XK_9, Key::Digit0},
    {XK_a, XK_z, Key::A},
    {XK_A, XK_Z, Key::A},
    {XK_KP_0, XK_KP_9, Key::Pad0},
    {XK_KP_Add, XK_KP_Add, Key::PadPlus},
    {XK_KP_Subtract, XK_KP_Subtract, Key::PadMinus},
    {XK_Shift_L, XK_Control_R, Key::LeftShift},
    {XK_Alt_L, XK_Alt_R, Key::LeftAlt},
    {XK_equal, XK_equal, Key::Plus},
    {XK_plus, XK_plus, Key::Plus},
    {XK_minus, XK_minus, Key::Minus},
};

/// The first symbol that hotkeys know counts: a French keyboard has its digits under Shift, and a Russian one
/// the Latin letters in its second group.
Key keyWith(std::span<const xcb_keysym_t> symbolsOfKey) {
    constexpr std::size_t kTwoGroupsOfTwoLevels = 4;
    for (const xcb_keysym_t symbol :
         symbolsOfKey.first(std::min(symbolsOfKey.size(), kTwoGroupsOfTwoLevels))) {
        for (const auto& [first, last, key] : kSymbols)
            if (symbol >= first && symbol <= last) return keyAfter(key, static_cast<int>(symbol - first));
    }
    return Key::Other;
}

/// To the server Caps Lock and Num Lock are modifiers too.
constexpr std::uint16_t kLockStates[] = {0, XCB_MOD_MASK_LOCK, XCB_MOD_MASK_2,
                                         XCB_MOD_MASK_LOCK | XCB_MOD_MASK_2};

std::uint16_t maskOf(Modifiers modifiers) {
    return (modifiers.control ? XCB_MOD_MASK_CONTROL : 0) | (modifiers.shift ? XCB_MOD_MASK_SHIFT : 0) |
           (modifiers.alt ? XCB_MOD_MASK_1 : 0);
}

}  // namespace

KeyGrabs::KeyGrabs() : connection_(xcb_connect(nullptr, nullptr), xcb_disconnect) {
    if (!connected()) return;
    root_ = xcb_setup_roots_iterator(xcb_get_setup(connection_.get())).data->root;
    readLayout();
}

bool KeyGrabs::connected() const {
    return xcb_connection_has_error(connection_.get()) == 0;
}

int KeyGrabs::descriptor() const {
    return xcb_get_file_descriptor(connection_.get());
}

void KeyGrabs::takeEvents() {
    while (const auto event = owned(xcb_poll_for_event(connection_.get())))
        if (event->response_type == XCB_MAPPING_NOTIFY) readLayout();
}

void KeyGrabs::readLayout() {
    xcb_connection_t* const server = connection_.get();
    const xcb_setup_t& setup = *xcb_get_setup(server);
    const int count = setup.max_keycode - setup.min_keycode + 1;
    const auto reply = owned(xcb_get_keyboard_mapping_reply(
        server, xcb_get_keyboard_mapping(server, setup.min_keycode, count), nullptr));
    if (!reply) return;
    const std::size_t perKey = reply->keysyms_per_keycode;
    const std::span symbols(xcb_get_keyboard_mapping_keysyms(reply.get()), count * perKey);
    const std::lock_guard lock(mutex_);
    for (int i = 0; i < count; ++i)
        layout_[setup.min_keycode + i] = keyWith(symbols.subspan(i * perKey, perKey));
}

Key KeyGrabs::keyOf(std::uint8_t keycode) const {
    const std::lock_guard lock(mutex_);
    return layout_[keycode];
}

bool KeyGrabs::reserve(int id, Modifiers modifiers, Key key) {
    xcb_connection_t* const server = connection_.get();
    const std::lock_guard lock(mutex_);
    std::vector<xcb_void_cookie_t> requests;
    for (std::size_t keycode = 0; keycode < layout_.size(); ++keycode) {
        if (layout_[keycode] != key) continue;
        for (const std::uint16_t locks : kLockStates) {
            const Grab grab{static_cast<std::uint8_t>(keycode),
                            static_cast<std::uint16_t>(maskOf(modifiers) | locks)};
            grabs_.emplace(id, grab);
            requests.push_back(xcb_grab_key_checked(server, 0, root_, grab.modifiers, grab.keycode,
                                                    XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC));
        }
    }
    const auto refused = [server](xcb_void_cookie_t request) {
        return owned(xcb_request_check(server, request)) != nullptr;
    };
    return std::ranges::count_if(requests, refused) == 0;
}

void KeyGrabs::release(int id) {
    xcb_connection_t* const server = connection_.get();
    const std::lock_guard lock(mutex_);
    const auto [first, end] = grabs_.equal_range(id);
    if (first == end) return;
    for (auto grab = first; grab != end; ++grab)
        xcb_ungrab_key(server, grab->second.keycode, root_, grab->second.modifiers);
    grabs_.erase(first, end);
    // When the answer to any question is here, the keys are free.
    owned(xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr));
}

}  // namespace platform
