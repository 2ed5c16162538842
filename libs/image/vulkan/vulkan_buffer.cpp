/*
 * Makes a Vulkan buffer, binds memory to it and copies bytes, whole images, single channels or
 * image regions between it and the host. Create must succeed before a transfer has memory to work
 * on. Each transfer first compares its extent with the size that memory_ reports, then describes
 * the layout as a start and a pitch, and leaves the copying to memory_.
 */
#include "image/vulkan/vulkan_buffer.h"

#include "image/vulkan/region.h"
#include "image/vulkan/vulkan_utils.h"

namespace qorm {
namespace {

constexpr int kChannels = VulkanMemory::kChannels;

// Rows without gaps, so the pitch is just the width in bytes: 640 pixels of 4 bytes give 2560. The
// start of the first row keeps its default.
VulkanMemory::Rows packedRows(int width, std::size_t pixelBytes) {
    return {.pitch = width * pixelBytes};
}

}  // namespace

// memory_ is built from the device that device_ owns, so device_ has to stay declared before
// memory_: it is then constructed first and destroyed last.
VulkanBuffer::VulkanBuffer(std::shared_ptr<VulkanDevice> device)
    : device_(std::move(device)), memory_(*device_) {}

VulkanBuffer::~VulkanBuffer() {
    release();
}

void VulkanBuffer::release() {
    // The buffer goes before the memory that it is bound to. Clearing the handle lets Create and
    // the destructor both call this without destroying a buffer twice.
    if (buffer_) vk.vkDestroyBuffer(device_->handle(), buffer_, nullptr);
    buffer_ = VK_NULL_HANDLE;
    memory_.release();
}

Status VulkanBuffer::Create(std::uint32_t size, VkBufferUsageFlags usage,
                            VkMemoryPropertyFlags memory_properties, VkDescriptorType descriptor_type) {
    if (size == 0) return invalidParam("0 == size");
    // Only a size of 0 is turned down before this point; after any later failure the old contents
    // are gone as well.
    release();
    size_ = size;
    const VkDevice device = device_->handle();
    const std::uint32_t family = device_->queueFamily();
    const VkBufferCreateInfo info{.sType = VK_STRUCTURE_TYPE_BUFFER_CREATE_INFO,
                                  .size = size,
                                  .usage = usage,
                                  .sharingMode = VK_SHARING_MODE_EXCLUSIVE,
                                  .queueFamilyIndexCount = 1,
                                  .pQueueFamilyIndices = &family};
    QORM_TRY_VULKAN(vk.vkCreateBuffer(device, &info, nullptr, &buffer_), "vkCreateBuffer failed!");

    VkMemoryRequirements requirements{};
    vk.vkGetBufferMemoryRequirements(device, buffer_, &requirements);
    if (Status status = memory_.allocate(requirements, memory_properties); !status.ok()) return status;
    QORM_TRY_VULKAN(vk.vkBindBufferMemory(device, buffer_, memory_.handle(), 0),
                    "vkBindBufferMemory failed!");

    descriptor_type_ = descriptor_type;
    // Pipelines copy this into their descriptor sets. After another Create, a set written earlier
    // still names the destroyed buffer until UpdateDescriptorSets runs again.
    descriptor_info_ = {.buffer = buffer_, .offset = 0, .range = VK_WHOLE_SIZE};
    return success();
}

// Divides the memory instead of multiplying by the pixel size, which keeps the product small. With
// 1000 bytes and 16 bytes a pixel, 62 pixels fit: 8 by 7 passes, 8 by 8 does not. Empty images
// pass, and the early return also prevents a division by zero.
bool VulkanBuffer::holds(cv::Size size, std::size_t pixelBytes) const {
    if (size.empty() || pixelBytes == 0) return true;
    return static_cast<VkDeviceSize>(size.width) * size.height <= memory_.size() / pixelBytes;
}

Status VulkanBuffer::Upload(const void* data, std::size_t size) {
    if (memory_.size() < size) return invalidParam("mem_reqs.size < size");
    return memory_.write(data, size);
}

Status VulkanBuffer::Upload(const cv::Mat& src_image) {
    if (!holds(src_image.size(), src_image.elemSize()))
        return invalidParam("mem_reqs.size < src_image.rows * src_image.cols * src_image.elemSize()");
    return memory_.write(src_image, packedRows(src_image.cols, src_image.elemSize()));
}

Status VulkanBuffer::Download(cv::Mat& dst_image) {
    if (!holds(dst_image.size(), dst_image.elemSize()))
        return invalidParam("mem_reqs.size < dst_image.rows * dst_image.cols * dst_image.elemSize()");
    return memory_.read(dst_image, packedRows(dst_image.cols, dst_image.elemSize()));
}

Status VulkanBuffer::Upload(const cv::Mat& src_image, int channel, int /*channels*/) {
    // The host image has one channel, but its pixels lie in the buffer among those of the other
    // channels, so both the check and the pitch count kChannels elements a pixel.
    const std::size_t pixelBytes = kChannels * src_image.elemSize();
    if (!VulkanMemory::isChannel(src_image, channel) || !holds(src_image.size(), pixelBytes))
        return invalidParam("src_image is no channel of the buffer");
    return memory_.writeChannel(src_image, channel, packedRows(src_image.cols, pixelBytes));
}

Status VulkanBuffer::Download(cv::Mat& dst_image, int channel, int /*channels*/) {
    const std::size_t pixelBytes = kChannels * dst_image.elemSize();
    if (!VulkanMemory::isChannel(dst_image, channel) || !holds(dst_image.size(), pixelBytes))
        return invalidParam("dst_image is no channel of the buffer");
    return memory_.readChannel(dst_image, channel, packedRows(dst_image.cols, pixelBytes));
}

Status VulkanBuffer::UploadToROI(const cv::Mat& src_image, int offset_x, int offset_y, int tex_w, int tex_h) {
    const Region region{src_image, {offset_x, offset_y}};
    if (const auto misfit = region.misfit({tex_w, tex_h}, {"src_image", "tex_w", "tex_h"}))
        return invalidParam(*misfit);
    if (!holds({tex_w, tex_h}, src_image.elemSize()))
        return invalidParam("mem_reqs.size < tex_w * tex_h * src_image.elemSize()");
    // The pitch is that of the whole image, not of the region. With tex_w 100, 4-byte pixels and
    // offset (10, 2), the copy starts 2 * 400 + 10 * 4 = 840 bytes after the first row's start.
    return memory_.write(src_image, region.within(packedRows(tex_w, src_image.elemSize())));
}

Status VulkanBuffer::DownloadFromROI(cv::Mat& dst_image, int offset_x, int offset_y, int tex_w, int tex_h) {
    const Region region{dst_image, {offset_x, offset_y}};
    if (const auto misfit = region.misfit({tex_w, tex_h}, {"dst_image", "tex_w", "tex_h"}))
        return invalidParam(*misfit);
    if (!holds({tex_w, tex_h}, dst_image.elemSize()))
        return invalidParam("mem_reqs.size < tex_w * tex_h * dst_image.elemSize()");
    return memory_.read(dst_image, region.within(packedRows(tex_w, dst_image.elemSize())));
}

}  // namespace qorm
