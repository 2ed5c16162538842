#include "platform/devices/keyboard.h"

#include <chrono>
#include <mutex>
#include <optional>
#include <thread>

#include <X11/XKBlib.h>
#include <X11/extensions/XInput2.h>
#include <sys/eventfd.h>

#include "platform/linux/devices/key_grabs.h"
#include "platform/linux/devices/wayland.h"
#include "platform/linux/system/descriptor.h"
#include "platform/linux/system/poll_for.h"
#include "platform/system/thread_name.h"

namespace platform {
namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;
using Connection = std::unique_ptr<Display, int (*)(Display*)>;

/// From version 2.1 on, raw keys also come while another program has grabbed the keyboard.
bool hasRawKeys(Display* display) {
    int major = 2;
    int minor = 1;
    return XIQueryVersion(display, &major, &minor) == Success && minor >= 1;
}

/// The server repeats a held key only for the window in front, so a listener to raw keys repeats it itself,
/// at the rate that the user has set.
class Repeat {
public:
    void pressed(Display* display, std::uint8_t keycode) {
        XkbDescRec* const keyboard = XkbAllocKeyboard();
        if (keyboard && XkbGetControls(display, XkbAllControlsMask, keyboard) == Success) {
            const XkbControlsRec& rules = *keyboard->ctrls;
            if ((rules.enabled_ctrls & XkbRepeatKeysMask) &&
                (rules.per_key_repeat[keycode / 8] >> keycode % 8 & 1)) {
                held_ = keycode;
                next_ = Clock::now() + milliseconds(rules.repeat_delay);
                interval_ = milliseconds(std::max<int>(rules.repeat_interval, 1));
            }
        }
        XkbFreeKeyboard(keyboard, 0, True);
    }

    void released(std::uint8_t keycode) {
        if (held_ == keycode) held_ = 0;
    }

    /// Negative while no key is held.
    [[nodiscard]] milliseconds timeToNext() const {
        if (!held_) return milliseconds(-1);
        return std::max(std::chrono::ceil<milliseconds>(next_ - Clock::now()), milliseconds(0));
    }

    [[nodiscard]] std::optional<std::uint8_t> takeDue() {
        if (!held_ || Clock::now() < next_) return std::nullopt;
        next_ = Clock::now() + interval_;
        return held_;
    }

private:
    std::uint8_t held_ = 0;  ///< No key has the code 0.
    Clock::time_point next_;
    milliseconds interval_{};
};

/// Listens to the raw keys of the X server, which no window's focus and no grab withholds.
class X11Keyboard : public Keyboard {
public:
    X11Keyboard(Connection display, std::unique_ptr<KeyGrabs> grabs)
        : display_(std::move(display)), grabs_(std::move(grabs)) {}
    ~X11Keyboard() override { stopListening(); }

    void installHook(Hook hook) override {
        {
            const std::lock_guard lock(mutex_);
            hook_ = std::move(hook);
        }
        if (thread_.joinable()) return;
        selectRawKeys(true);
        thread_ = std::jthread([this] { listen(); });
    }

    void removeHook() override { stopListening(); }

    bool registerHotkey(int id, Modifiers modifiers, Key key) override {
        return grabs_->reserve(id, modifiers, key);
    }
    void unregisterHotkey(int id) override { grabs_->release(id); }

private:
    void selectRawKeys(bool wanted) {
        unsigned char bits[XIMaskLen(XI_LASTEVENT)]{};
        if (wanted) {
            XISetMask(bits, XI_RawKeyPress);
            XISetMask(bits, XI_RawKeyRelease);
        }
        XIEventMask mask{XIAllMasterDevices, sizeof bits, bits};
        XISelectEvents(display_.get(), DefaultRootWindow(display_.get()), &mask, 1);
        XSync(display_.get(), /*discard=*/!wanted);
    }

    void stopListening() {
        if (!thread_.joinable()) return;
        eventfd_write(stop_.get(), 1);
        thread_.join();
        eventfd_t ignored = 0;
        eventfd_read(stop_.get(), &ignored);
        selectRawKeys(false);
    }

    void listen() {
        nameThisThread("keyboard");
        Repeat repeat;
        pollfd sources[] = {{stop_.get(), POLLIN, 0},
                            {ConnectionNumber(display_.get()), POLLIN, 0},
                            {grabs_->descriptor(), POLLIN, 0}};
        do {
            grabs_->takeEvents();
            while (XPending(display_.get()) > 0)
                takeEvent(repeat);
            if (const auto keycode = repeat.takeDue()) tell(*keycode, Stroke::Down);
        } while (grabs_->connected() && pollFor(sources, repeat.timeToNext()) >= 0 &&
                 sources[0].revents == 0);
    }

    void takeEvent(Repeat& repeat) {
        XEvent event;
        XNextEvent(display_.get(), &event);
        if (!XGetEventData(display_.get(), &event.xcookie)) return;
        const auto keycode = static_cast<std::uint8_t>(static_cast<XIRawEvent*>(event.xcookie.data)->detail);
        const bool down = event.xcookie.evtype == XI_RawKeyPress;
        XFreeEventData(display_.get(), &event.xcookie);
        tell(keycode, down ? Stroke::Down : Stroke::Up);
        down ? repeat.pressed(display_.get(), keycode) : repeat.released(keycode);
    }

    void tell(std::uint8_t keycode, Stroke stroke) {
        const std::lock_guard lock(mutex_);
        hook_(grabs_->keyOf(keycode), stroke);
    }

    const Connection display_;  ///< The thread's while it runs, else the owner's.
    const std::unique_ptr<KeyGrabs> grabs_;
    const Descriptor stop_{eventfd(0, EFD_CLOEXEC)};
    std::mutex mutex_;  ///< Guards the hook.
    Hook hook_;
    std::jthread thread_;
};

}  // namespace

bool Keyboard::hearsEveryProgram() {
    return !underWayland();
}

std::unique_ptr<Keyboard> Keyboard::open() {
    Connection display(XOpenDisplay(nullptr), XCloseDisplay);
    if (!display || !hasRawKeys(display.get())) return nullptr;
    auto grabs = std::make_unique<KeyGrabs>();
    if (!grabs->connected()) return nullptr;
    return std::make_unique<X11Keyboard>(std::move(display), std::move(grabs));
}

}  // namespace platform
