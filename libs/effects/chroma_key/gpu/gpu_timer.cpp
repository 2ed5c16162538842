/*
 * Writes timestamps into a query pool while a slot records its commands, and later logs the time
 * between them. For each recording start must come before the other marks, since it resets the
 * pool, and log has results only when the GPU has passed all the marks. Without a pool the methods
 * skip their Vulkan calls.
 */
#include "effects/chroma_key/gpu/gpu_timer.h"

#include <array>

#include "foundation/log.h"

namespace qorm::bokeh_blur {
namespace {

/// By Mark: the stage that the commands before it must have passed.
constexpr std::array kStages{VK_PIPELINE_STAGE_TOP_OF_PIPE_BIT, VK_PIPELINE_STAGE_TOP_OF_PIPE_BIT,
                             VK_PIPELINE_STAGE_TRANSFER_BIT, VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                             VK_PIPELINE_STAGE_TRANSFER_BIT};
constexpr std::uint32_t kMarks = kStages.size();

}  // namespace

// The shared device_ outlives the pool here. The GPU must have finished the commands that use it.
GpuTimer::~GpuTimer() {
    if (pool_) vk.vkDestroyQueryPool(device_->handle(), pool_, nullptr);
}

Status GpuTimer::create() {
    const VkQueryPoolCreateInfo info{.sType = VK_STRUCTURE_TYPE_QUERY_POOL_CREATE_INFO,
                                     .queryType = VK_QUERY_TYPE_TIMESTAMP,
                                     .queryCount = kMarks};
    if (vk.vkCreateQueryPool(device_->handle(), &info, nullptr, &pool_) == VK_SUCCESS) return success();
    // A failed call needn't leave a usable value, and the other methods take null as the sign to
    // do nothing.
    pool_ = VK_NULL_HANDLE;
    return Status(Status::kVulkanError, "Failed to create query pool for slot " + std::to_string(slot_));
}

void GpuTimer::start(VkCommandBuffer commands) const {
    if (pool_) vk.vkCmdResetQueryPool(commands, pool_, 0, kMarks);
    mark(commands, Mark::Submitted);
    mark(commands, Mark::Begun);
}

// The mark's value picks both stage and query: CopiedIn is 2, so its time is taken when the copies
// before it have passed the transfer stage.
void GpuTimer::mark(VkCommandBuffer commands, Mark mark) const {
    const auto index = static_cast<std::uint32_t>(mark);
    if (pool_) vk.vkCmdWriteTimestamp(commands, kStages.at(index), pool_, index);
}

void GpuTimer::log() const {
    std::array<std::uint64_t, kMarks> ticks{};
    // Without a flag to wait, the call doesn't succeed while a result is missing, and nothing is
    // logged.
    if (!pool_ || vk.vkGetQueryPoolResults(device_->handle(), pool_, 0, kMarks, sizeof ticks, ticks.data(),
                                           sizeof ticks[0], VK_QUERY_RESULT_64_BIT) != VK_SUCCESS)
        return;
    // timestampPeriod is in nanoseconds per tick: 250000 ticks of 40 ns are 10 ms.
    const auto milliseconds = [&](Mark from, Mark to) {
        const auto passed = ticks.at(static_cast<std::size_t>(to)) - ticks.at(static_cast<std::size_t>(from));
        return static_cast<double>(passed) * device_->properties().limits.timestampPeriod / 1e6;
    };
    LOG_I() << "GPU timing for slot " << slot_ << ":";
    LOG_I() << "  CopyFrom: " << milliseconds(Mark::Begun, Mark::CopiedIn) << " ms";
    LOG_I() << "  Dispatch: " << milliseconds(Mark::CopiedIn, Mark::Computed) << " ms";
    LOG_I() << "  CopyTo:   " << milliseconds(Mark::Computed, Mark::CopiedOut) << " ms";
    LOG_I() << "  Total:    " << milliseconds(Mark::Submitted, Mark::CopiedOut) << " ms";
}

}  // namespace qorm::bokeh_blur
