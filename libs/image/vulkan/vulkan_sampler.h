#pragma once

#include "image/vulkan/vulkan_device.h"

namespace qorm {

/// How a shader reads between and beside the pixels of a texture.
class VulkanSampler {
public:
    explicit VulkanSampler(std::shared_ptr<VulkanDevice> device) : device_(std::move(device)) {}
    ~VulkanSampler();
    VulkanSampler(const VulkanSampler&) = delete;
    VulkanSampler& operator=(const VulkanSampler&) = delete;

    /// With `unnormalized` a shader gives its coordinates in pixels instead of from 0 to 1.
    Status Create(VkFilter min_filter, VkFilter mag_filter, VkSamplerAddressMode address_mode,
                  VkBool32 unnormalized, VkDescriptorType descriptor_type = VK_DESCRIPTOR_TYPE_SAMPLER);

    [[nodiscard]] const VkDescriptorImageInfo& descriptorInfo() const { return descriptor_info_; }
    [[nodiscard]] VkDescriptorType descriptorType() const { return descriptor_type_; }

private:
    std::shared_ptr<VulkanDevice> device_;
    VkSampler sampler_ = VK_NULL_HANDLE;
    VkDescriptorImageInfo descriptor_info_{};
    VkDescriptorType descriptor_type_ = VK_DESCRIPTOR_TYPE_SAMPLER;
};

}  // namespace qorm
