#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include "platform/devices/device_result.h"
#include "platform/devices/window_frame.h"

/// What the monitors show. Any thread. Rectangles are in physical pixels of the desktop that spans them all,
/// whatever the calling program's scaling, and may begin left of or above 0.
///
/// A simulated PC has the real screens unless its facts.json names others:
/// "screens": {"desktop": [0, 0, 64, 48], "monitors": [{"name": "A", "area": [0, 0, 64, 48]}]}, with the
/// edges left, top, right and bottom. There a pixel's red is its x and its green its y, modulo 256. A picture
/// that holds a monitor with "broken": true fails, and with "listFails": true the list does, after its last
/// monitor.
namespace platform::screens {

using frame::Rect;

struct Monitor {
    std::string name;
    Rect area;
};

struct Picture {
    int width = 0;
    int height = 0;
    /// 0xFFRRGGBB, row by row.
    std::vector<std::uint32_t> pixels;
};

/// Appends the monitors; after a failure, those found until then.
[[nodiscard]] DeviceResult listMonitors(std::vector<Monitor>& monitors);
/// Empty when it isn't known.
[[nodiscard]] Rect desktopArea();
/// All monitors at one moment: the area of the desktop, in finer pixels where the system scales it. Some
/// desktops ask the user first: this waits for the answer, or for the stop. Nothing when that fails.
[[nodiscard]] std::optional<Picture> grabDesktop(const std::stop_token& stop);
/// Tries each way that the system has. Nothing for an empty area, when all fail, and where only the desktop
/// itself takes pictures.
[[nodiscard]] std::optional<Picture> grab(Rect area);

/// False when a driver that runs on the processor draws all windows there, as on most remote desktops.
[[nodiscard]] bool reachGraphicsCard();

/// Calls once, on the thread that it returns, when the server of the screens has gone, as at the end of the
/// user's session. From then on no window can be drawn, and a driver may hang that tries.
[[nodiscard]] std::jthread watchServer(std::function<void()> onGone);

/// The first title among the process's top windows, hidden ones too. Nothing when none has one.
[[nodiscard]] std::optional<std::string> firstWindowTitle(std::uint32_t processId);

}  // namespace platform::screens
