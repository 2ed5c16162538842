#pragma once

#include "image/status.h"
#include "image/vulkan/vulkan_runtime.h"

namespace qorm::VulkanShader {

/// `code` is SPIR-V. The caller destroys the module.
Status CreateShaderModuleFromSpv(VkDevice device, const std::uint32_t* code, std::uint32_t word_count,
                                 VkShaderModule* shader_module);

}  // namespace qorm::VulkanShader
