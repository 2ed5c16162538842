/*
 * Reserves room on the disk for a part of a file, gives unused room back, and flushes a file or
 * folder to the disk.
 */
#include "platform/system/disk_room.h"

#include <cerrno>

#include <fcntl.h>
#include <sys/resource.h>

#include "platform/linux/system/descriptor.h"

namespace platform {

bool reserveDiskRoom(const std::filesystem::path& file, std::uint64_t begin, std::uint64_t end) {
    rlimit largestFile{};
    if (getrlimit(RLIMIT_FSIZE, &largestFile) == 0 && end > largestFile.rlim_cur) return false;
    const Descriptor opened(open(file.c_str(), O_WRONLY | O_CLOEXEC | O_NONBLOCK));
    if (!opened) return true;
    const int answer = fallocate(opened.get(), FALLOC_FL_KEEP_SIZE, static_cast<off_t>(begin),
                                 static_cast<off_t>(end - begin));
    // Only a lack of room, quota or permitted size counts as a no. A file system that can't
    // reserve at all counts as a yes, like a file that can't be opened.
    return answer == 0 || (errno != ENOSPC && errno != EDQUOT && errno != EFBIG);
}

void releaseDiskRoom(const std::filesystem::path& file) {
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(file, error);
    if (!error) std::filesystem::resize_file(file, size, error);
}

void keepOnDisk(const std::filesystem::path& path) {
    if (const Descriptor opened(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)); opened)
        fsync(opened.get());
}

}  // namespace platform
