#pragma once

#include "platform/devices/device_events.h"

namespace platform::simulated {

/// Hears of simulated cameras and their microphones.
std::unique_ptr<DeviceWatch> watchDevices(std::function<void()> onChange);

}  // namespace platform::simulated
