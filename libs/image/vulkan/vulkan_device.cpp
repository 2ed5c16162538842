/*
 * Brings Vulkan up for compute work and answers later questions about the GPU from stored copies.
 * A device passes through CreateInstance, PickPhysicalDevice and CreateLogicalDevice in that
 * order, since each step uses handles or properties that the one before it stored. Extensions are
 * wishes: those that aren't offered are logged and left out, and the features are then fitted to
 * what is there. DefaultDevice runs the steps under a mutex and shares the result; whoever
 * constructs a device directly has to run them.
 */
#include "image/vulkan/vulkan_device.h"

#include <algorithm>
#include <cstdlib>
#include <set>
#include <stdexcept>

#include "image/vulkan/vulkan_utils.h"
#include "platform/system/foreign_leaks.h"

namespace qorm {
namespace {

using ExtensionNames = std::set<std::string_view>;
using vulkan_utils::DeviceTypeName;

// The PCI vendor ID as Vulkan reports it. It affects both the extensions that are asked for and
// the way the driver's version is unpacked.
constexpr std::uint32_t kNvidia = 0x10DE;

// Held while the device is being made too, so two threads that ask at once get one device and the
// second waits for it.
std::mutex defaultDeviceMutex;
std::shared_ptr<VulkanDevice> defaultDevice;

// The first name also brings vkGetPhysicalDeviceFeatures2KHR, which chooseFeatures looks up.
// Without it no descriptor indexing feature gets enabled.
ExtensionNames instanceExtensions() {
    return {"VK_KHR_get_physical_device_properties2", "VK_KHR_external_memory_capabilities",
            "VK_NV_external_memory_capabilities", "VK_KHR_external_semaphore_capabilities"};
}

// Names for Windows (win32) and for other systems (fd) stand side by side. A driver lists those of
// its own platform and takeOffered leaves the others out, so some of them are logged as missing on
// a healthy machine.
ExtensionNames deviceExtensions(std::uint32_t vendor) {
    ExtensionNames names{
        "VK_KHR_get_memory_requirements2", "VK_KHR_bind_memory2",         "VK_KHR_external_memory",
        "VK_KHR_external_semaphore",       "VK_KHR_dedicated_allocation", "VK_KHR_external_semaphore_fd",
        "VK_KHR_sampler_ycbcr_conversion", "VK_EXT_descriptor_indexing",  "VK_KHR_external_semaphore_win32",
        "VK_KHR_external_memory_win32",    "VK_NV_external_memory_win32"};
    // Without this name CreateLogicalDevice skips the attempt with high priority, so an NVIDIA
    // device is requested once, at the default priority.
    if (vendor != kNvidia) names.insert(VK_EXT_GLOBAL_PRIORITY_EXTENSION_NAME);
    return names;
}

/// `enumerate(count, records)` is one of Vulkan's two calls that list extensions.
template <class Enumerate>
std::vector<VkExtensionProperties> offeredExtensions(Enumerate enumerate) {
    std::vector<VkExtensionProperties> offered;
    VkResult result = VK_INCOMPLETE;
    // The list can grow between the call that counts and the call that fills. Vulkan then answers
    // VK_INCOMPLETE and both calls are repeated. An error ends the loop with an empty list, which
    // callers treat like a driver without extensions.
    while (result == VK_INCOMPLETE) {
        std::uint32_t count = 0;
        if (enumerate(&count, nullptr) != VK_SUCCESS) return {};
        offered.resize(count);
        result = enumerate(&count, offered.data());
        // The second call writes back how many records it filled: with 12 counted and 11 filled,
        // the list is cut to 11.
        offered.resize(result == VK_SUCCESS ? count : 0);
    }
    return offered;
}

/// The wanted extensions that are offered, as pointers into `offered`. They are taken out of `wanted`, which
/// is left with the missing ones.
std::vector<const char*> takeOffered(const std::vector<VkExtensionProperties>& offered,
                                     ExtensionNames& wanted) {
    // Erasing is also the test. It returns 1 for a wanted name and 0 for any other, and 0 again
    // for a name that the list repeats, so nothing is enabled twice.
    std::vector<const char*> enabled;
    for (const VkExtensionProperties& extension : offered)
        if (wanted.erase(extension.extensionName) != 0) enabled.push_back(extension.extensionName);
    return enabled;
}

// Compares text and not addresses, because the value searched for is a string_view.
bool contains(const std::vector<const char*>& extensions, std::string_view name) {
    return std::find(extensions.begin(), extensions.end(), name) != extensions.end();
}

// vkEnumerateInstanceVersion came with Vulkan 1.1. A loader that doesn't know it is a 1.0 loader,
// and the starting value stands.
std::uint32_t loaderVersion() {
    std::uint32_t version = VK_API_VERSION_1_0;
    const auto ask = reinterpret_cast<PFN_vkEnumerateInstanceVersion>(
        vk.vkGetInstanceProcAddr(VK_NULL_HANDLE, "vkEnumerateInstanceVersion"));
    if (ask) ask(&version);
    return version;
}

// The major number sits above bit 22, the minor takes 10 bits and the patch the low 12. So
// 4206842, which is (1 << 22) + (3 << 12) + 250, gives "1.3.250".
std::string versionText(std::uint32_t version) {
    return qelog::StringPrintf("%u.%u.%u", version >> 22, (version >> 12) & 0x3FF, version & 0xFFF);
}

std::string driverVersionText(const VkPhysicalDeviceProperties& properties) {
    const std::uint32_t version = properties.driverVersion;
    if (properties.vendorID != kNvidia) return versionText(version);
    return qelog::StringPrintf("%u.%u.%u.%u", version >> 22, (version >> 14) & 0xFF, (version >> 6) & 0xFF,
                               version & 0x3F);
}

/// A physical device, as far as the choice among them needs it.
struct Candidate {
    explicit Candidate(VkPhysicalDevice device) {
        vk.vkGetPhysicalDeviceProperties(device, &properties);
        vk.vkGetPhysicalDeviceMemoryProperties(device, &memory);
        // Counts just the heaps that are local to the device: with 8 GB on the card and 16 GB of
        // host memory, localBytes is 8 GB.
        for (std::uint32_t i = 0; i < memory.memoryHeapCount; ++i) {
            const VkMemoryHeap& heap = memory.memoryHeaps[i];
            if (heap.flags & VK_MEMORY_HEAP_DEVICE_LOCAL_BIT) localBytes += heap.size;
        }
    }

    // Between devices of the same type more local memory wins, and a tie keeps the earlier one.
    // Between different types only a discrete GPU displaces the choice, so of an integrated and a
    // virtual GPU the one listed first stays. Once a discrete GPU is chosen, only a discrete one
    // with more memory replaces it.
    [[nodiscard]] bool replaces(const Candidate& chosen) const {
        if (properties.deviceType == chosen.properties.deviceType) return localBytes > chosen.localBytes;
        return properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU;
    }

    void log(std::size_t index) const {
        LOG_I() << "device " << index << " : " << properties.deviceName
                << " type: " << DeviceTypeName(properties.deviceType);
        LOG_I() << "API version: " << versionText(properties.apiVersion)
                << " driver version:" << driverVersionText(properties) << " vendorID:" << properties.vendorID
                << " deviceID:" << properties.deviceID;
        LOG_I() << "Memory heap size: " << (localBytes >> 20) << " MB";
    }

    // Kept whole, because PickPhysicalDevice copies the winner's records into the device instead
    // of asking the driver again.
    VkPhysicalDeviceProperties properties{};
    VkPhysicalDeviceMemoryProperties memory{};
    VkDeviceSize localBytes = 0;
};

std::shared_ptr<VulkanDevice> createReadyDevice() {
    const platform::ForeignLeaks ofDrivers{};
    // The constructor reports failure by throwing, the steps by a Status, and both end as an empty
    // pointer. The && stops at the first step that fails, and the partly built device is destroyed
    // on return. Exceptions of other kinds, such as std::bad_alloc, pass on to the caller.
    try {
        auto device = std::make_shared<VulkanDevice>();
        const bool ready = device->CreateInstance().ok() && device->PickPhysicalDevice().ok() &&
                           device->CreateLogicalDevice().ok();
        return ready ? device : nullptr;
    } catch (const std::runtime_error&) {
        return nullptr;
    }
}

}  // namespace

std::shared_ptr<VulkanDevice> VulkanDevice::DefaultDevice() {
    const std::lock_guard lock(defaultDeviceMutex);
    // A failure leaves the pointer empty and registers nothing for exit. If a device is made again
    // after a release, the handler is registered once more, and its extra run resets an empty
    // pointer, which does nothing.
    if (!defaultDevice) {
        defaultDevice = createReadyDevice();
        // At exit the device must go before the static objects of the driver that has just been loaded.
        if (defaultDevice) std::atexit(ReleaseDefaultDevice);
    }
    return defaultDevice;
}

// While others still hold the old device, DefaultDevice can already make a new one, so two may
// exist for a time.
void VulkanDevice::ReleaseDefaultDevice() {
    const std::lock_guard lock(defaultDeviceMutex);
    defaultDevice.reset();
}

VulkanDevice::VulkanDevice() {
    // Zero means success. Otherwise the constructor throws, and the destructor, which also calls
    // through `vk`, doesn't run.
    if (InitVulkanRuntime() == 0) return;
    logFailure("vulkan runtime init fail");
    throw std::runtime_error("vulkan runtime init fail");
}

// Vulkan requires the device to go before its instance. Both handles start as null, so an object
// that stopped at any of the steps can be destroyed.
VulkanDevice::~VulkanDevice() {
    if (device_) vk.vkDestroyDevice(device_, nullptr);
    if (instance_) vk.vkDestroyInstance(instance_, nullptr);
}

Status VulkanDevice::CreateInstance() {
    const VkApplicationInfo application{.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO,
                                        .pApplicationName = kModuleName,
                                        .applicationVersion = 1,
                                        .pEngineName = "no engine",
                                        .engineVersion = 1,
                                        .apiVersion = loaderVersion()};
    LOG_I() << "Vulkan instance api version:" << versionText(application.apiVersion);

    // The null layer name asks for what the Vulkan implementation itself offers, not for the
    // extensions of a named layer.
    const auto offered = offeredExtensions([](std::uint32_t* count, VkExtensionProperties* records) {
        return vk.vkEnumerateInstanceExtensionProperties(nullptr, count, records);
    });
    ExtensionNames missing = instanceExtensions();
    const std::vector<const char*> enabled = takeOffered(offered, missing);
    for (const std::string_view name : missing)
        LOG_I() << "instance not support extension: " << name;

    // `enabled` holds pointers into `offered`, so both must stay unchanged until vkCreateInstance
    // returns.
    const VkInstanceCreateInfo info{.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
                                    .pApplicationInfo = &application,
                                    .enabledExtensionCount = static_cast<std::uint32_t>(enabled.size()),
                                    .ppEnabledExtensionNames = enabled.data()};
    QORM_TRY_VULKAN(vk.vkCreateInstance(&info, nullptr, &instance_), "vkCreateInstance failed!");
    return success();
}

Status VulkanDevice::PickPhysicalDevice() {
    constexpr const char* kNotListed = "Could not enumerate device count";
    std::uint32_t count = 0;
    QORM_TRY_VULKAN(vk.vkEnumeratePhysicalDevices(instance_, &count, nullptr), kNotListed);
    // Vulkan reports a machine without devices as a success with a count of 0. The loop below
    // needs at least one entry, since it starts with index 0 as the choice.
    if (count == 0) {
        LOG_I() << "no vulkan physical device";
        return Status(Status::kVulkanError, "num_GPUs < 1");
    }
    std::vector<VkPhysicalDevice> devices(count);
    QORM_TRY_VULKAN(vk.vkEnumeratePhysicalDevices(instance_, &count, devices.data()), kNotListed);

    LOG_I() << "-------vulkan physical device info--------";
    LOG_I() << "device count:" << count;
    // The second call may have lowered `count`, so only that many handles are valid.
    const std::vector<Candidate> candidates(devices.begin(), devices.begin() + count);
    std::size_t chosen = 0;
    // At i = 0 the first device is compared with itself, which changes nothing. Given an
    // integrated GPU and then discrete ones with 8 GB and 12 GB, `chosen` goes 0, 1, 2.
    for (std::size_t i = 0; i < candidates.size(); ++i) {
        candidates[i].log(i);
        if (candidates[i].replaces(candidates[chosen])) chosen = i;
    }
    // Later code relies on these copies: CreateLogicalDevice takes the vendor from properties_,
    // and FindMemoryType searches memory_properties_.
    physical_device_ = devices[chosen];
    properties_ = candidates[chosen].properties;
    memory_properties_ = candidates[chosen].memory;
    logChosenDevice(chosen);
    return success();
}

void VulkanDevice::logChosenDevice(std::size_t index) const {
    const VkPhysicalDeviceLimits& limits = properties_.limits;
    LOG_I() << "device index                      : " << index;
    LOG_I() << "device name                       : " << properties_.deviceName;
    LOG_I() << "device type                       : " << DeviceTypeName(properties_.deviceType);
    LOG_I() << "vendor ID                         : " << properties_.vendorID;
    LOG_I() << "device ID                         : " << properties_.deviceID;
    LOG_I() << "driver version                    : " << driverVersionText(properties_);
    LOG_I() << "API version                       : " << versionText(properties_.apiVersion);
    LOG_I() << "max push constan size             : " << limits.maxPushConstantsSize << " B";
    LOG_I() << "max uniform buffer size           : " << limits.maxUniformBufferRange << " B";
    LOG_I() << "max texel buffer elements         : " << limits.maxTexelBufferElements;
    LOG_I() << "max compute work group Invocations: " << limits.maxComputeWorkGroupInvocations;
}

Status VulkanDevice::CreateLogicalDevice() {
    const int family = FindQueue(VK_QUEUE_COMPUTE_BIT);
    if (family < 0) {
        logFailure("cann't find compute queue");
        return Status(Status::kVulkanError, "cann't find compute queue");
    }
    // Has to be set before createDevice, which requests its queues from this family. The cast is
    // valid because -1 was turned away above.
    queue_family_index_ = static_cast<std::uint32_t>(family);

    const auto offered = offeredExtensions([this](std::uint32_t* count, VkExtensionProperties* records) {
        return vk.vkEnumerateDeviceExtensionProperties(physical_device_, nullptr, count, records);
    });
    ExtensionNames missing = deviceExtensions(properties_.vendorID);
    const std::vector<const char*> enabled = takeOffered(offered, missing);
    for (const std::string_view name : missing)
        LOG_W() << "device not support extension: " << name;
    // Must come before createDevice, which passes on features_ and indexingFeatures_ as they are
    // left here.
    chooseFeatures(contains(enabled, VK_EXT_DESCRIPTOR_INDEXING_EXTENSION_NAME));

    // Many drivers offer the high priority and then refuse it to a program without privileges.
    const bool offersPriority = contains(enabled, VK_EXT_GLOBAL_PRIORITY_EXTENSION_NAME);
    // Any failure of the first attempt leads to the second, which keeps the same extensions and
    // drops just the priority request. Only the second attempt's error reaches the caller.
    if (!offersPriority || createDevice(enabled, true) != VK_SUCCESS)
        QORM_TRY_VULKAN(createDevice(enabled, false), "Could not create a Vulkan device");

    // Queues are created and destroyed along with the device, so the destructor has nothing to
    // free for them.
    queues_.resize(queue_count_);
    for (std::uint32_t i = 0; i < queue_count_; ++i)
        vk.vkGetDeviceQueue(device_, queue_family_index_, i, &queues_[i]);
    return success();
}

/// Of what samplers, shaders and pipelines can use, all that the GPU offers.
void VulkanDevice::chooseFeatures(bool descriptorIndexing) {
    // vkCreateDevice fails when asked for a feature that the GPU lacks, so each wish is tied to
    // what is offered.
    VkPhysicalDeviceFeatures offered{};
    vk.vkGetPhysicalDeviceFeatures(physical_device_, &offered);
    // With anisotropy Mesa's software driver smears even a sample that is taken at a pixel's centre.
    features_.samplerAnisotropy =
        offered.samplerAnisotropy && properties_.deviceType != VK_PHYSICAL_DEVICE_TYPE_CPU;
    features_.shaderStorageImageExtendedFormats = offered.shaderStorageImageExtendedFormats;
    features_.shaderStorageImageWriteWithoutFormat = offered.shaderStorageImageWriteWithoutFormat;

    const auto askFeatures = reinterpret_cast<PFN_vkGetPhysicalDeviceFeatures2KHR>(
        vk.vkGetInstanceProcAddr(instance_, "vkGetPhysicalDeviceFeatures2KHR"));
    // Returning here leaves sType at 0, by which createDevice knows to keep the structure out of
    // its chain.
    if (!descriptorIndexing || !askFeatures) return;
    indexingFeatures_.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_DESCRIPTOR_INDEXING_FEATURES;
    // The driver fills indexingFeatures_ through the chain. The same structure later goes to
    // vkCreateDevice, so all that it reports as offered gets enabled, and canUpdateAfterBind can
    // answer from it.
    VkPhysicalDeviceFeatures2 chain{.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2,
                                    .pNext = &indexingFeatures_};
    askFeatures(physical_device_, &chain);
}

VkResult VulkanDevice::createDevice(const std::vector<const char*>& extensions, bool highPriority) {
    const VkDeviceQueueGlobalPriorityCreateInfoEXT globalPriority{
        .sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_GLOBAL_PRIORITY_CREATE_INFO_EXT,
        .globalPriority = VK_QUEUE_GLOBAL_PRIORITY_HIGH_EXT};
    const std::vector<float> priorities(queue_count_, 1.0F);
    const VkDeviceQueueCreateInfo queues{.sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
                                         .pNext = highPriority ? &globalPriority : nullptr,
                                         .queueFamilyIndex = queue_family_index_,
                                         .queueCount = queue_count_,
                                         .pQueuePriorities = priorities.data()};
    // The core features go through pEnabledFeatures, so the chain carries the indexing structure
    // alone. Vulkan doesn't allow a VkPhysicalDeviceFeatures2 in the chain beside that pointer.
    const VkDeviceCreateInfo info{.sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
                                  .pNext = indexingFeatures_.sType ? &indexingFeatures_ : nullptr,
                                  .queueCreateInfoCount = 1,
                                  .pQueueCreateInfos = &queues,
                                  .enabledExtensionCount = static_cast<std::uint32_t>(extensions.size()),
                                  .ppEnabledExtensionNames = extensions.data(),
                                  .pEnabledFeatures = &features_};
    return vk.vkCreateDevice(physical_device_, &info, nullptr, &device_);
}

int VulkanDevice::FindQueue(VkQueueFlags flags) const {
    std::uint32_t count = 0;
    vk.vkGetPhysicalDeviceQueueFamilyProperties(physical_device_, &count, nullptr);
    if (count == 0) {
        logFailure("no queue famaliy");
        return -1;
    }
    std::vector<VkQueueFamilyProperties> families(count);
    vk.vkGetPhysicalDeviceQueueFamilyProperties(physical_device_, &count, families.data());
    for (std::uint32_t i = 0; i < count; ++i) {
        // One shared bit is enough. Asked for compute among the families transfer, graphics with
        // compute, and compute alone, the search returns 1.
        if ((families[i].queueFlags & flags) == 0) continue;
        LOG_I() << "queue family count:" << count << " found index:" << i;
        return static_cast<int>(i);
    }
    LOG_I() << "queue family count:" << count << " cann't find queue family meet requirement";
    return -1;
}

int VulkanDevice::FindMemoryType(std::uint32_t type_bits, VkMemoryPropertyFlags flags) const {
    for (std::uint32_t i = 0; i < VK_MAX_MEMORY_TYPES; ++i) {
        // Bit i of type_bits stands for memory type i. With type_bits 0b1010, type 1 only
        // device-local and type 3 host-visible, a request for host-visible memory passes over 1
        // and returns 3. With no flags asked for, the first allowed type, 1, is returned.
        const bool allowed = (type_bits >> i) & 1;
        if (allowed && (memory_properties_.memoryTypes[i].propertyFlags & flags) == flags)
            return static_cast<int>(i);
    }
    return -1;
}

// Makes no exception for NVIDIA, unlike driverVersionText, so the two can differ: 2245656896 comes
// back as 535, 416 and 320.
void VulkanDevice::GetDriverVersion(std::uint32_t& major, std::uint32_t& minor, std::uint32_t& patch) const {
    major = VK_VERSION_MAJOR(properties_.driverVersion);
    minor = VK_VERSION_MINOR(properties_.driverVersion);
    patch = VK_VERSION_PATCH(properties_.driverVersion);
}

Status VulkanDevice::QueueSubmit(const VkSubmitInfo& submit, VkFence fence, std::size_t queue_index) {
    // Before CreateLogicalDevice has succeeded the vector is empty and every index is refused.
    if (queue_index >= queues_.size()) {
        LOG_E() << "queue id:" << queue_index << " >=  queque size:" << queues_.size();
        return Status(Status::kInvalidParam, "invalid queue id");
    }
    // Vulkan lets only one thread at a time submit to a queue. The lock covers handing the work
    // over, not its execution, whose end the fence signals.
    const std::lock_guard lock(mutex_);
    QORM_TRY_VULKAN(vk.vkQueueSubmit(queues_[queue_index], 1, &submit, fence), "vkQueueSubmit fail");
    return success();
}

bool VulkanDevice::canUpdateAfterBind(VkDescriptorType type) const {
    switch (type) {
        // Vulkan has one flag for both samplers and sampled images. Without the extension the
        // structure is all zero, so every type gets false.
        case VK_DESCRIPTOR_TYPE_SAMPLER:
        case VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE:
            return indexingFeatures_.descriptorBindingSampledImageUpdateAfterBind;
        case VK_DESCRIPTOR_TYPE_STORAGE_IMAGE:
            return indexingFeatures_.descriptorBindingStorageImageUpdateAfterBind;
        case VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER:
            return indexingFeatures_.descriptorBindingUniformBufferUpdateAfterBind;
        case VK_DESCRIPTOR_TYPE_STORAGE_BUFFER:
            return indexingFeatures_.descriptorBindingStorageBufferUpdateAfterBind;
        default:
            return false;
    }
}

}  // namespace qorm
