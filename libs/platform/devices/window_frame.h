#pragma once

#include <cstdint>

/// A window that draws its own frame: the rules by which the system treats it like any other, and what only
/// the system can do for it.
namespace platform::frame {

/// Width of the border by which the window is resized, in device pixels.
inline constexpr int kBorder = 8;

struct Point {
    int x = 0;
    int y = 0;
};
struct Size {
    int width = 0;
    int height = 0;
};
struct Rect {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;
    bool operator==(const Rect&) const = default;
};

enum class Shown { Normal, Maximized, FullScreen };
struct State {
    Shown shown = Shown::Normal;
    bool fixedSize = false;
    bool bordersOff = false;
    bool captionOff = false;
};

/// What the window's content has at a point.
enum class Under { Content, Caption, Button };
enum class Part { Client, Caption, Left, Right, Top, Bottom, TopLeft, TopRight, BottomLeft, BottomRight };
/// What a press at this point of the window takes hold of; in device pixels.
[[nodiscard]] Part hitTest(Point point, Size size, const State& state, Under under);

/// Whether the taskbar hides itself, and at which edge of the window's screen.
enum class Taskbar { Stays, HidesLeft, HidesTop, HidesRight, HidesBottomOrElsewhere };
/// The content's share of the rectangle that the system proposes. A maximised window is proposed larger than
/// its screen by the frame's thickness, and leaves a line free at which a hidden taskbar can be called.
[[nodiscard]] Rect clientRect(Rect proposed, Shown shown, Size thickness, Taskbar taskbar);

/// Which entries of the window's menu can be chosen.
struct MenuState {
    bool restore = false;
    bool move = false;
    bool size = false;
    bool maximize = false;
    bool operator==(const MenuState&) const = default;
};
[[nodiscard]] MenuState systemMenuState(const State& state);

/// Gives a window that shows the keyboard, before all others. For when its user has asked for it elsewhere,
/// as in the tray: the system may take the window's own request for an intrusion.
void activate(std::uintptr_t window);

enum class Backdrop { Mica, MicaAlt, Acrylic, Blur };
[[nodiscard]] bool hasBackdrop(Backdrop backdrop);
/// Lets the desktop shine through the window, or no longer; false where the system can't.
[[nodiscard]] bool setBackdrop(std::uintptr_t window, Backdrop backdrop, bool on);
void setBackdropDark(std::uintptr_t window, bool dark);

}  // namespace platform::frame
