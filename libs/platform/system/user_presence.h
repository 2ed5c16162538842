#pragma once

#include <stop_token>

namespace platform {

/// Of several users who are signed in at a screen ("Switch user"), one is in front of it and the others are
/// away. Who has no screen of this PC, as over the network, is never away. False when it was stopped.
[[nodiscard]] bool waitUntilUserIsPresent(const std::stop_token& stop);
void waitUntilUserIsAway(const std::stop_token& stop);

}  // namespace platform
