#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include <sys/inotify.h>

#include "platform/linux/system/descriptor.h"

namespace platform {

/// What happens to files and in folders, as inotify tells it.
class FileEvents {
public:
    struct Event {
        int watch = 0;
        std::uint32_t kind = 0;
        std::string name;  ///< Of the file in a watched folder.
    };

    /// Returns the number that its events carry.
    int watch(const std::filesystem::path& path, std::uint32_t kinds);
    /// Can be read when there are events.
    [[nodiscard]] int descriptor() const { return descriptor_.get(); }
    /// All since the last call; doesn't wait.
    std::vector<Event> take();

private:
    const Descriptor descriptor_{::inotify_init1(IN_CLOEXEC | IN_NONBLOCK)};
};

}  // namespace platform
