#include "image/vulkan/vulkan_sampler.h"

#include <algorithm>

#include "image/vulkan/vulkan_utils.h"

namespace qorm {

VulkanSampler::~VulkanSampler() {
    if (sampler_) vk.vkDestroySampler(device_->handle(), sampler_, nullptr);
}

Status VulkanSampler::Create(VkFilter min_filter, VkFilter mag_filter, VkSamplerAddressMode address_mode,
                             VkBool32 unnormalized, VkDescriptorType descriptor_type) {
    // Vulkan allows neither anisotropy nor blending of mipmaps with coordinates in pixels.
    const VkSamplerCreateInfo info{
        .sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO,
        .magFilter = mag_filter,
        .minFilter = min_filter,
        .mipmapMode = unnormalized ? VK_SAMPLER_MIPMAP_MODE_NEAREST : VK_SAMPLER_MIPMAP_MODE_LINEAR,
        .addressModeU = address_mode,
        .addressModeV = address_mode,
        .addressModeW = address_mode,
        .anisotropyEnable = !unnormalized && device_->hasAnisotropy(),
        .maxAnisotropy = std::min(16.0F, device_->properties().limits.maxSamplerAnisotropy),
        .compareOp = VK_COMPARE_OP_ALWAYS,
        .borderColor = VK_BORDER_COLOR_INT_OPAQUE_BLACK,
        .unnormalizedCoordinates = unnormalized};
    VkSampler created = VK_NULL_HANDLE;
    QORM_TRY_VULKAN(vk.vkCreateSampler(device_->handle(), &info, nullptr, &created),
                    "vkCreateSampler failed!");
    if (sampler_) vk.vkDestroySampler(device_->handle(), sampler_, nullptr);
    sampler_ = created;
    descriptor_info_.sampler = sampler_;
    descriptor_type_ = descriptor_type;
    return success();
}

}  // namespace qorm
