/*
 * Lists graphics devices through a Vulkan loader that is opened at run time, and makes a text by
 * which a caller can tell that an earlier list may be out of date. For the list, the commands are
 * looked up, a short-lived instance is created and each device is described before the instance
 * goes, because the device handles die with it. The text needs no Vulkan call: it is put together
 * from files, device nodes and environment variables.
 */
#include "platform/linux/system/vulkan_adapters.h"

#include <cstdlib>
#include <fstream>
#include <set>

#define VK_NO_PROTOTYPES
#include <unistd.h>
#include <vulkan/vulkan_core.h>

#include "platform/linux/system/attribute.h"
#include "platform/system/foreign_leaks.h"
#include "platform/system/shared_library.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

/// The few commands of the loader that listing the devices needs.
struct Commands {
    explicit Commands(SharedLibrary opened) : loader(std::move(opened)) {}

    // These two must stay above the commands: members are initialized in the order of their
    // declaration, and find() uses both.
    SharedLibrary loader;
    bool complete = true;

    template <class Function>
    Function find(const char* name) {
        void* const symbol = loader.symbol(name);
        // One missing symbol makes this false for good; it is tested before any command is called.
        complete &= symbol != nullptr;
        return reinterpret_cast<Function>(symbol);
    }
#define PLATFORM_COMMAND(name) PFN_##name name = find<PFN_##name>(#name)
    PLATFORM_COMMAND(vkCreateInstance);
    PLATFORM_COMMAND(vkDestroyInstance);
    PLATFORM_COMMAND(vkEnumeratePhysicalDevices);
    PLATFORM_COMMAND(vkGetPhysicalDeviceProperties);
    PLATFORM_COMMAND(vkGetPhysicalDeviceMemoryProperties);
#undef PLATFORM_COMMAND
};

std::string driverVersion(const VkPhysicalDeviceProperties& properties) {
    constexpr std::uint32_t kNvidia = 0x10DE;  // Packs its numbers in a way of its own.
    const bool nvidia = properties.vendorID == kNvidia;
    const std::uint32_t version = properties.driverVersion;
    // The usual layout has 10, 10 and 12 bits, this vendor's 10, 8, 8 and 6. Its 535.129.3 would
    // read as 535.516.192 with the usual macros.
    const std::uint32_t minor = nvidia ? (version >> 14) & 0xFF : VK_VERSION_MINOR(version);
    const std::uint32_t patch = nvidia ? (version >> 6) & 0xFF : VK_VERSION_PATCH(version);
    return std::to_string(VK_VERSION_MAJOR(version)) + '.' + std::to_string(minor) + '.' +
           std::to_string(patch);
}

VulkanAdapter describe(const Commands& vk, VkPhysicalDevice device) {
    VkPhysicalDeviceProperties properties{};
    VkPhysicalDeviceMemoryProperties memory{};
    vk.vkGetPhysicalDeviceProperties(device, &properties);
    vk.vkGetPhysicalDeviceMemoryProperties(device, &memory);
    machine::GraphicsAdapter adapter{.description = properties.deviceName,
                                     .vendorId = properties.vendorID,
                                     .isProcessor = properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_CPU};
    // Any other device calls the machine's own memory local too.
    const bool hasOwnMemory = properties.deviceType == VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU;
    for (std::uint32_t i = 0; i < memory.memoryHeapCount; ++i) {
        const VkMemoryHeap& heap = memory.memoryHeaps[i];
        // A discrete card with a local heap of 8 GiB and another of 16 GiB gets 8 dedicated and 16
        // shared; an integrated one with the same heaps gets 24 shared.
        const bool dedicated = hasOwnMemory && (heap.flags & VK_MEMORY_HEAP_DEVICE_LOCAL_BIT);
        (dedicated ? adapter.dedicatedBytes : adapter.sharedBytes) += heap.size;
    }
    return {adapter, driverVersion(properties)};
}

std::set<fs::path> entriesOf(const fs::path& folder) {
    std::error_code missing;
    // A missing folder gives the end iterator, hence an empty set. The set also sorts, so that the
    // order of the directory can't change the setup text.
    return {fs::directory_iterator(folder, missing), fs::directory_iterator()};
}

}  // namespace

std::vector<VulkanAdapter> askVulkanForAdapters() {
    const ForeignLeaks ofDrivers{};
    const auto loader = SharedLibrary::open(SharedLibrary::vulkanLoaderName());
    if (!loader) return {};
    const Commands vk(*loader);
    const VkInstanceCreateInfo info{.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO};
    VkInstance instance = VK_NULL_HANDLE;
    if (!vk.complete || vk.vkCreateInstance(&info, nullptr, &instance) != VK_SUCCESS) return {};

    constexpr std::uint32_t kMostDevices = 32;
    VkPhysicalDevice devices[kMostDevices];
    std::uint32_t count = kMostDevices;
    // The count goes in as the room and comes out as the number written. Errors are negative;
    // VK_INCOMPLETE is positive, so with more than 32 devices the first 32 are kept.
    if (vk.vkEnumeratePhysicalDevices(instance, &count, devices) < VK_SUCCESS) count = 0;
    std::vector<VulkanAdapter> adapters;
    for (std::uint32_t i = 0; i < count; ++i)
        adapters.push_back(describe(vk, devices[i]));
    vk.vkDestroyInstance(instance, nullptr);
    return adapters;
}

std::string vulkanSetup() {
    std::string setup = readAttribute("/proc/driver/nvidia/version");
    for (const fs::path& node : entriesOf("/dev/dri")) {
        const fs::path card = "/sys/class/drm" / node.filename() / "device";
        // Only nodes that this user may read and write are listed, so gaining or losing access
        // changes the text too.
        const bool usable = access(node.c_str(), R_OK | W_OK) == 0;
        if (usable)
            setup += ' ' + node.string() + readAttribute(card / "vendor") + readAttribute(card / "device");
    }
    // Each package that brings or changes a library rewrites the linker's cache.
    for (const char* changing : {"/etc/ld.so.cache", "/etc/vulkan/icd.d", "/usr/share/vulkan/icd.d"}) {
        std::error_code missing;
        // For a missing path this is the smallest time, so the text changes when the path appears.
        setup += ' ' + std::to_string(fs::last_write_time(changing, missing).time_since_epoch().count());
    }
    for (const char* name : {"VK_ICD_FILENAMES", "VK_DRIVER_FILES", "VK_ADD_DRIVER_FILES", "LD_LIBRARY_PATH",
                             "DRI_PRIME", "MESA_VK_DEVICE_SELECT"}) {
        if (const char* value = std::getenv(name)) setup += std::string(" ") + name + '=' + value;
    }
    return setup;
}

}  // namespace platform
