/*
 * Brings a window to the front by asking the X server's window manager, and reports window
 * backdrops as unavailable. A program can't rely on raising itself, so activate sends a message to
 * the root window over a short connection of its own. It gives up silently when there is no server
 * or the atom can't be had.
 */
#include "platform/devices/window_frame.h"

#include <cstring>

#include <xcb/xcb.h>

#include "platform/linux/devices/xcb_reply.h"

namespace platform::frame {

void activate(std::uintptr_t window) {
    constexpr char kRequest[] = "_NET_ACTIVE_WINDOW";
    constexpr std::uint32_t kFromUser = 2;
    const std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> server(xcb_connect(nullptr, nullptr),
                                                                                xcb_disconnect);
    // xcb_connect returns an object even when it fails, so the error has to be asked for, and the
    // object is still disconnected.
    if (xcb_connection_has_error(server.get())) return;
    const auto request = owned(xcb_intern_atom_reply(
        server.get(), xcb_intern_atom(server.get(), false, std::strlen(kRequest), kRequest), nullptr));
    if (!request) return;
    // The first data word tells who asks. Window managers may refuse a program that asks for
    // itself, but 2 marks a wish of the user.
    const xcb_client_message_event_t event{.response_type = XCB_CLIENT_MESSAGE,
                                           .format = 32,
                                           .window = static_cast<xcb_window_t>(window),
                                           .type = request->atom,
                                           .data = {.data32 = {kFromUser}}};
    // The window manager is the one that listens on the root for these events, so the mask
    // delivers the message to it.
    constexpr std::uint32_t kToWindowManager =
        XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server.get())).data->root;
    xcb_send_event(server.get(), false, root, kToWindowManager, reinterpret_cast<const char*>(&event));
    // The server drops what it hasn't read when a program leaves.
    owned(xcb_get_input_focus_reply(server.get(), xcb_get_input_focus(server.get()), nullptr));
}

// The desktops of Linux have no backdrops in common.

bool hasBackdrop(Backdrop) {
    return false;
}

bool setBackdrop(std::uintptr_t, Backdrop, bool) {
    return false;
}

void setBackdropDark(std::uintptr_t, bool) {}

}  // namespace platform::frame
