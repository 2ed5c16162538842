#pragma once

#include <variant>

#include "image/vulkan/vulkan_sampler.h"
#include "image/vulkan/vulkan_texture.h"

namespace qorm {

/// One compute shader with all that Vulkan needs to run it. The owner sets the size of a work group, the push
/// constants' range and every binding of the shader, then calls Create. Later it may bind other resources of
/// the same types to the same numbers and call UpdateDescriptorSets.
class VulkanComputePipeline {
public:
    explicit VulkanComputePipeline(std::shared_ptr<VulkanDevice> device) : device_(std::move(device)) {}
    ~VulkanComputePipeline();
    VulkanComputePipeline(const VulkanComputePipeline&) = delete;
    VulkanComputePipeline& operator=(const VulkanComputePipeline&) = delete;

    /// Binds the texture as the type that it has whenever the descriptors are written.
    void SetTexture(std::int32_t binding, std::shared_ptr<VulkanTexture> texture);
    /// Changes the texture's type first, and so for every pipeline that binds it.
    void SetImage(std::int32_t binding, std::shared_ptr<VulkanTexture> texture,
                  VkDescriptorType descriptor_type);
    void SetBuffer(std::int32_t binding, std::shared_ptr<VulkanBuffer> buffer);
    void SetSampler(std::int32_t binding, std::shared_ptr<VulkanSampler> sampler);
    Status SetPushConstantRange(std::uint32_t size, std::uint32_t offset);

    /// `spv_size` counts bytes. A pipeline is created once; after a failure it is of no use.
    Status Create(const std::uint32_t* spv_code, std::uint32_t spv_size);
    /// Must not be called while submitted work uses the pipeline.
    Status UpdateDescriptorSets();

    [[nodiscard]] VkPipeline handle() const { return pipeline_; }
    [[nodiscard]] VkPipelineLayout layout() const { return pipeline_layout_; }
    [[nodiscard]] VkDescriptorSet descriptorSet() const { return descriptor_set_; }

    /// The size of a work group, which the shader gets as its constants 1 and 2 unless one of them is 0.
    std::uint32_t local_size_x = 0;
    std::uint32_t local_size_y = 0;
    /// Lets descriptors be rewritten after the pipeline was bound, where the driver can do that.
    bool update_after_bind = false;

private:
    struct BindingEntry {
        [[nodiscard]] VkDescriptorType type() const;

        std::uint32_t binding = 0;
        std::variant<std::shared_ptr<VulkanTexture>, std::shared_ptr<VulkanBuffer>,
                     std::shared_ptr<VulkanSampler>>
            resource;
    };

    void bind(BindingEntry entry);
    [[nodiscard]] bool updatesAfterBind() const;
    Status createSetLayout();
    Status createPipelineLayout();
    Status CreatePipeline();
    Status CreateDescriptorSet();

    std::shared_ptr<VulkanDevice> device_;
    VkDescriptorSetLayout descriptor_set_layout_ = VK_NULL_HANDLE;
    VkDescriptorPool descriptor_pool_ = VK_NULL_HANDLE;
    VkDescriptorSet descriptor_set_ = VK_NULL_HANDLE;
    VkPipelineLayout pipeline_layout_ = VK_NULL_HANDLE;
    VkPipeline pipeline_ = VK_NULL_HANDLE;
    std::vector<BindingEntry> bindings_;  ///< In the order in which they were last set.
    VkPushConstantRange push_constant_range_{};
    VkShaderModule shader_module_ = VK_NULL_HANDLE;
};

}  // namespace qorm
