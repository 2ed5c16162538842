#pragma once

#include "image/status.h"

/// Whether Vulkan compute really works on this machine. The device that passes may be the processor itself;
/// platform::machine::hasGraphicsCard tells that.
namespace qorm::vulkan_feature {

/// Runs VulkanTest once in the life of the process and remembers the answer, a failure too.
[[nodiscard]] bool VulkanSupportNotConfig();

/// Builds one small job on the default device, runs it and waits for it.
Status VulkanTest();

}  // namespace qorm::vulkan_feature
