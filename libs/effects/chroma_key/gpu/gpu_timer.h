#pragma once

#include "image/vulkan/vulkan_device.h"

namespace qorm::bokeh_blur {

/// Measures on the GPU how long the steps of a slot take. Without `create` it does nothing.
class GpuTimer {
public:
    enum class Mark : std::uint32_t { Submitted, Begun, CopiedIn, Computed, CopiedOut };

    GpuTimer(std::shared_ptr<VulkanDevice> device, int slot) : device_(std::move(device)), slot_(slot) {}
    ~GpuTimer();
    GpuTimer(const GpuTimer&) = delete;
    GpuTimer& operator=(const GpuTimer&) = delete;

    Status create();
    /// Records the first two marks.
    void start(VkCommandBuffer commands) const;
    void mark(VkCommandBuffer commands, Mark mark) const;
    /// To be called when the work is done.
    void log() const;

private:
    std::shared_ptr<VulkanDevice> device_;
    int slot_;
    VkQueryPool pool_ = VK_NULL_HANDLE;
};

}  // namespace qorm::bokeh_blur
