#pragma once

#include "image/vulkan/vulkan_buffer.h"
#include "image/vulkan/vulkan_layout_transition.h"

namespace qorm {

/// A two-dimensional image on the GPU, with its memory and its view. Pixels reach it by one of two routes:
///
/// - Directly, when it has linear tiling and host-visible memory. A transfer touches the image at once.
/// - Through stage buffers. A transfer touches only the buffer; the owner records the copy between buffer and
///   image with CopyFromStageBuffer and CopyToStageBuffer.
///
/// A texture never submits work and never waits: its owner transfers, and destroys it, only while no
/// submitted work uses it. No transfer allocates an image: a download fills the one that it is given.
class VulkanTexture {
public:
    explicit VulkanTexture(std::shared_ptr<VulkanDevice> device);
    virtual ~VulkanTexture();
    VulkanTexture(const VulkanTexture&) = delete;
    VulkanTexture& operator=(const VulkanTexture&) = delete;

    /// Succeeds once. `reserved` is ignored; without a `view_format` the view has the image's format.
    Status CreateTexture2D(VkFormat format, std::uint32_t width, std::uint32_t height,
                           VkImageUsageFlags usage, VkImageTiling tiling,
                           VkMemoryPropertyFlags memory_properties, VkImageLayout initial_layout,
                           VkDescriptorType descriptor_type, int reserved = 0,
                           VkFormat view_format = VK_FORMAT_UNDEFINED);

    /// `old_layout` is the image's layout whenever the copy is recorded. When the buffer can't be made, the
    /// texture is left without the route, and its transfers and copies fail.
    void CreateUploadStageBuffer(VkImageLayout old_layout);
    void CreateDownloadStageBuffer(VkImageLayout old_layout);

    /// Leaves the image in VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL.
    void CopyFromStageBuffer(VkCommandBuffer command_buffer);
    /// Leaves the image in VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL.
    void CopyToStageBuffer(VkCommandBuffer command_buffer);

    /// With `auto_select` an upload goes through the stage buffer if there is one, else as `use_stage_buffer`
    /// says. One channel of four that goes through the stage buffer is written, yet answered with
    /// kNotImplemented.
    virtual Status Upload(const cv::Mat& src_image, int channel, bool use_stage_buffer, bool auto_select);
    virtual Status Upload(const cv::Mat& src_image, bool use_stage_buffer = false, bool auto_select = true);
    virtual Status UploadToROI(const cv::Mat& src_image, int offset_x, int offset_y,
                               bool use_stage_buffer = false, bool auto_select = true);

    /// A download comes from the stage buffer if there is one.
    virtual Status Download(cv::Mat& dst_image, int channel);
    virtual Status Download(cv::Mat& dst_image);
    virtual Status DownloadFromROI(cv::Mat& dst_image, int offset_x, int offset_y);

    [[nodiscard]] VkImage handle() const { return image_; }
    [[nodiscard]] std::uint32_t width() const { return width_; }
    [[nodiscard]] std::uint32_t height() const { return height_; }
    [[nodiscard]] cv::Size size() const { return {static_cast<int>(width_), static_cast<int>(height_)}; }
    [[nodiscard]] VkImageLayout initialLayout() const { return initial_layout_; }

    /// A shader finds a storage image in VK_IMAGE_LAYOUT_GENERAL, any other in
    /// VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL.
    void setDescriptorType(VkDescriptorType type);
    [[nodiscard]] VkDescriptorType descriptorType() const { return descriptor_type_; }
    [[nodiscard]] const VkDescriptorImageInfo& descriptorInfo() const { return descriptor_info_; }

private:
    Status CreateImage2D(VkImageUsageFlags usage, VkImageCreateFlags flags);
    Status CreateImageView2D(VkFormat format);
    void release();
    [[nodiscard]] std::shared_ptr<VulkanBuffer> createStageBuffer(VkBufferUsageFlags usage,
                                                                  VkMemoryPropertyFlags properties) const;
    [[nodiscard]] VkBufferImageCopy wholeCopy() const;

    enum class Route { None, Direct, Staged };
    [[nodiscard]] Route uploadRoute(bool use_stage_buffer, bool auto_select) const;
    [[nodiscard]] Route downloadRoute() const;
    [[nodiscard]] Route directRoute() const;
    [[nodiscard]] VulkanMemory::Rows directRows() const;
    [[nodiscard]] bool hasPixelsLike(const cv::Mat& image) const;
    [[nodiscard]] bool hasChannel(const cv::Mat& image, int channel) const;
    Status DownloadTexture(cv::Mat& dst_image, int channel);
    Status DownloadTexture(cv::Mat& dst_image);
    Status DownloadTextureFromROI(cv::Mat& dst_image, int offset_x, int offset_y);

    std::shared_ptr<VulkanDevice> device_;
    VkImage image_ = VK_NULL_HANDLE;
    VulkanMemory memory_;
    VkImageView view_ = VK_NULL_HANDLE;
    VkDescriptorImageInfo descriptor_info_{};
    VkDescriptorType descriptor_type_{};
    VkImageLayout initial_layout_{};
    std::uint32_t width_ = 0;
    std::uint32_t height_ = 0;
    VkFormat format_{};
    VkImageTiling tiling_{};
    VkMemoryPropertyFlags memory_properties_ = 0;

    // The barriers before and after the copy of each route, which count while its buffer is there.
    VulkanImageLayoutTransition out_pre_transition_{};
    VulkanBufferLayoutTransition out_post_transition_{};
    std::shared_ptr<VulkanBuffer> out_stage_buffer_;
    VulkanImageLayoutTransition in_pre_transition_{};
    VulkanImageLayoutTransition in_post_transition_{};
    std::shared_ptr<VulkanBuffer> in_stage_buffer_;

    bool allocated_ = false;
};

}  // namespace qorm
