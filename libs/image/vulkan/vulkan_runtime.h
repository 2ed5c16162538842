#pragma once

// Nothing is linked against Vulkan, so that the programs also start on a machine without it.
#define VK_NO_PROTOTYPES
#include <vulkan/vulkan_core.h>

// clang-format off
/// The commands that the layer and the effects built on it call. A command that is added here gets its slot
/// and is looked up with the others.
#define QORM_VULKAN_COMMANDS(X) \
    X(vkCreateInstance) X(vkDestroyInstance) X(vkEnumeratePhysicalDevices) X(vkGetPhysicalDeviceFeatures) \
    X(vkGetPhysicalDeviceProperties) X(vkGetPhysicalDeviceQueueFamilyProperties) \
    X(vkGetPhysicalDeviceMemoryProperties) X(vkGetInstanceProcAddr) X(vkGetDeviceProcAddr) \
    X(vkCreateDevice) X(vkDestroyDevice) X(vkEnumerateInstanceExtensionProperties) \
    X(vkEnumerateDeviceExtensionProperties) X(vkGetDeviceQueue) X(vkQueueSubmit) X(vkAllocateMemory) \
    X(vkFreeMemory) X(vkMapMemory) X(vkUnmapMemory) X(vkFlushMappedMemoryRanges) \
    X(vkInvalidateMappedMemoryRanges) X(vkBindBufferMemory) X(vkBindImageMemory) \
    X(vkGetBufferMemoryRequirements) X(vkGetImageMemoryRequirements) X(vkCreateFence) X(vkDestroyFence) \
    X(vkResetFences) X(vkWaitForFences) X(vkCreateQueryPool) X(vkDestroyQueryPool) \
    X(vkGetQueryPoolResults) X(vkCreateBuffer) X(vkDestroyBuffer) X(vkCreateImage) X(vkDestroyImage) \
    X(vkGetImageSubresourceLayout) X(vkCreateImageView) X(vkDestroyImageView) X(vkCreateShaderModule) \
    X(vkDestroyShaderModule) X(vkCreateComputePipelines) X(vkDestroyPipeline) X(vkCreatePipelineLayout) \
    X(vkDestroyPipelineLayout) X(vkCreateSampler) X(vkDestroySampler) X(vkCreateDescriptorSetLayout) \
    X(vkDestroyDescriptorSetLayout) X(vkCreateDescriptorPool) X(vkDestroyDescriptorPool) \
    X(vkAllocateDescriptorSets) X(vkFreeDescriptorSets) X(vkUpdateDescriptorSets) X(vkCreateCommandPool) \
    X(vkDestroyCommandPool) X(vkAllocateCommandBuffers) X(vkFreeCommandBuffers) X(vkBeginCommandBuffer) \
    X(vkEndCommandBuffer) X(vkResetCommandBuffer) X(vkCmdBindPipeline) X(vkCmdBindDescriptorSets) \
    X(vkCmdDispatch) X(vkCmdCopyBufferToImage) X(vkCmdCopyImageToBuffer) X(vkCmdPipelineBarrier) \
    X(vkCmdResetQueryPool) X(vkCmdWriteTimestamp) X(vkCmdPushConstants)
// clang-format on

namespace qorm {

/// One slot for each Vulkan command, named like it.
struct VulkanCommands {
#define QORM_SLOT(name) PFN_##name name = nullptr;
    QORM_VULKAN_COMMANDS(QORM_SLOT)
#undef QORM_SLOT
};

/// Every Vulkan call goes through this table: `vk.vkQueueSubmit(...)`. It is filled once, by the first
/// InitVulkanRuntime that succeeds; a test may then put its own function into a slot.
extern VulkanCommands vk;

/// Opens the system's Vulkan loader, which then stays open, and says on standard output how that went.
/// Returns 0, or -1 when the loader is missing or lacks one of the commands.
[[nodiscard]] int InitVulkanRuntime();

}  // namespace qorm
