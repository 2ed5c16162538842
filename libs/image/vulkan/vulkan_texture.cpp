#include "image/vulkan/vulkan_texture.h"

#include <limits>

#include "image/vulkan/region.h"
#include "image/vulkan/vulkan_utils.h"

namespace qorm {
namespace {

using vulkan_utils::FormatBytes;

constexpr const char* kOtherSourcePixels = "src_image.elemSize() != vulkan_utils::FormatBytes(format_)";
constexpr const char* kOtherTargetPixels = "dst_image.elemSize() != vulkan_utils::FormatBytes(format_)";

/// The condition by which the image's size differs from the texture's; nothing when it is the same.
std::optional<std::string> otherSize(const cv::Mat& image, const std::string& name, cv::Size texture) {
    if (image.rows != texture.height) return name + ".rows != height_";
    if (image.cols != texture.width) return name + ".cols != width_";
    return std::nullopt;
}

Status noRoute(Caller caller = Caller::current()) {
    return failedCheck(Status::kUninitialized, "no route between the host and the texture",
                       qelog::Level::Error, caller);
}

}  // namespace

VulkanTexture::VulkanTexture(std::shared_ptr<VulkanDevice> device)
    : device_(std::move(device)), memory_(*device_) {}

VulkanTexture::~VulkanTexture() {
    release();
}

void VulkanTexture::release() {
    if (view_) vk.vkDestroyImageView(device_->handle(), view_, nullptr);
    if (image_) vk.vkDestroyImage(device_->handle(), image_, nullptr);
    view_ = VK_NULL_HANDLE;
    image_ = VK_NULL_HANDLE;
    memory_.release();
}

Status VulkanTexture::CreateTexture2D(VkFormat format, std::uint32_t width, std::uint32_t height,
                                      VkImageUsageFlags usage, VkImageTiling tiling,
                                      VkMemoryPropertyFlags memory_properties, VkImageLayout initial_layout,
                                      VkDescriptorType descriptor_type, int /*reserved*/,
                                      VkFormat view_format) {
    if (allocated_) return Status(Status::kException, "resources is allocated");
    release();  // What a failed attempt has left.
    width_ = width;
    height_ = height;
    format_ = format;
    tiling_ = tiling;
    memory_properties_ = memory_properties;
    initial_layout_ = initial_layout;
    setDescriptorType(descriptor_type);

    if (FormatBytes(format) == 0) {
        logFailure("unsupported pixel format:" + std::to_string(format));
        return Status(Status::kVulkanError, "unsupported format");
    }
    if (width == 0 || height == 0) return invalidParam("0 == width || 0 == height");
    if (std::max(width, height) > device_->properties().limits.maxImageDimension2D)
        return invalidParam("max(width, height) > maxImageDimension2D");

    const VkFormat viewFormat = view_format == VK_FORMAT_UNDEFINED ? format : view_format;
    const VkImageCreateFlags flags = viewFormat == format ? 0 : VK_IMAGE_CREATE_MUTABLE_FORMAT_BIT;
    QORM_TRY(CreateImage2D(usage, flags));
    QORM_TRY(CreateImageView2D(viewFormat));
    descriptor_info_.imageView = view_;
    allocated_ = true;
    return success();
}

Status VulkanTexture::CreateImage2D(VkImageUsageFlags usage, VkImageCreateFlags flags) {
    const VkDevice device = device_->handle();
    const std::uint32_t family = device_->queueFamily();
    const VkImageCreateInfo info{.sType = VK_STRUCTURE_TYPE_IMAGE_CREATE_INFO,
                                 .flags = flags,
                                 .imageType = VK_IMAGE_TYPE_2D,
                                 .format = format_,
                                 .extent = {width_, height_, 1},
                                 .mipLevels = 1,
                                 .arrayLayers = 1,
                                 .samples = VK_SAMPLE_COUNT_1_BIT,
                                 .tiling = tiling_,
                                 .usage = usage,
                                 .sharingMode = VK_SHARING_MODE_EXCLUSIVE,
                                 .queueFamilyIndexCount = 1,
                                 .pQueueFamilyIndices = &family,
                                 .initialLayout = initial_layout_};
    QORM_TRY_VULKAN(vk.vkCreateImage(device, &info, nullptr, &image_), "vkCreateImage failed!");

    VkMemoryRequirements requirements{};
    vk.vkGetImageMemoryRequirements(device, image_, &requirements);
    if (Status status = memory_.allocate(requirements, memory_properties_); !status.ok()) return status;
    QORM_TRY_VULKAN(vk.vkBindImageMemory(device, image_, memory_.handle(), 0), "vkBindImageMemory failed!");
    return success();
}

Status VulkanTexture::CreateImageView2D(VkFormat format) {
    const VkImageViewCreateInfo info{.sType = VK_STRUCTURE_TYPE_IMAGE_VIEW_CREATE_INFO,
                                     .image = image_,
                                     .viewType = VK_IMAGE_VIEW_TYPE_2D,
                                     .format = format,
                                     .subresourceRange = kWholeImage};
    QORM_TRY_VULKAN(vk.vkCreateImageView(device_->handle(), &info, nullptr, &view_),
                    "vkCreateImageView failed!");
    return success();
}

void VulkanTexture::setDescriptorType(VkDescriptorType type) {
    descriptor_type_ = type;
    descriptor_info_.imageLayout = type == VK_DESCRIPTOR_TYPE_STORAGE_IMAGE
                                       ? VK_IMAGE_LAYOUT_GENERAL
                                       : VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL;
}

std::shared_ptr<VulkanBuffer> VulkanTexture::createStageBuffer(VkBufferUsageFlags usage,
                                                               VkMemoryPropertyFlags properties) const {
    const std::uint64_t bytes = allocated_ ? std::uint64_t{FormatBytes(format_)} * width_ * height_ : 0;
    if (bytes > std::numeric_limits<std::uint32_t>::max()) {
        logFailure("the texture is too large for a stage buffer");
        return nullptr;
    }
    auto buffer = std::make_shared<VulkanBuffer>(device_);
    const Status status = buffer->Create(static_cast<std::uint32_t>(bytes), usage, properties,
                                         VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER);
    return status.ok() ? buffer : nullptr;
}

void VulkanTexture::CreateUploadStageBuffer(VkImageLayout old_layout) {
    in_stage_buffer_ =
        createStageBuffer(VK_BUFFER_USAGE_TRANSFER_SRC_BIT, VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT);
    in_pre_transition_ = {.old_layout = old_layout,
                          .new_layout = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
                          .src_access_mask = 0,
                          .dst_access_mask = VK_ACCESS_TRANSFER_WRITE_BIT,
                          .src_stage_mask = VK_PIPELINE_STAGE_TOP_OF_PIPE_BIT,
                          .dst_stage_mask = VK_PIPELINE_STAGE_TRANSFER_BIT};
    in_post_transition_ = {.old_layout = VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
                           .new_layout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL,
                           .src_access_mask = VK_ACCESS_TRANSFER_WRITE_BIT,
                           .dst_access_mask = VK_ACCESS_SHADER_READ_BIT,
                           .src_stage_mask = VK_PIPELINE_STAGE_TRANSFER_BIT,
                           .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT};
}

void VulkanTexture::CreateDownloadStageBuffer(VkImageLayout old_layout) {
    // The processor reads memory that it may not cache many times more slowly.
    out_stage_buffer_ =
        createStageBuffer(VK_BUFFER_USAGE_TRANSFER_DST_BIT,
                          VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_CACHED_BIT);
    out_pre_transition_ = {.old_layout = old_layout,
                           .new_layout = VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL,
                           .src_access_mask = VK_ACCESS_SHADER_WRITE_BIT,
                           .dst_access_mask = VK_ACCESS_TRANSFER_READ_BIT,
                           .src_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                           .dst_stage_mask = VK_PIPELINE_STAGE_TRANSFER_BIT};
    out_post_transition_ = {.src_access_mask = VK_ACCESS_TRANSFER_WRITE_BIT,
                            .dst_access_mask = VK_ACCESS_HOST_READ_BIT,
                            .src_stage_mask = VK_PIPELINE_STAGE_TRANSFER_BIT,
                            .dst_stage_mask = VK_PIPELINE_STAGE_HOST_BIT};
}

VkBufferImageCopy VulkanTexture::wholeCopy() const {
    return {.imageSubresource = {.aspectMask = VK_IMAGE_ASPECT_COLOR_BIT, .layerCount = 1},
            .imageExtent = {width_, height_, 1}};
}

void VulkanTexture::CopyFromStageBuffer(VkCommandBuffer command_buffer) {
    if (!in_stage_buffer_) {
        logFailure("no in stage buffer, cann't copy from stage buffer");
        return;
    }
    const VkBufferImageCopy copy = wholeCopy();
    in_pre_transition_.Apply(command_buffer, image_);
    vk.vkCmdCopyBufferToImage(command_buffer, in_stage_buffer_->handle(), image_,
                              VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, 1, &copy);
    in_post_transition_.Apply(command_buffer, image_);
}

void VulkanTexture::CopyToStageBuffer(VkCommandBuffer command_buffer) {
    if (!out_stage_buffer_) {
        logFailure("no out stage buffer, cann't copy to stage buffer");
        return;
    }
    const VkBufferImageCopy copy = wholeCopy();
    out_pre_transition_.Apply(command_buffer, image_);
    vk.vkCmdCopyImageToBuffer(command_buffer, image_, VK_IMAGE_LAYOUT_TRANSFER_SRC_OPTIMAL,
                              out_stage_buffer_->handle(), 1, &copy);
    out_post_transition_.Apply(command_buffer, out_stage_buffer_->handle(), 0, out_stage_buffer_->size());
}

VulkanTexture::Route VulkanTexture::directRoute() const {
    const bool mappable =
        tiling_ == VK_IMAGE_TILING_LINEAR && (memory_properties_ & VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT);
    return allocated_ && mappable ? Route::Direct : Route::None;
}

VulkanTexture::Route VulkanTexture::uploadRoute(bool use_stage_buffer, bool auto_select) const {
    const bool staged = auto_select ? in_stage_buffer_ != nullptr : use_stage_buffer;
    if (!staged) return directRoute();
    return in_stage_buffer_ ? Route::Staged : Route::None;
}

VulkanTexture::Route VulkanTexture::downloadRoute() const {
    return out_stage_buffer_ ? Route::Staged : directRoute();
}

VulkanMemory::Rows VulkanTexture::directRows() const {
    const VkImageSubresource colour{.aspectMask = VK_IMAGE_ASPECT_COLOR_BIT};
    VkSubresourceLayout layout{};
    vk.vkGetImageSubresourceLayout(device_->handle(), image_, &colour, &layout);
    return {.first = layout.offset, .pitch = layout.rowPitch};
}

bool VulkanTexture::hasPixelsLike(const cv::Mat& image) const {
    return image.elemSize() == FormatBytes(format_);
}

bool VulkanTexture::hasChannel(const cv::Mat& image, int channel) const {
    return VulkanMemory::isChannel(image, channel) &&
           VulkanMemory::kChannels * image.elemSize() == FormatBytes(format_);
}

Status VulkanTexture::Upload(const cv::Mat& src_image, int channel, bool use_stage_buffer, bool auto_select) {
    if (const auto misfit = otherSize(src_image, "src_image", size())) return invalidParam(*misfit);
    if (!hasChannel(src_image, channel)) return invalidParam("src_image is no channel of the texture");
    const Route route = uploadRoute(use_stage_buffer, auto_select);
    if (route == Route::None) return noRoute();
    if (route == Route::Direct) return memory_.writeChannel(src_image, channel, directRows());
    static_cast<void>(in_stage_buffer_->Upload(src_image, channel, VulkanMemory::kChannels));
    return Status(Status::kNotImplemented);
}

Status VulkanTexture::Upload(const cv::Mat& src_image, bool use_stage_buffer, bool auto_select) {
    if (!hasPixelsLike(src_image)) return invalidParam(kOtherSourcePixels);
    const Route route = uploadRoute(use_stage_buffer, auto_select);
    if (route == Route::None) return noRoute();
    if (route == Route::Staged) return in_stage_buffer_->Upload(src_image);
    if (const auto misfit = otherSize(src_image, "src_image", size())) return invalidParam(*misfit);
    return memory_.write(src_image, directRows());
}

Status VulkanTexture::UploadToROI(const cv::Mat& src_image, int offset_x, int offset_y, bool use_stage_buffer,
                                  bool auto_select) {
    if (!hasPixelsLike(src_image)) return invalidParam(kOtherSourcePixels);
    const Route route = uploadRoute(use_stage_buffer, auto_select);
    if (route == Route::None) return noRoute();
    if (route == Route::Staged)
        return in_stage_buffer_->UploadToROI(src_image, offset_x, offset_y, size().width, size().height);
    const Region region{src_image, {offset_x, offset_y}};
    if (const auto misfit = region.misfit(size(), {"src_image", "width_", "height_"}))
        return invalidParam(*misfit);
    return memory_.write(src_image, region.within(directRows()));
}

Status VulkanTexture::Download(cv::Mat& dst_image, int channel) {
    const Route route = downloadRoute();
    if (route == Route::None) return noRoute();
    if (route == Route::Direct) return DownloadTexture(dst_image, channel);
    return out_stage_buffer_->Download(dst_image, channel, VulkanMemory::kChannels);
}

Status VulkanTexture::Download(cv::Mat& dst_image) {
    const Route route = downloadRoute();
    if (route == Route::None) return noRoute();
    return route == Route::Direct ? DownloadTexture(dst_image) : out_stage_buffer_->Download(dst_image);
}

Status VulkanTexture::DownloadFromROI(cv::Mat& dst_image, int offset_x, int offset_y) {
    if (!hasPixelsLike(dst_image)) return invalidParam(kOtherTargetPixels);
    const Route route = downloadRoute();
    if (route == Route::None) return noRoute();
    if (route == Route::Direct) return DownloadTextureFromROI(dst_image, offset_x, offset_y);
    return out_stage_buffer_->DownloadFromROI(dst_image, offset_x, offset_y, size().width, size().height);
}

Status VulkanTexture::DownloadTexture(cv::Mat& dst_image, int channel) {
    const bool fits = dst_image.rows <= size().height && dst_image.cols <= size().width;
    if (!fits || !hasChannel(dst_image, channel))
        return invalidParam("dst_image is no channel of the texture");
    return memory_.readChannel(dst_image, channel, directRows());
}

Status VulkanTexture::DownloadTexture(cv::Mat& dst_image) {
    if (const auto misfit = otherSize(dst_image, "dst_image", size())) return invalidParam(*misfit);
    if (!hasPixelsLike(dst_image)) return invalidParam(kOtherTargetPixels);
    return memory_.read(dst_image, directRows());
}

Status VulkanTexture::DownloadTextureFromROI(cv::Mat& dst_image, int offset_x, int offset_y) {
    if (dst_image.empty()) return success();
    const Region region{dst_image, {offset_x, offset_y}};
    if (const auto misfit = region.misfit(size(), {"dst_image", "width_", "height_"}))
        return invalidParam(*misfit);
    return memory_.read(dst_image, region.within(directRows()));
}

}  // namespace qorm
