#include "support/x_screen.h"

#include <csignal>
#include <cstdlib>
#include <stdexcept>

#include <X11/Xlib.h>
#include <X11/extensions/XTest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

XScreen::XScreen() {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    const std::string told = std::to_string(ends[1]);
    server_ = fork();
    if (server_ == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);  // A test that crashes leaves no server behind.
        execlp("Xvfb", "Xvfb", "-displayfd", told.c_str(), "-screen", "0", "64x64x24", "-extension", "GLX",
               nullptr);
        _exit(127);
    }
    close(ends[1]);
    // The server writes its number and a line break when it is ready.
    std::string name = ":";
    for (char digit = 0; read(ends[0], &digit, 1) == 1 && digit != '\n';)
        name += digit;
    close(ends[0]);
    display_ = XOpenDisplay(name.c_str());
    if (!display_) throw std::runtime_error("Xvfb didn't start");
    if (const char* before = std::getenv("DISPLAY")) displayBefore_ = before;
    setenv("DISPLAY", name.c_str(), 1);
}

XScreen::~XScreen() {
    displayBefore_ ? setenv("DISPLAY", displayBefore_->c_str(), 1) : unsetenv("DISPLAY");
    XCloseDisplay(display_);
    kill(server_, SIGTERM);
    waitpid(server_, nullptr, 0);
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
    for (auto key = std::rbegin(keys); key != std::rend(keys); ++key)
        up(*key);
}

void XScreen::send(const char* key, bool down) {
    XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, XStringToKeysym(key)), down, CurrentTime);
    XFlush(display_);
}
