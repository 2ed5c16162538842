#include "platform/linux/system/open_files.h"

#include <charconv>
#include <string>

#include "platform/system/process.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

/// False as well when the folder is forbidden or goes away meanwhile.
bool anyEntryOf(const fs::path& folder, const auto& fits) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; entry != end; entry.increment(error)) {
        if (fits(entry->path())) return true;
    }
    return false;
}

}  // namespace

std::vector<std::uint32_t> otherProcessesWith(const std::function<bool(const fs::path&)>& fits) {
    std::vector<std::uint32_t> processes;
    const auto isOpen = [&](const fs::path& descriptor) {
        std::error_code closed;
        return fits(fs::read_symlink(descriptor, closed));
    };
    anyEntryOf("/proc", [&](const fs::path& process) {
        const std::string name = process.filename();
        std::uint32_t id = 0;
        const bool isProcess = std::from_chars(name.data(), name.data() + name.size(), id).ec == std::errc();
        if (isProcess && id != ownProcessId() && anyEntryOf(process / "fd", isOpen)) processes.push_back(id);
        return false;
    });
    return processes;
}

}  // namespace platform
