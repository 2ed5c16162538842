#pragma once

#include <cstddef>
#include <functional>

#include <opencv2/core/mat.hpp>

#include "image/vulkan/vulkan_device.h"

namespace qorm {

/// The device memory behind one buffer or texture, and the copies between it and the host. It is mapped for
/// the time of one copy. The callers check that what they copy fits.
class VulkanMemory {
public:
    /// Where the rows of an image lie in the memory, in bytes.
    struct Rows {
        std::size_t first = 0;
        std::size_t pitch = 0;
    };

    /// The device must outlive the memory.
    explicit VulkanMemory(const VulkanDevice& device) : device_(device) {}
    ~VulkanMemory() { release(); }
    VulkanMemory(const VulkanMemory&) = delete;
    VulkanMemory& operator=(const VulkanMemory&) = delete;

    Status allocate(const VkMemoryRequirements& requirements, VkMemoryPropertyFlags properties);
    void release();

    [[nodiscard]] VkDeviceMemory handle() const { return memory_; }
    /// What the driver asked for, which may be more than the buffer or texture holds.
    [[nodiscard]] VkDeviceSize size() const { return size_; }

    Status write(const void* data, std::size_t size);
    Status write(const cv::Mat& image, Rows rows);
    Status read(cv::Mat& image, Rows rows);

    /// These see pixels of four channels in the memory and move one of them.
    Status writeChannel(const cv::Mat& image, int channel, Rows rows);
    Status readChannel(cv::Mat& image, int channel, Rows rows);
    static constexpr int kChannels = 4;
    /// Whether the two can move this channel from or to this image.
    [[nodiscard]] static bool isChannel(const cv::Mat& image, int channel);

private:
    enum class Access { Read, Write };
    Status whileMapped(Access access, const std::function<void(std::byte*)>& copy);

    const VulkanDevice& device_;
    VkDeviceMemory memory_ = VK_NULL_HANDLE;
    VkDeviceSize size_ = 0;
    bool hostVisible_ = false;
};

}  // namespace qorm
