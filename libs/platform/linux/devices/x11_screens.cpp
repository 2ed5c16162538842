/*
 * Answers questions about the X server's screens and windows: monitors, desktop size, pictures,
 * extensions and window titles. Each public function makes a Display, which connects in its
 * constructor and disconnects in its destructor, so no state lasts between calls. Requests go
 * through Display::ask, which waits for the reply and turns an error into null. The functions
 * check screen() before they use the root window, since it is null without a server.
 */
#include "platform/linux/devices/x11_screens.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string_view>

#include <xcb/randr.h>
#include <xcb/xcb.h>

#include "platform/linux/devices/xcb_reply.h"

namespace platform::screens {
namespace {

using Numbers = std::vector<std::uint32_t>;

/// Without a server there is no screen, and each request fails.
class Display {
public:
    Display() {
        int number = 0;
        connection_ = xcb_connect(nullptr, &number);
        if (xcb_connection_has_error(connection_)) return;
        auto screens = xcb_setup_roots_iterator(xcb_get_setup(connection_));
        // The server's screens form a list without random access. With DISPLAY as ":0.1" the
        // number is 1, so one step leads to the second screen.
        for (; number > 0; --number)
            xcb_screen_next(&screens);
        screen_ = screens.data;
    }
    ~Display() { xcb_disconnect(connection_); }
    Display(const Display&) = delete;
    Display& operator=(const Display&) = delete;

    const xcb_screen_t* screen() const { return screen_; }

    /// Sends a request and waits for its reply, which is null after an error.
    template <class Request, class Receive, class... Arguments>
    auto ask(Request request, Receive receive, Arguments... arguments) const {
        // The null pointer has xcb drop the error's details. Each call costs a full round trip,
        // and the reply is freed with the returned pointer.
        return owned(receive(connection_, request(connection_, arguments...), nullptr));
    }

    xcb_atom_t atom(std::string_view name) const {
        // The false has the server create the atom if it doesn't exist yet, so XCB_ATOM_NONE comes
        // from a failed request.
        const auto reply = ask(xcb_intern_atom, xcb_intern_atom_reply, false, name.size(), name.data());
        return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
    }

    std::string nameOf(xcb_atom_t atom) const {
        const auto reply = ask(xcb_get_atom_name, xcb_get_atom_name_reply, atom);
        // The name in the reply has no terminating zero, so its length must be given.
        return reply ? std::string(xcb_get_atom_name_name(reply.get()), reply->name_len) : "";
    }

    /// Empty when the window lacks it, or has it with items of another size.
    template <class Items>
    Items property(xcb_window_t window, xcb_atom_t name) const {
        using Item = typename Items::value_type;
        // In words of four bytes: at most 4096 numbers or 16384 characters are read, and the rest
        // of a longer property is cut off.
        constexpr std::uint32_t kMostWords = 4096;
        const auto reply =
            ask(xcb_get_property, xcb_get_property_reply, false, window, name, XCB_ATOM_ANY, 0, kMostWords);
        // The format is 8, 16 or 32 bits, or 0 when the property doesn't exist. Strings need 8 and
        // Numbers 32; reading another format would misplace the items, whose count value_len
        // gives.
        if (!reply || reply->format != 8 * sizeof(Item)) return {};
        const auto* const items = static_cast<const Item*>(xcb_get_property_value(reply.get()));
        return {items, items + reply->value_len};
    }

private:
    xcb_connection_t* connection_ = nullptr;
    const xcb_screen_t* screen_ = nullptr;
};

/// The window manager lists the windows that it has put into frames. Hidden ones are children of the root.
std::vector<xcb_window_t> topWindows(const Display& display) {
    const xcb_window_t root = display.screen()->root;
    // Needs a display with a screen. Without a window manager this list is empty and the root's
    // children are all there is. A window may occur twice, which does no harm to a search that
    // ends at the first match.
    auto windows = display.property<Numbers>(root, display.atom("_NET_CLIENT_LIST"));
    if (const auto tree = display.ask(xcb_query_tree, xcb_query_tree_reply, root)) {
        const xcb_window_t* const children = xcb_query_tree_children(tree.get());
        windows.insert(windows.end(), children, children + tree->children_len);
    }
    return windows;
}

/// Keeps the upper eight bits of each colour, which has 8 or 10.
std::uint32_t opaquePixel(std::uint32_t pixel, int bitsOfColour) {
    const auto colour = [&](int place) {
        // With 10 bits, full red is 0x3FF00000: place 2 shifts it right by 2 * 10 + 2 = 22, which
        // leaves 0xFF, and then left by 16. The result is 0xFFFF0000. With 8 bits the two shifts
        // are equal and just the alpha is new.
        return (pixel >> (place * bitsOfColour + bitsOfColour - 8) & 0xFF) << 8 * place;
    };
    return 0xFF000000 | colour(2) | colour(1) | colour(0);
}

}  // namespace

DeviceResult x11::listMonitors(std::vector<Monitor>& monitors) {
    const Display display;
    if (!display.screen()) return device_result::kFailed;
    // The true asks for active monitors only.
    const auto reply =
        display.ask(xcb_randr_get_monitors, xcb_randr_get_monitors_reply, display.screen()->root, true);
    if (!reply || reply->nMonitors == 0) {
        // Remote desktops often tell of no monitor.
        monitors.push_back({.name = "screen", .area = desktopArea()});
        return device_result::kOk;
    }
    for (auto each = xcb_randr_get_monitors_monitors_iterator(reply.get()); each.rem > 0;
         xcb_randr_monitor_info_next(&each)) {
        const xcb_randr_monitor_info_t& monitor = *each.data;
        // Right and bottom lie just outside the monitor: one at x 1920 with a width of 1920 ends
        // at 3840, where the next may begin.
        monitors.push_back(
            {.name = display.nameOf(monitor.name),
             .area = {monitor.x, monitor.y, monitor.x + monitor.width, monitor.y + monitor.height}});
    }
    return device_result::kOk;
}

Rect x11::desktopArea() {
    const Display display;
    const xcb_screen_t* const screen = display.screen();
    return screen ? Rect{0, 0, screen->width_in_pixels, screen->height_in_pixels} : Rect{};
}

std::optional<Picture> x11::grab(Rect area) {
    const Display display;
    if (!display.screen()) return std::nullopt;
    Picture picture{.width = area.right - area.left, .height = area.bottom - area.top};
    // The server refuses an area that reaches beyond the root window, which gives no picture
    // rather than a part of one. The ~0u asks for all bit planes.
    const auto image =
        display.ask(xcb_get_image, xcb_get_image_reply, XCB_IMAGE_FORMAT_Z_PIXMAP, display.screen()->root,
                    area.left, area.top, picture.width, picture.height, ~0u);
    // The reply's length counts words of four bytes. Screens with fewer bytes to a pixel aren't read.
    if (!image || image->length != static_cast<std::size_t>(picture.width) * picture.height)
        return std::nullopt;
    picture.pixels.resize(image->length);
    std::memcpy(picture.pixels.data(), xcb_get_image_data(image.get()),
                std::span(picture.pixels).size_bytes());
    // A depth of 30 bits means three colours of 10 bits each, still in a word of four bytes.
    const int bitsOfColour = image->depth == 30 ? 10 : 8;
    for (std::uint32_t& pixel : picture.pixels)
        pixel = opaquePixel(pixel, bitsOfColour);
    return picture;
}

/// Drivers reach the card through one of these extensions.
bool reachGraphicsCard() {
    const Display display;
    constexpr std::string_view kWays[] = {"DRI3", "DRI2", "NV-GLX"};
    // Also true without a server, as there is then nothing to ask. Otherwise one of the extensions
    // is enough.
    return !display.screen() || std::ranges::any_of(kWays, [&](std::string_view way) {
        const auto reply =
            display.ask(xcb_query_extension, xcb_query_extension_reply, way.size(), way.data());
        // The server replies for unknown extensions as well, so a reply alone proves nothing.
        return reply && reply->present;
    });
}

std::optional<std::string> firstWindowTitle(std::uint32_t processId) {
    const Display display;
    if (!display.screen()) return std::nullopt;
    const xcb_atom_t owner = display.atom("_NET_WM_PID");
    // The newer property comes first, as it holds UTF-8. The old one serves windows that set
    // nothing else.
    const xcb_atom_t titles[] = {display.atom("_NET_WM_NAME"), XCB_ATOM_WM_NAME};
    for (const xcb_window_t window : topWindows(display)) {
        // A window without the property gives an empty list, which doesn't equal the one number
        // wanted.
        if (display.property<Numbers>(window, owner) != Numbers{processId}) continue;
        // A window of the process whose titles are both empty is passed over, and the search goes
        // on with the next.
        for (const xcb_atom_t kind : titles)
            if (auto title = display.property<std::string>(window, kind); !title.empty()) return title;
    }
    return std::nullopt;
}

}  // namespace platform::screens
