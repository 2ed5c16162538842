#pragma once

#include <string>
#include <vector>

#include "platform/system/machine.h"

namespace platform {

struct VulkanAdapter {
    machine::GraphicsAdapter adapter;
    std::string driverVersion;
};

/// The devices of the installed Vulkan drivers, in the loader's order, which puts the strongest kind first.
/// Empty without a loader or a driver. Asking loads every driver, which takes tens of milliseconds.
std::vector<VulkanAdapter> askVulkanForAdapters();

/// A text that changes when the answer above may have changed. Making it takes a fraction of a millisecond.
std::string vulkanSetup();

}  // namespace platform
