#include "image/vulkan/vulkan_shader.h"

#include "image/vulkan/vulkan_utils.h"

namespace qorm::VulkanShader {

Status CreateShaderModuleFromSpv(VkDevice device, const std::uint32_t* code, std::uint32_t word_count,
                                 VkShaderModule* shader_module) {
    const VkShaderModuleCreateInfo info{.sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO,
                                        .codeSize = word_count * sizeof(std::uint32_t),
                                        .pCode = code};
    QORM_TRY_VULKAN(vk.vkCreateShaderModule(device, &info, nullptr, shader_module),
                    "vkCreateShaderModule failed");
    return success();
}

}  // namespace qorm::VulkanShader
