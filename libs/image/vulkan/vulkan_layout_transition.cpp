/*
 * Turns the two barrier descriptions into vkCmdPipelineBarrier commands, one for an image and one
 * for a range of a buffer. Apply only records, so the command buffer must be in the recording
 * state, and the barrier acts when that buffer executes.
 */
#include "image/vulkan/vulkan_layout_transition.h"

namespace qorm {

void VulkanImageLayoutTransition::Apply(VkCommandBuffer command_buffer, VkImage image) const {
    // Both family indices are IGNORED, so no queue family hands the image over to another; the
    // barrier just orders access and changes the layout. old_layout must match the image's real
    // layout at that point, or be UNDEFINED if its content may be lost.
    const VkImageMemoryBarrier barrier{.sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER,
                                       .srcAccessMask = src_access_mask,
                                       .dstAccessMask = dst_access_mask,
                                       .oldLayout = old_layout,
                                       .newLayout = new_layout,
                                       .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                       .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                       .image = image,
                                       .subresourceRange = kWholeImage};
    vk.vkCmdPipelineBarrier(command_buffer, src_stage_mask, dst_stage_mask, 0, 0, nullptr, 0, nullptr, 1,
                            &barrier);
}

void VulkanBufferLayoutTransition::Apply(VkCommandBuffer command_buffer, VkBuffer buffer, VkDeviceSize offset,
                                         VkDeviceSize size) const {
    // A buffer has no layout, so stages and access masks say everything. Accesses outside the
    // given range aren't covered.
    const VkBufferMemoryBarrier barrier{.sType = VK_STRUCTURE_TYPE_BUFFER_MEMORY_BARRIER,
                                        .srcAccessMask = src_access_mask,
                                        .dstAccessMask = dst_access_mask,
                                        .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                        .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
                                        .buffer = buffer,
                                        .offset = offset,
                                        .size = size};
    vk.vkCmdPipelineBarrier(command_buffer, src_stage_mask, dst_stage_mask, 0, 0, nullptr, 1, &barrier, 0,
                            nullptr);
}

}  // namespace qorm
