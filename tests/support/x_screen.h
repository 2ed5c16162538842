#pragma once

#include <initializer_list>
#include <optional>
#include <string>

struct _XDisplay;

/// An X server of the test's own, with hands on its keyboard. While it lives, DISPLAY names it. The test
/// program links `test_x_screen`; whatever is connected to the server must end before it.
class XScreen {
public:
    XScreen();
    ~XScreen();
    XScreen(const XScreen&) = delete;
    XScreen& operator=(const XScreen&) = delete;

    /// A part of the screen becomes one more monitor.
    void addMonitor(const char* name, int x, int y, int width, int height);

    /// Keys go by the names of their symbols, as "Alt_L", "Up" or "t".
    void down(const char* key);
    void up(const char* key);
    /// Presses the keys in this order, and releases them in the opposite one.
    void tap(std::initializer_list<const char*> keys);

private:
    void send(const char* key, bool down);

    int server_ = 0;
    _XDisplay* display_ = nullptr;
    std::optional<std::string> displayBefore_;
};
