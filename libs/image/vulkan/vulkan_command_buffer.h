#pragma once

#include <chrono>

#include "image/vulkan/vulkan_compute_pipeline.h"

namespace qorm {

struct BufferBarrierInfo {
    VkPipelineStageFlags src_stage_mask;
    VkPipelineStageFlags dst_stage_mask;
    VkAccessFlags src_access_mask;
    VkAccessFlags dst_access_mask;
};

struct ImageBarrierInfo {
    VkPipelineStageFlags src_stage_mask;
    VkPipelineStageFlags dst_stage_mask;
    VkAccessFlags src_access_mask;
    VkAccessFlags dst_access_mask;
    VkImageLayout old_layout;
    VkImageLayout new_layout;
};

/// The barriers that a chain of compute passes needs.
namespace barriers {

/// Before a shader first reads a texture that the host has written directly.
inline constexpr ImageBarrierInfo kFirstUploadToRead{.src_stage_mask = VK_PIPELINE_STAGE_HOST_BIT,
                                                     .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                                     .src_access_mask = VK_ACCESS_HOST_WRITE_BIT,
                                                     .dst_access_mask = VK_ACCESS_SHADER_READ_BIT,
                                                     .old_layout = VK_IMAGE_LAYOUT_PREINITIALIZED,
                                                     .new_layout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL};

/// Before a shader writes all of a storage image. What the image held is lost.
inline constexpr ImageBarrierInfo kDiscardToWrite{
    .src_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT | VK_PIPELINE_STAGE_TRANSFER_BIT,
    .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
    .src_access_mask = VK_ACCESS_SHADER_WRITE_BIT,
    .dst_access_mask = VK_ACCESS_SHADER_WRITE_BIT,
    .old_layout = VK_IMAGE_LAYOUT_UNDEFINED,
    .new_layout = VK_IMAGE_LAYOUT_GENERAL};

/// Between the shader that writes an image and those that sample it.
inline constexpr ImageBarrierInfo kWriteToRead{.src_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                               .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                               .src_access_mask = VK_ACCESS_SHADER_WRITE_BIT,
                                               .dst_access_mask = VK_ACCESS_SHADER_READ_BIT,
                                               .old_layout = VK_IMAGE_LAYOUT_GENERAL,
                                               .new_layout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL};

}  // namespace barriers

/// Work for the GPU, recorded anew for every frame: Begin, the passes, End, Submit. It is used by one thread
/// at a time, and what it refers to must live until the work is done.
class VulkanCommandBuffer {
public:
    explicit VulkanCommandBuffer(std::shared_ptr<VulkanDevice> device) : device_(std::move(device)) {}
    /// Waits for submitted work.
    ~VulkanCommandBuffer();
    VulkanCommandBuffer(const VulkanCommandBuffer&) = delete;
    VulkanCommandBuffer& operator=(const VulkanCommandBuffer&) = delete;

    /// Does nothing when the buffer is there already.
    Status Create();
    /// Gives the memory of the last recording back.
    Status Reset();
    Status Begin();

    void BindPipeline(std::shared_ptr<VulkanComputePipeline> pipeline);
    void ImageBarrier(const std::shared_ptr<VulkanTexture>& texture, const ImageBarrierInfo& info);
    void BufferBarrier(const std::shared_ptr<VulkanBuffer>& buffer, const BufferBarrierInfo& info);
    void PushConstants(const void* data, std::uint32_t size, std::uint32_t offset);
    /// Runs the bound pipeline in as many work groups as cover so many pixels.
    void Dispatch(std::uint32_t width, std::uint32_t height);

    /// A failure here, or earlier in the recording, is what Submit returns.
    void End();
    /// Without `wait` the owner calls Wait before it reads results or records again.
    Status Submit(bool wait, std::uint32_t wait_semaphore_count = 0,
                  const VkSemaphore* wait_semaphores = nullptr, std::uint32_t signal_semaphore_count = 0,
                  const VkSemaphore* signal_semaphores = nullptr);
    /// Blocks, without a time-out, until the submitted work is done. Returns at once when there is none.
    Status Wait();
    /// The same with a time-out, after which the work still counts as submitted.
    Status Wait(std::chrono::nanoseconds limit);
    /// Whether submitted work has yet to be waited for.
    [[nodiscard]] bool pending() const { return pending_; }

    [[nodiscard]] VkCommandBuffer handle() const { return command_buffer_; }

private:
    enum class State { Empty, Recording, Ended };

    Status waitForFence(std::uint64_t nanoseconds);
    Status CreateFence();
    Status CreateCommandPool();
    Status AllocCommandBuffer();

    VkCommandBuffer command_buffer_ = VK_NULL_HANDLE;
    std::shared_ptr<VulkanDevice> device_;
    VkFence fence_ = VK_NULL_HANDLE;
    std::shared_ptr<VulkanComputePipeline> pipeline_;  ///< The one bound last.
    VkCommandPool command_pool_ = VK_NULL_HANDLE;
    State state_ = State::Empty;
    Status recording_;      ///< How the recording has gone so far.
    bool pending_ = false;  ///< Whether the fence has yet to be waited for.
};

}  // namespace qorm
