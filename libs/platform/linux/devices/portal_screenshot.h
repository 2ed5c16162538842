#pragma once

#include "platform/devices/screens.h"

namespace platform::screens {

/// Lets the desktop take a picture of all monitors. It may ask the user first: this waits for the answer, or
/// for the stop. Nothing when the user refuses, and where the desktop has no such service.
[[nodiscard]] std::optional<Picture> portalScreenshot(const std::stop_token& stop);

}  // namespace platform::screens
