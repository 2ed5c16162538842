/*
 * Allocates device memory and copies bytes, whole images or single channels between it and the
 * host. Every copy goes through whileMapped, which maps the memory, keeps the caches of host and
 * device in step and unmaps it again. Copies therefore need a successful allocate that asked for
 * host-visible memory.
 */
#include "image/vulkan/vulkan_memory.h"

#include <cstring>

#include <opencv2/core.hpp>

#include "image/vulkan/vulkan_utils.h"

namespace qorm {
namespace {

/// The mapped memory seen as an image of the size and depth of `like`.
cv::Mat viewOf(std::byte* mapping, VulkanMemory::Rows rows, const cv::Mat& like, int channels) {
    // The matrix borrows the mapping and is valid only while it lasts. The pitch may exceed a
    // row's pixels: 64 pixels of 4 bytes fill 256 bytes, and with a pitch of 320 the other 64 are
    // skipped.
    return {like.size(), CV_MAKETYPE(like.depth(), channels), mapping + rows.first, rows.pitch};
}

}  // namespace

Status VulkanMemory::allocate(const VkMemoryRequirements& requirements, VkMemoryPropertyFlags properties) {
    // Drops the old memory first, so a repeated call doesn't leak and a failed one leaves the
    // object empty.
    release();
    const int type = device_.FindMemoryType(requirements.memoryTypeBits, properties);
    if (type < 0) {
        logFailure("memory requirement not match");
        return Status(Status::kVulkanError, "memory requirement not match");
    }
    const VkMemoryAllocateInfo info{.sType = VK_STRUCTURE_TYPE_MEMORY_ALLOCATE_INFO,
                                    .allocationSize = requirements.size,
                                    .memoryTypeIndex = static_cast<std::uint32_t>(type)};
    QORM_TRY_VULKAN(vk.vkAllocateMemory(device_.handle(), &info, nullptr, &memory_),
                    "vkAllocateMemory failed!");
    size_ = requirements.size;
    // Follows the flags asked for, not those of the type found.
    hostVisible_ = properties & VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT;
    return success();
}

void VulkanMemory::release() {
    if (memory_) vk.vkFreeMemory(device_.handle(), memory_, nullptr);
    memory_ = VK_NULL_HANDLE;
    size_ = 0;
    hostVisible_ = false;
}

Status VulkanMemory::write(const void* data, std::size_t size) {
    return whileMapped(Access::Write, [&](std::byte* mapping) {
        // memcpy must not get a null pointer even for 0 bytes. `size` must fit the allocation.
        if (size != 0) std::memcpy(mapping, data, size);
    });
}

Status VulkanMemory::write(const cv::Mat& image, Rows rows) {
    if (image.empty()) return success();
    return whileMapped(Access::Write, [&](std::byte* mapping) {
        // The view has the image's size and type, so OpenCV writes into the mapping instead of
        // allocating a new matrix.
        image.copyTo(viewOf(mapping, rows, image, image.channels()));
    });
}

// The caller's image sets the size and type of what is read, so it must be allocated beforehand.
Status VulkanMemory::read(cv::Mat& image, Rows rows) {
    if (image.empty()) return success();
    return whileMapped(Access::Read, [&](std::byte* mapping) {
        viewOf(mapping, rows, image, image.channels()).copyTo(image);
    });
}

Status VulkanMemory::writeChannel(const cv::Mat& image, int channel, Rows rows) {
    if (image.empty()) return success();
    return whileMapped(Access::Write, [&](std::byte* mapping) {
        // Changes one channel and leaves the others in the mapping as they were.
        cv::insertChannel(image, viewOf(mapping, rows, image, kChannels), channel);
    });
}

Status VulkanMemory::readChannel(cv::Mat& image, int channel, Rows rows) {
    if (image.empty()) return success();
    return whileMapped(Access::Read, [&](std::byte* mapping) {
        cv::extractChannel(viewOf(mapping, rows, image, kChannels), image, channel);
    });
}

bool VulkanMemory::isChannel(const cv::Mat& image, int channel) {
    return image.channels() == 1 && channel >= 0 && channel < kChannels;
}

Status VulkanMemory::whileMapped(Access access, const std::function<void(std::byte*)>& copy) {
    if (!hostVisible_) return failedCheck(Status::kUninitialized, "no memory that the host can see");
    const VkDevice device = device_.handle();
    void* mapping = nullptr;
    QORM_TRY_VULKAN(vk.vkMapMemory(device, memory_, 0, size_, 0, &mapping), "vkMapMemory failed!");
    const auto unmap = [&](void*) { vk.vkUnmapMemory(device, memory_); };
    // Unmaps on every way out, including an exception from `copy`.
    const std::unique_ptr<void, decltype(unmap)> mapped(mapping, unmap);

    const VkMappedMemoryRange whole{
        .sType = VK_STRUCTURE_TYPE_MAPPED_MEMORY_RANGE, .memory = memory_, .size = VK_WHOLE_SIZE};
    // Memory that isn't host-coherent needs an invalidate before the host reads and a flush after
    // it writes. The whole range is named, which avoids Vulkan's alignment rules for partial ones.
    if (access == Access::Read) {
        QORM_TRY_VULKAN(vk.vkInvalidateMappedMemoryRanges(device, 1, &whole),
                        "vkInvalidateMappedMemoryRanges failed!");
    }
    copy(static_cast<std::byte*>(mapping));
    if (access == Access::Write)
        QORM_TRY_VULKAN(vk.vkFlushMappedMemoryRanges(device, 1, &whole), "vkFlushMappedMemoryRanges failed!");
    return success();
}

}  // namespace qorm
