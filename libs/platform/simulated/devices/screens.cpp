/*
 * Tells which monitors there are, how large the desktop is and what it shows. With the fact
 * "screens" present, lists and areas come from it and pictures are painted; without it, the calls
 * go to X11, or to the portal for a whole desktop under Wayland. The fact is looked up anew for
 * each question, so nothing is kept between calls.
 */
#include <algorithm>
#include <array>

#include "platform/linux/devices/portal_screenshot.h"
#include "platform/linux/devices/wayland.h"
#include "platform/linux/devices/x11_screens.h"
#include "platform/simulated/system/facts.h"

namespace platform::screens {
namespace {

using Edges = std::array<int, 4>;

struct NamedMonitor {
    std::string name;
    Edges area{};
    bool broken = false;
};
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(NamedMonitor, name, area, broken)

struct NamedScreens {
    Edges desktop{};
    std::vector<NamedMonitor> monitors;
    bool listFails = false;
};
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE_WITH_DEFAULT(NamedScreens, desktop, monitors, listFails)

std::optional<NamedScreens> namedScreens() {
    constexpr const char* kFact = "screens";
    if (simulatedFact(kFact).is_null()) return std::nullopt;
    return simulatedFact<NamedScreens>(kFact);
}

Rect rectOf(const Edges& edges) {
    return {edges[0], edges[1], edges[2], edges[3]};
}

// Right and bottom edges lie outside an area, so neighbours don't overlap: 0 to 1920 and 1920 to
// 3840 fail at 1920 < 1920.
bool overlap(Rect a, Rect b) {
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// The colour comes from the place on the desktop, not in the picture, so a spot looks the same
// whichever area is grabbed: x = 258, y = 3 gives 0xFF020300.
Picture paint(Rect area) {
    Picture picture{.width = area.right - area.left, .height = area.bottom - area.top};
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x)
            picture.pixels.push_back(0xFF000000 | (x & 0xFF) << 16 | (y & 0xFF) << 8);
    }
    return picture;
}

}  // namespace

DeviceResult listMonitors(std::vector<Monitor>& monitors) {
    const auto named = namedScreens();
    if (!named) return x11::listMonitors(monitors);
    for (const NamedMonitor& monitor : named->monitors)
        monitors.push_back({.name = monitor.name, .area = rectOf(monitor.area)});
    // A failing list has its monitors filled in all the same.
    return named->listFails ? device_result::kFailed : device_result::kOk;
}

Rect desktopArea() {
    const auto named = namedScreens();
    return named ? rectOf(named->desktop) : x11::desktopArea();
}

std::optional<Picture> grabDesktop(const std::stop_token& stop) {
    return underWayland() && !namedScreens() ? portalScreenshot(stop) : grab(desktopArea());
}

std::optional<Picture> grab(Rect area) {
    if (area.right <= area.left || area.bottom <= area.top) return std::nullopt;
    const auto named = namedScreens();
    if (!named) return underWayland() ? std::nullopt : x11::grab(area);
    const auto fails = [&](const NamedMonitor& monitor) {
        return monitor.broken && overlap(rectOf(monitor.area), area);
    };
    // One broken monitor that the area touches costs the whole picture.
    return std::ranges::any_of(named->monitors, fails) ? std::nullopt : std::optional(paint(area));
}

}  // namespace platform::screens
