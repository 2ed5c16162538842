/*
 * Runs Xvfb as a child process and types on it through the XTest extension. The server picks its
 * display number and tells it through a pipe, which also shows when it is ready. Keys go through
 * the Xlib connection that the constructor opens, while addMonitor uses a short xcb connection of
 * its own.
 */
#include "support/x_screen.h"

#include <csignal>
#include <cstdlib>
#include <stdexcept>

#include <X11/Xlib.h>
#include <X11/extensions/XTest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/randr.h>
#include <xcb/xcbext.h>

XScreen::XScreen() {
    int ends[2];
    // The ends stay open across exec, because the server writes to the one whose number it is
    // told.
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    const std::string told = std::to_string(ends[1]);
    server_ = fork();
    if (server_ == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);  // A test that crashes leaves no server behind.
        execlp("Xvfb", "Xvfb", "-displayfd", told.c_str(), "-screen", "0", "64x64x24", "-extension", "GLX",
               nullptr);
        _exit(127);
    }
    // With this copy open, the read below would never end if the server died without a word.
    close(ends[1]);
    // The server writes its number and a line break when it is ready.
    std::string name = ":";
    // "99" and a line break give ":99".
    for (char digit = 0; read(ends[0], &digit, 1) == 1 && digit != '\n';)
        name += digit;
    close(ends[0]);
    display_ = XOpenDisplay(name.c_str());
    if (!display_) throw std::runtime_error("Xvfb didn't start");
    if (const char* before = std::getenv("DISPLAY")) displayBefore_ = before;
    setenv("DISPLAY", name.c_str(), 1);
    unsetenv("WAYLAND_DISPLAY");  // Of the developer's own desktop.
}

XScreen::~XScreen() {
    displayBefore_ ? setenv("DISPLAY", displayBefore_->c_str(), 1) : unsetenv("DISPLAY");
    // Xlib ends the whole program when it finds its server gone, so the connection closes first.
    XCloseDisplay(display_);
    kill(server_, SIGTERM);
    waitpid(server_, nullptr, 0);
}

/// By hand, since xcb_randr_set_monitor builds a broken request.
void XScreen::addMonitor(const char* name, int x, int y, int width, int height) {
    // Atoms belong to the server and not to a connection, so the name made through display_ is
    // valid here.
    xcb_connection_t* const server = xcb_connect(DisplayString(display_), nullptr);
    struct {
        xcb_randr_set_monitor_request_t head;
        xcb_randr_monitor_info_t monitor;
    } request{{.window = static_cast<xcb_window_t>(DefaultRootWindow(display_))},
              {.name = static_cast<xcb_atom_t>(XInternAtom(display_, name, False)),
               .x = static_cast<std::int16_t>(x),
               .y = static_cast<std::int16_t>(y),
               .width = static_cast<std::uint16_t>(width),
               .height = static_cast<std::uint16_t>(height)}};
    iovec parts[] = {{}, {}, {&request, sizeof request}};  // The first two are xcb's own.
    const xcb_protocol_request_t kind{
        .count = 1, .ext = &xcb_randr_id, .opcode = XCB_RANDR_SET_MONITOR, .isvoid = true};
    xcb_send_request(server, 0, parts + 2, &kind);
    // Whoever gets an answer knows that all before it is done.
    std::free(xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr));
    xcb_disconnect(server);
}

void XScreen::down(const char* key) {
    send(key, true);
}

void XScreen::up(const char* key) {
    send(key, false);
}

void XScreen::tap(std::initializer_list<const char*> keys) {
    for (const char* key : keys)
        down(key);
    // "Alt_L", "Tab" becomes Alt down, Tab down, Tab up, Alt up.
    for (auto key = std::rbegin(keys); key != std::rend(keys); ++key)
        up(*key);
}

void XScreen::send(const char* key, bool down) {
    // Only the key itself is pressed: "T" gives the same key as "t", without Shift.
    XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, XStringToKeysym(key)), down, CurrentTime);
    // Xlib would otherwise hold the event back in its buffer.
    XFlush(display_);
}
