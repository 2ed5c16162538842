#include "platform/system/shader_cache.h"

#include <cstdint>

#include "platform/system/environment.h"
#include "platform/system/folders.h"
#include "platform/system/machine.h"

namespace platform {

/// Mesa maps the index of its cache into memory without reserving room for it on the disk. Where there is
/// none, the first write raises SIGBUS.
void guardShaderCache() {
    constexpr std::uint64_t kEnough = 64 << 20;
    const auto free = machine::freeDiskBytes(folders::home());
    if (free && *free < kEnough) setEnvironmentVariable("MESA_SHADER_CACHE_DISABLE", "true");
}

}  // namespace platform
