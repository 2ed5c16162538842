#pragma once

#include <map>
#include <vector>

#include <gtest/gtest.h>

#include "image/vulkan/vulkan_device.h"
#include "platform/system/foreign_leaks.h"

/// EXPECT_OK(texture.Upload(image)); shows the status when it is a failure.
#define EXPECT_OK(step) EXPECT_EQ((step).ToString(), "0:ok ")
#define ASSERT_OK(step) ASSERT_EQ((step).ToString(), "0:ok ")

/// While it lives, the default Vulkan device runs under the validation layer, which also checks the barriers,
/// and each of its warnings and errors fails the test. Everything made on the device must be gone before it
/// is. What the test puts into the slots of `qorm::vk` is taken out again at the end.
class ValidatedVulkan {
public:
    ValidatedVulkan() {
        qorm::VulkanDevice::ReleaseDefaultDevice();
        EXPECT_EQ(qorm::InitVulkanRuntime(), 0);
        real = qorm::vk;
        qorm::vk.vkCreateInstance = createInstance;
        qorm::vk.vkDestroyInstance = destroyInstance;
    }
    ~ValidatedVulkan() {
        qorm::VulkanDevice::ReleaseDefaultDevice();
        EXPECT_TRUE(messengers_.empty()) << "somebody still holds a device";
        qorm::vk = real;
    }
    ValidatedVulkan(const ValidatedVulkan&) = delete;
    ValidatedVulkan& operator=(const ValidatedVulkan&) = delete;

    /// The loader's own commands, for a replacement that passes a call on.
    static inline qorm::VulkanCommands real;

private:
    static VkBool32 fail(VkDebugUtilsMessageSeverityFlagBitsEXT /*severity*/,
                         VkDebugUtilsMessageTypeFlagsEXT /*type*/,
                         const VkDebugUtilsMessengerCallbackDataEXT* message, void* /*context*/) {
        ADD_FAILURE() << message->pMessage;
        return VK_FALSE;
    }

    static VkResult createInstance(const VkInstanceCreateInfo* asked, const VkAllocationCallbacks* allocator,
                                   VkInstance* instance) {
        const char* const layer = "VK_LAYER_KHRONOS_validation";
        std::vector extensions(asked->ppEnabledExtensionNames,
                               asked->ppEnabledExtensionNames + asked->enabledExtensionCount);
        extensions.insert(extensions.end(),
                          {VK_EXT_DEBUG_UTILS_EXTENSION_NAME, VK_EXT_VALIDATION_FEATURES_EXTENSION_NAME});
        const VkValidationFeatureEnableEXT barriers =
            VK_VALIDATION_FEATURE_ENABLE_SYNCHRONIZATION_VALIDATION_EXT;
        const VkValidationFeaturesEXT features{.sType = VK_STRUCTURE_TYPE_VALIDATION_FEATURES_EXT,
                                               .enabledValidationFeatureCount = 1,
                                               .pEnabledValidationFeatures = &barriers};
        VkInstanceCreateInfo info = *asked;
        info.pNext = &features;
        info.enabledLayerCount = 1;
        info.ppEnabledLayerNames = &layer;
        info.enabledExtensionCount = static_cast<std::uint32_t>(extensions.size());
        info.ppEnabledExtensionNames = extensions.data();
        if (const VkResult result = real.vkCreateInstance(&info, allocator, instance); result != VK_SUCCESS)
            return result;

        const VkDebugUtilsMessengerCreateInfoEXT messenger{
            .sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_MESSENGER_CREATE_INFO_EXT,
            .messageSeverity = VK_DEBUG_UTILS_MESSAGE_SEVERITY_WARNING_BIT_EXT |
                               VK_DEBUG_UTILS_MESSAGE_SEVERITY_ERROR_BIT_EXT,
            .messageType = VK_DEBUG_UTILS_MESSAGE_TYPE_VALIDATION_BIT_EXT |
                           VK_DEBUG_UTILS_MESSAGE_TYPE_PERFORMANCE_BIT_EXT,
            .pfnUserCallback = fail};
        const auto create = reinterpret_cast<PFN_vkCreateDebugUtilsMessengerEXT>(
            real.vkGetInstanceProcAddr(*instance, "vkCreateDebugUtilsMessengerEXT"));
        return create(*instance, &messenger, nullptr, &messengers_[*instance]);
    }

    static void destroyInstance(VkInstance instance, const VkAllocationCallbacks* allocator) {
        const auto destroy = reinterpret_cast<PFN_vkDestroyDebugUtilsMessengerEXT>(
            real.vkGetInstanceProcAddr(instance, "vkDestroyDebugUtilsMessengerEXT"));
        destroy(instance, messengers_.extract(instance).mapped(), nullptr);
        real.vkDestroyInstance(instance, allocator);
    }

    platform::ForeignLeaks
        ofTheLayer_;  ///< It loses memory of its own, but tells of each Vulkan object that is left.
    static inline std::map<VkInstance, VkDebugUtilsMessengerEXT> messengers_;
};
