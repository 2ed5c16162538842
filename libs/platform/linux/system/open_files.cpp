#include "platform/linux/system/open_files.h"

#include <charconv>
#include <string>

#include <sys/stat.h>
#include <unistd.h>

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

/// Calls with the number and the folder of each process of the user. Root could see those of others too.
void forUsersProcesses(const auto& visit) {
    anyEntryOf("/proc", [&](const fs::path& process) {
        const std::string name = process.filename();
        std::uint32_t id = 0;
        struct stat status {};
        if (std::from_chars(name.data(), name.data() + name.size(), id).ec == std::errc() &&
            ::stat(process.c_str(), &status) == 0 && status.st_uid == ::geteuid())
            visit(id, process);
        return false;
    });
}

}  // namespace

std::vector<std::uint32_t> otherProcessesWith(const std::function<bool(const fs::path&)>& fits) {
    std::vector<std::uint32_t> processes;
    const auto isOpen = [&](const fs::path& descriptor) {
        std::error_code closed;
        return fits(fs::read_symlink(descriptor, closed));
    };
    forUsersProcesses([&](std::uint32_t id, const fs::path& process) {
        if (id != ownProcessId() && anyEntryOf(process / "fd", isOpen)) processes.push_back(id);
    });
    return processes;
}

int countDescriptors(const std::function<bool(const fs::path&)>& fits) {
    int count = 0;
    forUsersProcesses([&](std::uint32_t, const fs::path& process) {
        anyEntryOf(process / "fd", [&](const fs::path& descriptor) {
            std::error_code closed;
            count += fits(fs::read_symlink(descriptor, closed)) ? 1 : 0;
            return false;
        });
    });
    return count;
}

}  // namespace platform
