/*
 * Builds a compute pipeline from SPIR-V together with the one descriptor set that holds its
 * resources. The setters only collect bindings and a push constant range; Create then makes the
 * shader module, the layouts, the pipeline, the pool and the set, in that order. The layout, the
 * pool and the descriptor writes are all derived from bindings_, so these have to be complete
 * before Create. Later a resource can be exchanged under the same binding number, followed by
 * UpdateDescriptorSets.
 */
#include "image/vulkan/vulkan_compute_pipeline.h"

#include <algorithm>

#include "image/vulkan/vulkan_shader.h"
#include "image/vulkan/vulkan_utils.h"

namespace qorm {
namespace {

template <class List>
std::uint32_t countOf(const List& list) {
    return static_cast<std::uint32_t>(std::size(list));
}

// The overloads let one visitor serve every kind of resource: the type of the info picks the field
// that Vulkan reads. Only the address is stored, so the info must outlive the
// vkUpdateDescriptorSets call.
void pointAt(VkWriteDescriptorSet& write, const VkDescriptorImageInfo& info) {
    write.pImageInfo = &info;
}

void pointAt(VkWriteDescriptorSet& write, const VkDescriptorBufferInfo& info) {
    write.pBufferInfo = &info;
}

}  // namespace

// Asks the resource each time instead of keeping a copy. The type must therefore not change after
// Create, or new writes would no longer match the layout.
VkDescriptorType VulkanComputePipeline::BindingEntry::type() const {
    return std::visit([](const auto& bound) { return bound->descriptorType(); }, resource);
}

// Null handles are skipped, which also clears up after a Create that stopped halfway. The set is
// freed before its pool. No submitted work may still use the pipeline.
VulkanComputePipeline::~VulkanComputePipeline() {
    const VkDevice device = device_->handle();
    if (pipeline_) vk.vkDestroyPipeline(device, pipeline_, nullptr);
    if (pipeline_layout_) vk.vkDestroyPipelineLayout(device, pipeline_layout_, nullptr);
    if (descriptor_set_layout_) vk.vkDestroyDescriptorSetLayout(device, descriptor_set_layout_, nullptr);
    if (descriptor_set_) vk.vkFreeDescriptorSets(device, descriptor_pool_, 1, &descriptor_set_);
    if (descriptor_pool_) vk.vkDestroyDescriptorPool(device, descriptor_pool_, nullptr);
    if (shader_module_) vk.vkDestroyShaderModule(device, shader_module_, nullptr);
}

void VulkanComputePipeline::bind(BindingEntry entry) {
    // A binding number occurs once at most. Setting 1 again in 0, 1, 2 leaves the order 0, 2, 1,
    // which does no harm because each entry carries its own number.
    std::erase_if(bindings_, [&](const BindingEntry& bound) { return bound.binding == entry.binding; });
    bindings_.push_back(std::move(entry));
}

void VulkanComputePipeline::SetTexture(std::int32_t binding, std::shared_ptr<VulkanTexture> texture) {
    bind({static_cast<std::uint32_t>(binding), std::move(texture)});
}

void VulkanComputePipeline::SetImage(std::int32_t binding, std::shared_ptr<VulkanTexture> texture,
                                     VkDescriptorType descriptor_type) {
    // The type is stored in the texture itself, so it holds for every pipeline that binds this
    // texture, not just for this binding. It has to be set before the pointer is moved away.
    texture->setDescriptorType(descriptor_type);
    SetTexture(binding, std::move(texture));
}

void VulkanComputePipeline::SetBuffer(std::int32_t binding, std::shared_ptr<VulkanBuffer> buffer) {
    bind({static_cast<std::uint32_t>(binding), std::move(buffer)});
}

void VulkanComputePipeline::SetSampler(std::int32_t binding, std::shared_ptr<VulkanSampler> sampler) {
    bind({static_cast<std::uint32_t>(binding), std::move(sampler)});
}

Status VulkanComputePipeline::SetPushConstantRange(std::uint32_t size, std::uint32_t offset) {
    // Read when Create builds the pipeline layout, so a later call has no effect on the pipeline.
    // A size of 0 means no push constants.
    push_constant_range_ = {.stageFlags = VK_SHADER_STAGE_COMPUTE_BIT, .offset = offset, .size = size};
    return success();
}

Status VulkanComputePipeline::Create(const std::uint32_t* spv_code, std::uint32_t spv_size) {
    if (!spv_code) return invalidParam("nullptr == spv_code");
    if (spv_size == 0) return invalidParam("0 == spv_size");
    // The module marks the object as used. If a later step of Create fails, a second call ends
    // here too, and a new object is needed.
    if (shader_module_) return Status(Status::kException, "resources is allocated");
    // spv_size counts bytes, while SPIR-V consists of 32-bit words: 1024 bytes are passed on as
    // 256.
    QORM_TRY(VulkanShader::CreateShaderModuleFromSpv(device_->handle(), spv_code,
                                                     spv_size / sizeof(std::uint32_t), &shader_module_));
    QORM_TRY(CreatePipeline());
    QORM_TRY(CreateDescriptorSet());
    return success();
}

// One binding whose type the device cannot update after binding turns the feature off for the
// whole set. The set layout and the pool both ask here and must get the same answer, so neither
// update_after_bind nor the bindings may change between the two steps.
bool VulkanComputePipeline::updatesAfterBind() const {
    std::uint32_t major = 0, minor = 0, patch = 0;
    device_->GetDriverVersion(major, minor, patch);
    const auto allowed = [this](const BindingEntry& entry) {
        return device_->canUpdateAfterBind(entry.type());
    };
    return update_after_bind && major >= 1 && minor >= 2 && std::ranges::all_of(bindings_, allowed);
}

Status VulkanComputePipeline::createSetLayout() {
    std::vector<VkDescriptorSetLayoutBinding> bindings;
    for (const BindingEntry& entry : bindings_) {
        bindings.push_back({.binding = entry.binding,
                            .descriptorType = entry.type(),
                            .descriptorCount = 1,
                            .stageFlags = VK_SHADER_STAGE_COMPUTE_BIT});
    }
    VkDescriptorSetLayoutCreateInfo info{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO,
                                         .bindingCount = countOf(bindings),
                                         .pBindings = bindings.data()};
    // One flag for each binding, in the order of the bindings. The list and the struct that points
    // to it are declared outside the condition below so that they still exist when the layout is
    // created.
    const std::vector<VkDescriptorBindingFlags> flags(bindings.size(),
                                                      VK_DESCRIPTOR_BINDING_UPDATE_AFTER_BIND_BIT);
    const VkDescriptorSetLayoutBindingFlagsCreateInfo bindingFlags{
        .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_BINDING_FLAGS_CREATE_INFO,
        .bindingCount = countOf(flags),
        .pBindingFlags = flags.data()};
    // The flags of the bindings and the bit of the layout belong together, and Vulkan then accepts
    // the layout only with a pool that has the matching bit, which CreateDescriptorSet sets.
    if (updatesAfterBind()) {
        info.pNext = &bindingFlags;
        info.flags = VK_DESCRIPTOR_SET_LAYOUT_CREATE_UPDATE_AFTER_BIND_POOL_BIT;
    }
    QORM_TRY_VULKAN(
        vk.vkCreateDescriptorSetLayout(device_->handle(), &info, nullptr, &descriptor_set_layout_),
        "vkCreateDescriptorSetLayout failed!");
    return success();
}

Status VulkanComputePipeline::createPipelineLayout() {
    // Vulkan does not allow a push constant range of size 0, so the count drops to 0 and the
    // pointer is ignored.
    const VkPipelineLayoutCreateInfo info{.sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO,
                                          .setLayoutCount = 1,
                                          .pSetLayouts = &descriptor_set_layout_,
                                          .pushConstantRangeCount = push_constant_range_.size == 0 ? 0U : 1U,
                                          .pPushConstantRanges = &push_constant_range_};
    QORM_TRY_VULKAN(vk.vkCreatePipelineLayout(device_->handle(), &info, nullptr, &pipeline_layout_),
                    "vkCreatePipelineLayout failed!");
    return success();
}

Status VulkanComputePipeline::CreatePipeline() {
    if (Status status = createSetLayout(); !status.ok()) return status;
    if (Status status = createPipelineLayout(); !status.ok()) return status;

    // Constants 1, 2 and 3 take the 4-byte values at offsets 0, 4 and 8, so a local size of 16 by
    // 8 reaches the shader as 16, 8 and 1. It takes effect only if the shader declares its work
    // group size by these constant numbers. VulkanCommandBuffer::Dispatch divides by the same
    // local sizes, so a shader with another size would cover the wrong area.
    const std::uint32_t groupSize[] = {local_size_x, local_size_y, 1};
    const VkSpecializationMapEntry constants[] = {{.constantID = 1, .offset = 0, .size = 4},
                                                  {.constantID = 2, .offset = 4, .size = 4},
                                                  {.constantID = 3, .offset = 8, .size = 4}};
    const VkSpecializationInfo specialization{.mapEntryCount = countOf(constants),
                                              .pMapEntries = constants,
                                              .dataSize = sizeof groupSize,
                                              .pData = groupSize};
    // If either size is 0 the shader keeps its own values. Such a pipeline can be created and
    // bound, but VulkanCommandBuffer::Dispatch refuses it.
    const bool specialized = local_size_x != 0 && local_size_y != 0;
    const VkComputePipelineCreateInfo info{
        .sType = VK_STRUCTURE_TYPE_COMPUTE_PIPELINE_CREATE_INFO,
        .stage = {.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
                  .stage = VK_SHADER_STAGE_COMPUTE_BIT,
                  .module = shader_module_,
                  .pName = "main",
                  .pSpecializationInfo = specialized ? &specialization : nullptr},
        .layout = pipeline_layout_};
    QORM_TRY_VULKAN(
        vk.vkCreateComputePipelines(device_->handle(), VK_NULL_HANDLE, 1, &info, nullptr, &pipeline_),
        "vkCreateComputePipelines failed!");
    return success();
}

Status VulkanComputePipeline::CreateDescriptorSet() {
    // One entry for each binding, even if types repeat: Vulkan adds up the entries of the same
    // type, so two storage images simply give room for two.
    std::vector<VkDescriptorPoolSize> sizes;
    for (const BindingEntry& entry : bindings_)
        sizes.push_back({.type = entry.type(), .descriptorCount = 1});
    // The pool serves this one set. Its free flag is what permits the destructor to free the set
    // individually.
    VkDescriptorPoolCreateInfo pool{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
                                    .flags = VK_DESCRIPTOR_POOL_CREATE_FREE_DESCRIPTOR_SET_BIT,
                                    .maxSets = 1,
                                    .poolSizeCount = countOf(sizes),
                                    .pPoolSizes = sizes.data()};
    if (updatesAfterBind()) pool.flags |= VK_DESCRIPTOR_POOL_CREATE_UPDATE_AFTER_BIND_BIT;
    QORM_TRY_VULKAN(vk.vkCreateDescriptorPool(device_->handle(), &pool, nullptr, &descriptor_pool_),
                    "vkCreateDescriptorPool failed!");

    const VkDescriptorSetAllocateInfo set{.sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO,
                                          .descriptorPool = descriptor_pool_,
                                          .descriptorSetCount = 1,
                                          .pSetLayouts = &descriptor_set_layout_};
    QORM_TRY_VULKAN(vk.vkAllocateDescriptorSets(device_->handle(), &set, &descriptor_set_),
                    "vkAllocateDescriptorSets failed!");
    return UpdateDescriptorSets();
}

// Writes all bindings anew, not just the changed ones. Unless updates after binding are in force,
// call it only while no recorded or submitted command buffer uses the set: the update makes such a
// recording invalid. A binding number that was unknown at Create has no place in the layout and
// cannot be added here.
Status VulkanComputePipeline::UpdateDescriptorSets() {
    if (!descriptor_set_) return success();  // Create writes the descriptors.
    std::vector<VkWriteDescriptorSet> writes;
    writes.reserve(bindings_.size());
    for (const BindingEntry& entry : bindings_) {
        VkWriteDescriptorSet write{.sType = VK_STRUCTURE_TYPE_WRITE_DESCRIPTOR_SET,
                                   .dstSet = descriptor_set_,
                                   .dstBinding = entry.binding,
                                   .descriptorCount = 1,
                                   .descriptorType = entry.type()};
        // A buffer's info goes to pBufferInfo, an image's or sampler's to pImageInfo. The pointer
        // leads into the resource, not into this loop's variables, so copying the write into the
        // list keeps it valid.
        std::visit([&](const auto& bound) { pointAt(write, bound->descriptorInfo()); }, entry.resource);
        writes.push_back(write);
    }
    vk.vkUpdateDescriptorSets(device_->handle(), countOf(writes), writes.data(), 0, nullptr);
    return success();
}

}  // namespace qorm
