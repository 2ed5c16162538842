#pragma once

#include "image/vulkan/vulkan_runtime.h"

namespace qorm {

/// A barrier on a whole colour image that also changes its layout.
struct VulkanImageLayoutTransition {
    void Apply(VkCommandBuffer command_buffer, VkImage image) const;

    VkImageLayout old_layout;
    VkImageLayout new_layout;
    VkAccessFlags src_access_mask;
    VkAccessFlags dst_access_mask;
    VkPipelineStageFlags src_stage_mask;
    VkPipelineStageFlags dst_stage_mask;
};

/// A barrier on a range of a buffer.
struct VulkanBufferLayoutTransition {
    void Apply(VkCommandBuffer command_buffer, VkBuffer buffer, VkDeviceSize offset, VkDeviceSize size) const;

    VkAccessFlags src_access_mask;
    VkAccessFlags dst_access_mask;
    VkPipelineStageFlags src_stage_mask;
    VkPipelineStageFlags dst_stage_mask;
};

/// All of a texture: its one level and one layer of colour.
inline constexpr VkImageSubresourceRange kWholeImage{
    .aspectMask = VK_IMAGE_ASPECT_COLOR_BIT, .levelCount = 1, .layerCount = 1};

}  // namespace qorm
