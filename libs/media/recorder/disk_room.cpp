/*
 * Compares the free space of the folder's disk with 500 MiB; an unknown amount counts as enough.
 */
#include "media/recorder/disk_room.h"

#include "platform/system/machine.h"

namespace media {

bool hasRoomToRecord(const std::filesystem::path& folder) {
    constexpr std::uint64_t kLeastDiskSpace = 500 << 20;
    // An empty folder, as a bare file name leaves, becomes ".".
    const auto free = platform::machine::freeDiskBytes(folder / ".");
    return !free || *free > kLeastDiskSpace;
}

}  // namespace media
