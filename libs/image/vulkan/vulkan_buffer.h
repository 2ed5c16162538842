#pragma once

#include "image/vulkan/vulkan_memory.h"

namespace qorm {

/// A buffer with memory of its own: parameters or data of a shader, or the stage buffer of a texture. Images
/// lie in it as rows without gaps. No transfer allocates an image: a download fills the one that it is given.
/// The owner transfers only while no submitted work uses the buffer.
class VulkanBuffer {
public:
    explicit VulkanBuffer(std::shared_ptr<VulkanDevice> device);
    ~VulkanBuffer();
    VulkanBuffer(const VulkanBuffer&) = delete;
    VulkanBuffer& operator=(const VulkanBuffer&) = delete;

    /// Replaces what an earlier call made. Transfers need host-visible memory.
    Status Create(std::uint32_t size, VkBufferUsageFlags usage, VkMemoryPropertyFlags memory_properties,
                  VkDescriptorType descriptor_type);

    Status Upload(const void* data, std::size_t size);
    Status Upload(const cv::Mat& src_image);
    Status Download(cv::Mat& dst_image);

    /// One channel of an image of four, whatever `channels` says.
    Status Upload(const cv::Mat& src_image, int channel, int channels);
    Status Download(cv::Mat& dst_image, int channel, int channels);

    /// A region of an image of `tex_w` by `tex_h` pixels.
    Status UploadToROI(const cv::Mat& src_image, int offset_x, int offset_y, int tex_w, int tex_h);
    Status DownloadFromROI(cv::Mat& dst_image, int offset_x, int offset_y, int tex_w, int tex_h);

    [[nodiscard]] VkBuffer handle() const { return buffer_; }
    [[nodiscard]] std::uint32_t size() const { return size_; }
    [[nodiscard]] const VkDescriptorBufferInfo& descriptorInfo() const { return descriptor_info_; }
    [[nodiscard]] VkDescriptorType descriptorType() const { return descriptor_type_; }

private:
    void release();
    [[nodiscard]] bool holds(cv::Size size, std::size_t pixelBytes) const;

    VkDescriptorBufferInfo descriptor_info_{};
    VkDescriptorType descriptor_type_ = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
    std::shared_ptr<VulkanDevice> device_;
    VkBuffer buffer_ = VK_NULL_HANDLE;
    VulkanMemory memory_;
    std::uint32_t size_ = 0;
};

}  // namespace qorm
