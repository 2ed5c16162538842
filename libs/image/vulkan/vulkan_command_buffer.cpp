/*
 * Records compute work into one Vulkan command buffer, submits it and waits on one fence for its
 * end. The recording methods return nothing, so a failure is kept in recording_ and comes out of
 * Submit. state_ says whether there is an ended recording to submit, while pending_ says whether
 * the fence still has to be waited for. Both are independent: a recording stays Ended after it was
 * submitted.
 */
#include "image/vulkan/vulkan_command_buffer.h"

#include <utility>

#include "image/vulkan/vulkan_utils.h"

namespace qorm {

VulkanCommandBuffer::~VulkanCommandBuffer() {
    // Vulkan forbids freeing a command buffer or destroying a fence that the GPU still uses, so
    // the wait comes before everything else.
    static_cast<void>(Wait());  // A failure is logged, and means that the GPU does no more work.
    const VkDevice device = device_->handle();
    if (command_buffer_) vk.vkFreeCommandBuffers(device, command_pool_, 1, &command_buffer_);
    if (command_pool_) vk.vkDestroyCommandPool(device, command_pool_, nullptr);
    if (fence_) vk.vkDestroyFence(device, fence_, nullptr);
}

// Each step is skipped when its object exists, so a call after a failure goes on where the last
// one stopped. The pool has to precede the command buffer, which is allocated from it.
Status VulkanCommandBuffer::Create() {
    if (!fence_) QORM_TRY(CreateFence());
    if (!command_pool_) QORM_TRY(CreateCommandPool());
    if (!command_buffer_) QORM_TRY(AllocCommandBuffer());
    return success();
}

// Starts out signalled, like the fence of finished work. Submit resets it before each use.
Status VulkanCommandBuffer::CreateFence() {
    const VkFenceCreateInfo info{.sType = VK_STRUCTURE_TYPE_FENCE_CREATE_INFO,
                                 .flags = VK_FENCE_CREATE_SIGNALED_BIT};
    QORM_TRY_VULKAN(vk.vkCreateFence(device_->handle(), &info, nullptr, &fence_), "vkCreateFence failed!");
    return success();
}

Status VulkanCommandBuffer::CreateCommandPool() {
    // The reset flag is what allows this one buffer to be reset by itself, both in Reset and
    // implicitly when Begin records over an ended recording.
    const VkCommandPoolCreateInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
                                       .flags = VK_COMMAND_POOL_CREATE_RESET_COMMAND_BUFFER_BIT,
                                       .queueFamilyIndex = device_->queueFamily()};
    QORM_TRY_VULKAN(vk.vkCreateCommandPool(device_->handle(), &info, nullptr, &command_pool_),
                    "vkCreateCommandPool failed!");
    return success();
}

Status VulkanCommandBuffer::AllocCommandBuffer() {
    const VkCommandBufferAllocateInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
                                           .commandPool = command_pool_,
                                           .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
                                           .commandBufferCount = 1};
    QORM_TRY_VULKAN(vk.vkAllocateCommandBuffers(device_->handle(), &info, &command_buffer_),
                    "vkAllocateCommandBuffers failed!");
    return success();
}

Status VulkanCommandBuffer::Reset() {
    if (!command_buffer_) return success();
    // Set before the call, so that Submit refuses the old recording even if the reset fails. The
    // GPU must be done with the buffer by now.
    state_ = State::Empty;
    QORM_TRY_VULKAN(vk.vkResetCommandBuffer(command_buffer_, VK_COMMAND_BUFFER_RESET_RELEASE_RESOURCES_BIT),
                    "vkResetCommandBuffer failed!");
    return success();
}

Status VulkanCommandBuffer::Begin() {
    if (!command_buffer_) return failedCheck(Status::kUninitialized, "!command_buffer_");
    // Vulkan starts over by itself only after a recording that was ended.
    if (state_ == State::Recording) QORM_TRY(Reset());
    // Stays Empty until Vulkan has accepted the start; after a failure here End does nothing and
    // Submit reports that no recording was ended.
    state_ = State::Empty;
    // Without the one-time flag an ended recording may be submitted again once the earlier
    // submission is done.
    const VkCommandBufferBeginInfo info{.sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO};
    QORM_TRY_VULKAN(vk.vkBeginCommandBuffer(command_buffer_, &info), "vkBeginCommandBuffer failed!");
    state_ = State::Recording;
    recording_ = success();
    // Vulkan carries no bound pipeline over into a new recording, so forgetting it here makes
    // Dispatch and PushConstants demand a new BindPipeline.
    pipeline_.reset();
    return success();
}

// The pipeline must have been created, since its handle, layout and descriptor set are recorded
// here. Only the last one is kept alive by pipeline_; the caller keeps those bound earlier in the
// same recording. Later PushConstants and Dispatch calls take the layout and the local size from
// it.
void VulkanCommandBuffer::BindPipeline(std::shared_ptr<VulkanComputePipeline> pipeline) {
    pipeline_ = std::move(pipeline);
    const VkDescriptorSet set = pipeline_->descriptorSet();
    vk.vkCmdBindPipeline(command_buffer_, VK_PIPELINE_BIND_POINT_COMPUTE, pipeline_->handle());
    vk.vkCmdBindDescriptorSets(command_buffer_, VK_PIPELINE_BIND_POINT_COMPUTE, pipeline_->layout(), 0, 1,
                               &set, 0, nullptr);
}

void VulkanCommandBuffer::ImageBarrier(const std::shared_ptr<VulkanTexture>& texture,
                                       const ImageBarrierInfo& info) {
    // Fields are matched by name because the two structs order them differently, and stage and
    // access masks are the same integer type: a mix-up would compile.
    const VulkanImageLayoutTransition transition{.old_layout = info.old_layout,
                                                 .new_layout = info.new_layout,
                                                 .src_access_mask = info.src_access_mask,
                                                 .dst_access_mask = info.dst_access_mask,
                                                 .src_stage_mask = info.src_stage_mask,
                                                 .dst_stage_mask = info.dst_stage_mask};
    transition.Apply(command_buffer_, texture->handle());
}

void VulkanCommandBuffer::BufferBarrier(const std::shared_ptr<VulkanBuffer>& buffer,
                                        const BufferBarrierInfo& info) {
    const VulkanBufferLayoutTransition transition{.src_access_mask = info.src_access_mask,
                                                  .dst_access_mask = info.dst_access_mask,
                                                  .src_stage_mask = info.src_stage_mask,
                                                  .dst_stage_mask = info.dst_stage_mask};
    // Covers the size asked for in Create, from the start of the buffer.
    transition.Apply(command_buffer_, buffer->handle(), 0, buffer->size());
}

void VulkanCommandBuffer::PushConstants(const void* data, std::uint32_t size, std::uint32_t offset) {
    if (!pipeline_) {
        // Nothing is recorded, and the rest of the recording may go on; Submit then returns this
        // failure instead of running the work.
        recording_ = failedCheck(Status::kUninitialized, "!pipeline_");
        return;
    }
    vk.vkCmdPushConstants(command_buffer_, pipeline_->layout(), VK_SHADER_STAGE_COMPUTE_BIT, offset, size,
                          data);
}

// A local size of 0 is refused because the group count divides by it. Groups are rounded up: 1920
// by 1080 pixels with a local size of 16 by 16 give 120 by 68 groups. Those cover 1088 rows, so
// the shader also runs for 8 rows below the image.
void VulkanCommandBuffer::Dispatch(std::uint32_t width, std::uint32_t height) {
    if (!pipeline_ || pipeline_->local_size_x == 0 || pipeline_->local_size_y == 0) {
        recording_ = failedCheck(Status::kUninitialized, "no pipeline with a local size is bound");
        return;
    }
    const auto groups = [](std::uint32_t pixels, std::uint32_t size) { return (pixels + size - 1) / size; };
    vk.vkCmdDispatch(command_buffer_, groups(width, pipeline_->local_size_x),
                     groups(height, pipeline_->local_size_y), 1);
}

void VulkanCommandBuffer::End() {
    if (state_ != State::Recording) return;
    // Ended even if the call below fails, so that Submit gets past its first check and returns the
    // real failure kept in recording_.
    state_ = State::Ended;
    if (const VkResult result = vk.vkEndCommandBuffer(command_buffer_); result != VK_SUCCESS)
        recording_ = vulkan_utils::failedCall(result, "vkEndCommandBuffer failed!");
}

Status VulkanCommandBuffer::Submit(bool wait, std::uint32_t wait_semaphore_count,
                                   const VkSemaphore* wait_semaphores, std::uint32_t signal_semaphore_count,
                                   const VkSemaphore* signal_semaphores) {
    if (state_ != State::Ended) return failedCheck(Status::kUninitialized, "no recording was ended");
    if (!recording_.ok()) return recording_;
    // Vulkan reads one stage mask for each wait semaphore. Only the compute shader stage is held
    // back until the semaphores are signalled.
    const std::vector<VkPipelineStageFlags> waitStages(wait_semaphore_count,
                                                       VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT);
    const VkSubmitInfo info{.sType = VK_STRUCTURE_TYPE_SUBMIT_INFO,
                            .waitSemaphoreCount = wait_semaphore_count,
                            .pWaitSemaphores = wait_semaphores,
                            .pWaitDstStageMask = waitStages.data(),
                            .commandBufferCount = 1,
                            .pCommandBuffers = &command_buffer_,
                            .signalSemaphoreCount = signal_semaphore_count,
                            .pSignalSemaphores = signal_semaphores};
    // A fence must be unsignalled when it is submitted. Resetting it only after the checks leaves
    // it alone when the recording is refused.
    QORM_TRY_VULKAN(vk.vkResetFences(device_->handle(), 1, &fence_), "vkResetFences failed!");
    Status submitted = device_->QueueSubmit(info, fence_, 0);
    // After a failed submission nothing will signal the fence, so pending_ must be false, or the
    // destructor would wait forever.
    pending_ = submitted.ok();
    return pending_ && wait ? Wait() : submitted;
}

Status VulkanCommandBuffer::Wait() {
    return waitForFence(UINT64_MAX);
}

Status VulkanCommandBuffer::Wait(std::chrono::nanoseconds limit) {
    return waitForFence(static_cast<std::uint64_t>(limit.count()));
}

Status VulkanCommandBuffer::waitForFence(std::uint64_t nanoseconds) {
    if (!pending_) return success();
    const VkResult waited = vk.vkWaitForFences(device_->handle(), 1, &fence_, VK_TRUE, nanoseconds);
    // Updated before the result is checked, since a failure returns early. Only a time-out leaves
    // the work pending; after a lost device, for example, the destructor does not wait again.
    pending_ = waited == VK_TIMEOUT;
    QORM_TRY_VULKAN(waited, "vkWaitForFences failed!");
    return success();
}

}  // namespace qorm
