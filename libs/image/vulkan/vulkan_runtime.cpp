#include "image/vulkan/vulkan_runtime.h"

#include <iostream>
#include <mutex>

#include "platform/system/shared_library.h"

namespace qorm {
namespace {

using platform::SharedLibrary;

std::optional<VulkanCommands> lookUpCommands(const SharedLibrary& loader) {
    VulkanCommands commands;
    bool complete = true;
#define QORM_LOOK_UP(name)                                              \
    commands.name = reinterpret_cast<PFN_##name>(loader.symbol(#name)); \
    complete &= commands.name != nullptr;
    QORM_VULKAN_COMMANDS(QORM_LOOK_UP)
#undef QORM_LOOK_UP
    return complete ? std::optional(commands) : std::nullopt;
}

bool load() {
    // Never destroyed: a device may still be released while the program ends.
    static const SharedLibrary* openLoader = nullptr;
    if (openLoader) return true;

    const auto loader = SharedLibrary::open(SharedLibrary::vulkanLoaderName());
    const auto commands = loader ? lookUpCommands(*loader) : std::nullopt;
    if (!commands) return false;
    openLoader = new SharedLibrary(*loader);
    vk = *commands;
    return true;
}

}  // namespace

VulkanCommands vk;

int InitVulkanRuntime() {
    static std::mutex loaderMutex;
    const std::lock_guard lock(loaderMutex);
    const bool loaded = load();
    std::cout << (loaded ? "vulkan runtime init success\n" : "vulkan runtime init error\n") << std::flush;
    return loaded ? 0 : -1;
}

}  // namespace qorm
