#include "image/vulkan/vulkan_utils.h"

#include <utility>

namespace qorm::vulkan_utils {

std::string ResultName(VkResult result) {
#define QORM_NAMED(name) \
    { VK_##name, #name }
    static constexpr std::pair<VkResult, const char*> kNames[] = {
        QORM_NAMED(NOT_READY),
        QORM_NAMED(TIMEOUT),
        QORM_NAMED(EVENT_SET),
        QORM_NAMED(EVENT_RESET),
        QORM_NAMED(INCOMPLETE),
        QORM_NAMED(ERROR_OUT_OF_HOST_MEMORY),
        QORM_NAMED(ERROR_OUT_OF_DEVICE_MEMORY),
        QORM_NAMED(ERROR_INITIALIZATION_FAILED),
        QORM_NAMED(ERROR_DEVICE_LOST),
        QORM_NAMED(ERROR_MEMORY_MAP_FAILED),
        QORM_NAMED(ERROR_LAYER_NOT_PRESENT),
        QORM_NAMED(ERROR_EXTENSION_NOT_PRESENT),
        QORM_NAMED(ERROR_FEATURE_NOT_PRESENT),
        QORM_NAMED(ERROR_INCOMPATIBLE_DRIVER),
        QORM_NAMED(ERROR_TOO_MANY_OBJECTS),
        QORM_NAMED(ERROR_FORMAT_NOT_SUPPORTED),
        QORM_NAMED(ERROR_SURFACE_LOST_KHR),
        QORM_NAMED(ERROR_NATIVE_WINDOW_IN_USE_KHR),
        QORM_NAMED(SUBOPTIMAL_KHR),
        QORM_NAMED(ERROR_OUT_OF_DATE_KHR),
        QORM_NAMED(ERROR_INCOMPATIBLE_DISPLAY_KHR),
        QORM_NAMED(ERROR_VALIDATION_FAILED_EXT),
        QORM_NAMED(ERROR_INVALID_SHADER_NV),
    };
#undef QORM_NAMED
    for (const auto& [known, name] : kNames)
        if (known == result) return name;
    return "UNKNOWN_ERROR";
}

std::string DeviceTypeName(VkPhysicalDeviceType type) {
    switch (type) {
        case VK_PHYSICAL_DEVICE_TYPE_OTHER:
            return "OTHER";
        case VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU:
            return "INTEGRATED_GPU";
        case VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU:
            return "DISCRETE_GPU";
        case VK_PHYSICAL_DEVICE_TYPE_VIRTUAL_GPU:
            return "VIRTUAL_GPU";
        default:
            return "UNKNOWN_DEVICE_TYPE";
    }
}

std::uint32_t FormatBytes(VkFormat format) {
    struct Formats {
        VkFormat first;
        VkFormat last;
        std::uint32_t bytes;
    };
    static constexpr Formats kFormats[] = {
        {VK_FORMAT_R8_UNORM, VK_FORMAT_R8_SRGB, 1},
        {VK_FORMAT_R8G8_UNORM, VK_FORMAT_R8G8_SRGB, 2},
        {VK_FORMAT_R8G8B8_UNORM, VK_FORMAT_B8G8R8_SRGB, 3},
        {VK_FORMAT_R8G8B8A8_UNORM, VK_FORMAT_B8G8R8A8_SRGB, 4},
        {VK_FORMAT_R16_UNORM, VK_FORMAT_R16_SNORM, 2},
        {VK_FORMAT_R16_UINT, VK_FORMAT_R16_SFLOAT, 2},
        {VK_FORMAT_R16G16B16A16_SFLOAT, VK_FORMAT_R16G16B16A16_SFLOAT, 8},
        {VK_FORMAT_R32_UINT, VK_FORMAT_R32_SFLOAT, 4},
        {VK_FORMAT_R32G32_UINT, VK_FORMAT_R32G32_SFLOAT, 8},
        {VK_FORMAT_R32G32B32_UINT, VK_FORMAT_R32G32B32_SFLOAT, 12},
        {VK_FORMAT_R32G32B32A32_UINT, VK_FORMAT_R32G32B32A32_SFLOAT, 16},
        {VK_FORMAT_R64_UINT, VK_FORMAT_R64_SFLOAT, 8},
        {VK_FORMAT_R64G64_UINT, VK_FORMAT_R64G64_SFLOAT, 16},
        {VK_FORMAT_R64G64B64_UINT, VK_FORMAT_R64G64B64_SFLOAT, 24},
        {VK_FORMAT_R64G64B64A64_UINT, VK_FORMAT_R64G64B64A64_SFLOAT, 32},
    };
    for (const auto& [first, last, bytes] : kFormats)
        if (format >= first && format <= last) return bytes;
    logFailure("unsupport format:" + std::to_string(format));
    return 0;
}

Status failedCall(VkResult result, const char* text, Caller caller) {
    const std::string message = ResultName(result) + ' ' + text;
    logFailure("vulkan error " + std::to_string(result) + " :" + message, qelog::Level::Error, caller);
    return Status(Status::kVulkanError, message);
}

}  // namespace qorm::vulkan_utils
