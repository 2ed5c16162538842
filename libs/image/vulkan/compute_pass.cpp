/*
 * Creates textures, binds them to compute kernels and records the kernels into one command buffer.
 * What a pass declares in its bindings decides the descriptor types, the barriers before its
 * dispatch and the barrier or copy after it. Each barrier names the layout that an earlier step
 * left behind, so the order of recording matters. A chain runs through begin, copies and passes,
 * end, submit and wait, and upload textures go from the host to the shaders and back within one
 * recording.
 */
#include "image/vulkan/compute_pass.h"

#include <algorithm>

#include "image/failure.h"

namespace qorm::gpu {
namespace {

using Use = Binding::Use;

constexpr std::uint32_t kGroupSide = 16;

// The host may write an image only in the general layout, so that is where upload textures rest.
constexpr ImageBarrierInfo kNewToHost{.src_stage_mask = VK_PIPELINE_STAGE_TOP_OF_PIPE_BIT,
                                      .dst_stage_mask = VK_PIPELINE_STAGE_HOST_BIT,
                                      .dst_access_mask = VK_ACCESS_HOST_WRITE_BIT,
                                      .old_layout = VK_IMAGE_LAYOUT_PREINITIALIZED,
                                      .new_layout = VK_IMAGE_LAYOUT_GENERAL};
// Makes the host's writes visible to shaders and moves the texture out of the layout that
// kNewToHost or kReadToHost left.
constexpr ImageBarrierInfo kHostToRead{.src_stage_mask = VK_PIPELINE_STAGE_HOST_BIT,
                                       .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                       .src_access_mask = VK_ACCESS_HOST_WRITE_BIT,
                                       .dst_access_mask = VK_ACCESS_SHADER_READ_BIT,
                                       .old_layout = VK_IMAGE_LAYOUT_GENERAL,
                                       .new_layout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL};
// No source access is named because the shaders only read the texture. It is enough that they
// finish before the host writes again.
constexpr ImageBarrierInfo kReadToHost{.src_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                       .dst_stage_mask = VK_PIPELINE_STAGE_HOST_BIT,
                                       .dst_access_mask = VK_ACCESS_HOST_WRITE_BIT,
                                       .old_layout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL,
                                       .new_layout = VK_IMAGE_LAYOUT_GENERAL};
// Starts from the shader-read layout, so the texture must be in it when the pass is added.
constexpr ImageBarrierInfo kCopiedToStorage{.src_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                            .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                            .dst_access_mask = VK_ACCESS_SHADER_READ_BIT,
                                            .old_layout = VK_IMAGE_LAYOUT_SHADER_READ_ONLY_OPTIMAL,
                                            .new_layout = VK_IMAGE_LAYOUT_GENERAL};
constexpr BufferBarrierInfo kHostToBufferRead{.src_stage_mask = VK_PIPELINE_STAGE_HOST_BIT,
                                              .dst_stage_mask = VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                              .src_access_mask = VK_ACCESS_HOST_WRITE_BIT,
                                              .dst_access_mask = VK_ACCESS_SHADER_READ_BIT};

// The initial layout serves as the mark of the kind: createUpload passes PREINITIALIZED,
// createStorage passes UNDEFINED.
bool isUpload(const Texture& texture) {
    return texture->initialLayout() == VK_IMAGE_LAYOUT_PREINITIALIZED;
}

bool isOutput(const Binding& binding) {
    return binding.use == Use::Write || binding.use == Use::WriteForHost || binding.use == Use::WriteLast;
}

// Linear tiling in host-visible memory lets the host address the pixels directly. The first layout
// change is submitted here on its own, so that kHostToRead finds the general layout even in the
// first chain.
Status createUpload(const Texture& texture, const Device& device, VkFormat format, cv::Size size) {
    QORM_TRY(texture->CreateTexture2D(format, size.width, size.height,
                                      VK_IMAGE_USAGE_TRANSFER_DST_BIT | VK_IMAGE_USAGE_SAMPLED_BIT,
                                      VK_IMAGE_TILING_LINEAR, VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT,
                                      VK_IMAGE_LAYOUT_PREINITIALIZED, VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE));
    VulkanCommandBuffer commands(device);
    QORM_TRY(commands.Create());
    QORM_TRY(commands.Begin());
    commands.ImageBarrier(texture, kNewToHost);
    commands.End();
    return commands.Submit(true);
}

// Usage flags add up by kind: Storage gets sampled and storage, Staged gets sampled and transfer
// destination, and Exchange gets all four.
Status createStorage(const Texture& texture, TextureKind kind, VkFormat format, cv::Size size) {
    const bool download = kind == TextureKind::Download || kind == TextureKind::Exchange;
    const bool staged = kind == TextureKind::Staged || kind == TextureKind::Exchange;
    VkImageUsageFlags usage = VK_IMAGE_USAGE_SAMPLED_BIT;
    if (kind != TextureKind::Staged) usage |= VK_IMAGE_USAGE_STORAGE_BIT;
    if (staged) usage |= VK_IMAGE_USAGE_TRANSFER_DST_BIT;
    if (download) usage |= VK_IMAGE_USAGE_TRANSFER_SRC_BIT;
    QORM_TRY(texture->CreateTexture2D(format, size.width, size.height, usage, VK_IMAGE_TILING_OPTIMAL,
                                      VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT, VK_IMAGE_LAYOUT_UNDEFINED,
                                      VK_DESCRIPTOR_TYPE_STORAGE_IMAGE));
    if (staged) texture->CreateUploadStageBuffer(VK_IMAGE_LAYOUT_UNDEFINED);
    // The copy for the host takes the image in the general layout, in which compute passes write
    // it.
    if (download) texture->CreateDownloadStageBuffer(VK_IMAGE_LAYOUT_GENERAL);
    return success();
}

// The position in the list is the binding number: reads, samplesWith, writes become 0 as a sampled
// image, 1 as a sampler and 2 as a storage image. ReadAsStorage counts as a storage image too.
void setBindings(VulkanComputePipeline& pipeline, const std::vector<Binding>& bindings) {
    for (std::int32_t number = 0; const Binding& binding : bindings) {
        if (binding.use == Use::Sample) {
            pipeline.SetSampler(number++, binding.sampler);
        } else if (binding.use == Use::ReadBuffer) {
            pipeline.SetBuffer(number++, binding.buffer);
        } else {
            pipeline.SetImage(number++, binding.texture,
                              binding.use != Use::Read ? VK_DESCRIPTOR_TYPE_STORAGE_IMAGE
                                                       : VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE);
        }
    }
}

}  // namespace

Status provideTexture(Texture& texture, const Device& device, TextureKind kind, VkFormat format,
                      cv::Size size) {
    // Only the size is compared, so one handle must keep to one kind and format. Passes bound to a
    // replaced texture still hold the old one and must be bound again.
    if (texture && texture->size() == size) return success();
    texture = std::make_shared<VulkanTexture>(device);
    Status status = kind == TextureKind::Upload ? createUpload(texture, device, format, size)
                                                : createStorage(texture, kind, format, size);
    // Without this the next call would find a half-made texture of the right size and report
    // success.
    if (!status.ok()) texture.reset();
    return status;
}

Binding reads(Texture texture) {
    return {.use = Use::Read, .texture = std::move(texture)};
}

Binding readsAsStorage(Texture texture) {
    return {.use = Use::ReadAsStorage, .texture = std::move(texture)};
}

Binding readsBuffer(Buffer buffer) {
    return {.use = Use::ReadBuffer, .buffer = std::move(buffer)};
}

Binding writes(Texture texture) {
    return {.use = Use::Write, .texture = std::move(texture)};
}

Binding writesForHost(Texture texture) {
    return {.use = Use::WriteForHost, .texture = std::move(texture)};
}

Binding writesLast(Texture texture) {
    return {.use = Use::WriteLast, .texture = std::move(texture)};
}

// The texture stays null, which prepare checks before it looks at the layout.
Binding samplesWith(Sampler sampler) {
    return {.use = Use::Sample, .sampler = std::move(sampler)};
}

Status ComputePass::bind(const Device& device, Kernel kernel, std::vector<Binding> bindings,
                         std::uint32_t constantBytes) {
    bindings_ = std::move(bindings);
    // Kernels are told apart by address alone, so each needs an array of its own that stays in
    // place. The device and constantBytes are not looked at on this path and must stay the same
    // for a kernel.
    if (pipeline_ && kernel.data() == kernel_.data()) {
        setBindings(*pipeline_, bindings_);
        return pipeline_->UpdateDescriptorSets();
    }
    kernel_ = kernel;
    // The member stays empty until creation has succeeded, so a failed bind is tried in full next
    // time, even with the same kernel.
    pipeline_.reset();
    auto pipeline = std::make_shared<VulkanComputePipeline>(device);
    pipeline->local_size_x = pipeline->local_size_y = kGroupSide;
    // The reuse path above rewrites descriptors of a pipeline that a recording may already have
    // bound, which Vulkan allows only with update-after-bind.
    pipeline->update_after_bind = true;
    // Bindings and the push constant range come before Create, as a Vulkan pipeline is created
    // against a fixed layout.
    setBindings(*pipeline, bindings_);
    QORM_TRY(pipeline->SetPushConstantRange(constantBytes, 0));
    // The kernel counts 32-bit words but the size goes in as bytes: 100 words give 400.
    QORM_TRY(pipeline->Create(kernel.data(), static_cast<std::uint32_t>(kernel.size_bytes())));
    pipeline_ = std::move(pipeline);
    return success();
}

Status PassChain::begin(const Device& device) {
    // The command buffer is made once and kept, so a chain stays with the device of its first
    // begin.
    if (!commands_) commands_.emplace(device);
    // Drops the references that kept the last recording's uploads alive, so begin belongs after
    // wait.
    lentUploads_.clear();
    QORM_TRY(commands_->Create());
    return commands_->Begin();
}

void PassChain::add(const ComputePass& pass, std::int32_t radius) {
    add(pass, std::as_bytes(std::span(&radius, 1)));
}

void PassChain::add(const ComputePass& pass, std::span<const std::byte> constants) {
    // The result of the search is used unchecked, so the pass must have at least one output. With
    // outputs of 640x480 and then 320x240, the region is 640x480.
    add(pass, constants, std::ranges::find_if(pass.bindings_, isOutput)->texture->size());
}

// The pass must have been bound successfully. All barriers are recorded before the dispatch, and
// those for later users after it.
void PassChain::add(const ComputePass& pass, std::span<const std::byte> constants, cv::Size region) {
    for (const Binding& binding : pass.bindings_)
        prepare(binding);
    commands_->BindPipeline(pass.pipeline_);
    // Vulkan does not allow a push of zero bytes.
    if (!constants.empty())
        commands_->PushConstants(constants.data(), static_cast<std::uint32_t>(constants.size()), 0);
    // The region goes in as pixels, not as a number of groups.
    commands_->Dispatch(static_cast<std::uint32_t>(region.width), static_cast<std::uint32_t>(region.height));
    for (const Binding& binding : pass.bindings_)
        finish(binding);
}

// Must be recorded before the first pass that reads the texture, since prepare adds no copy of its
// own.
void PassChain::copyIn(const Texture& texture) {
    texture->CopyFromStageBuffer(commands_->handle());
}

void PassChain::copyOut(const Texture& texture) {
    texture->CopyToStageBuffer(commands_->handle());
}

void PassChain::prepare(const Binding& binding) {
    const Texture& texture = binding.texture;
    if (isOutput(binding)) {
        commands_->ImageBarrier(texture, barriers::kDiscardToWrite);
    } else if (binding.use == Use::ReadAsStorage) {
        commands_->ImageBarrier(texture, kCopiedToStorage);
    } else if (binding.use == Use::ReadBuffer) {
        // A texture read by three passes is moved once, as a second barrier would name a layout it
        // has already left. Storage textures need nothing here, because finish made them readable
        // after their writer.
        commands_->BufferBarrier(binding.buffer, kHostToBufferRead);
    } else if (texture && isUpload(texture) && std::ranges::count(lentUploads_, texture) == 0) {
        commands_->ImageBarrier(texture, kHostToRead);
        lentUploads_.push_back(texture);
    }
}

// WriteLast gets nothing, so the caller has to record copyOut before end if the host is to read
// the texture.
void PassChain::finish(const Binding& binding) {
    if (binding.use == Use::Write) commands_->ImageBarrier(binding.texture, barriers::kWriteToRead);
    if (binding.use == Use::WriteForHost) copyOut(binding.texture);
}

void PassChain::end() {
    // Comes after the last reader and puts each upload back into the general layout, where the
    // host may write it and the next recording's kHostToRead expects it.
    for (const Texture& texture : lentUploads_)
        commands_->ImageBarrier(texture, kReadToHost);
    commands_->End();
}

// Needs a begin before it, unlike wait.
Status PassChain::submit() {
    return commands_->Submit(false);
}

Status PassChain::wait() {
    return commands_ ? commands_->Wait() : success();
}

}  // namespace qorm::gpu
