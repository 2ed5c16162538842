#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "image/status.h"
#include "image/vulkan/vulkan_runtime.h"

namespace qorm {

/// The instance, the chosen GPU, its logical device and the compute queue. Every other object of the layer
/// holds a reference to its device, so the device outlives them all.
class VulkanDevice {
public:
    /// The device that the process shares, made on first demand. Empty when Vulkan can't be used; the next
    /// call then tries again.
    [[nodiscard]] static std::shared_ptr<VulkanDevice> DefaultDevice();
    /// Forgets the shared device. It ends when its last holder lets go.
    static void ReleaseDefaultDevice();

    /// Throws std::runtime_error when the Vulkan loader is missing.
    VulkanDevice();
    ~VulkanDevice();
    VulkanDevice(const VulkanDevice&) = delete;
    VulkanDevice& operator=(const VulkanDevice&) = delete;

    /// The three steps that make a device, in their order.
    Status CreateInstance();
    Status PickPhysicalDevice();
    Status CreateLogicalDevice();

    /// The first queue family with any of the flags, or -1.
    [[nodiscard]] int FindQueue(VkQueueFlags flags) const;
    /// The first of the memory types in `type_bits` that has all the flags, or -1.
    [[nodiscard]] int FindMemoryType(std::uint32_t type_bits, VkMemoryPropertyFlags flags) const;
    /// The driver's version, read in Vulkan's standard layout whoever made the driver.
    void GetDriverVersion(std::uint32_t& major, std::uint32_t& minor, std::uint32_t& patch) const;

    /// May be called from any thread.
    Status QueueSubmit(const VkSubmitInfo& submit, VkFence fence, std::size_t queue_index);

    [[nodiscard]] VkDevice handle() const { return device_; }
    [[nodiscard]] const VkPhysicalDeviceProperties& properties() const { return properties_; }
    [[nodiscard]] std::uint32_t queueFamily() const { return queue_family_index_; }

    [[nodiscard]] bool hasAnisotropy() const { return features_.samplerAnisotropy; }
    /// Whether a descriptor of this type may be rewritten after its set was bound.
    [[nodiscard]] bool canUpdateAfterBind(VkDescriptorType type) const;

private:
    void logChosenDevice(std::size_t index) const;
    void chooseFeatures(bool descriptorIndexing);
    VkResult createDevice(const std::vector<const char*>& extensions, bool highPriority);

    VkInstance instance_ = VK_NULL_HANDLE;
    VkPhysicalDevice physical_device_ = VK_NULL_HANDLE;
    VkDevice device_ = VK_NULL_HANDLE;
    std::uint32_t queue_family_index_ = VK_QUEUE_FAMILY_IGNORED;
    const std::uint32_t queue_count_ = 1;
    std::vector<VkQueue> queues_;
    VkPhysicalDeviceProperties properties_{};
    VkPhysicalDeviceMemoryProperties memory_properties_{};
    VkPhysicalDeviceFeatures features_{};                            ///< Those that are enabled.
    VkPhysicalDeviceDescriptorIndexingFeatures indexingFeatures_{};  ///< All zero without the extension.
    std::mutex mutex_;                                               ///< Held during a submission.
};

}  // namespace qorm
