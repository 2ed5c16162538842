#pragma once

#include <string>

#include "image/failure.h"
#include "image/vulkan/vulkan_runtime.h"

/// QORM_TRY_VULKAN(vk.vkCreateFence(...), "vkCreateFence failed!");
/// When the call fails, logs it and returns its status from the calling function.
#define QORM_TRY_VULKAN(call, text)                                       \
    do {                                                                  \
        if (const VkResult callResult = (call); callResult != VK_SUCCESS) \
            return qorm::vulkan_utils::failedCall(callResult, text);      \
    } while (false)

namespace qorm::vulkan_utils {

/// For example "ERROR_DEVICE_LOST". Success has no name and gives "UNKNOWN_ERROR" too.
[[nodiscard]] std::string ResultName(VkResult result);

[[nodiscard]] std::string DeviceTypeName(VkPhysicalDeviceType type);

/// Bytes of one pixel; 0, and an error line, for a format that textures can't have.
[[nodiscard]] std::uint32_t FormatBytes(VkFormat format);

/// Logs a failed Vulkan call as an error and gives its status.
Status failedCall(VkResult result, const char* text, Caller caller = Caller::current());

}  // namespace qorm::vulkan_utils
