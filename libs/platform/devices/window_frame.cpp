#include "platform/devices/window_frame.h"

namespace platform::frame {
namespace {

bool isResizable(const State& state) {
    return !state.fixedSize && state.shown == Shown::Normal;
}

Part borderAt(Point point, Size size) {
    const bool top = point.y < kBorder;
    const bool bottom = point.y > size.height - kBorder;
    if (point.x < kBorder) return top ? Part::TopLeft : bottom ? Part::BottomLeft : Part::Left;
    if (point.x > size.width - kBorder)
        return top ? Part::TopRight : bottom ? Part::BottomRight : Part::Right;
    return top ? Part::Top : bottom ? Part::Bottom : Part::Client;
}

}  // namespace

Part hitTest(Point point, Size size, const State& state, Under under) {
    if (isResizable(state) && !state.bordersOff)
        if (const Part border = borderAt(point, size); border != Part::Client) return border;
    return under == Under::Caption && !state.captionOff ? Part::Caption : Part::Client;
}

Rect clientRect(Rect proposed, Shown shown, Size thickness, Taskbar taskbar) {
    if (shown == Shown::Normal) return proposed;
    Rect client = proposed;
    if (shown == Shown::Maximized)
        client = {proposed.left + thickness.width, proposed.top + thickness.height,
                  proposed.right - thickness.width, proposed.bottom - thickness.height};
    switch (taskbar) {
        case Taskbar::Stays:
            ++client.bottom;
            break;
        case Taskbar::HidesLeft:
            ++client.left;
            break;
        case Taskbar::HidesTop:
            ++client.top;
            break;
        case Taskbar::HidesRight:
            --client.right;
            break;
        case Taskbar::HidesBottomOrElsewhere:
            --client.bottom;
            break;
    }
    return client;
}

MenuState systemMenuState(const State& state) {
    const bool normal = state.shown == Shown::Normal;
    return {.restore = !normal, .move = normal, .size = isResizable(state), .maximize = isResizable(state)};
}

}  // namespace platform::frame
