/*
 * Lists the disks that a user would see as removable, each with the last part of its folder as its
 * label. Real ones come from the kernel's mount table, filtered by whether their block device
 * hangs on USB, and are left out while a named simulated PC is in use. Simulated cameras that have
 * a disk are added in either case.
 */
#include "platform/devices/volumes.h"

#include <array>
#include <memory>

#include <mntent.h>

#include "platform/simulated/devices/camera_link.h"
#include "platform/system/simulated_pc.h"

/// USB disks and those of simulated cameras side by side.
namespace platform {
namespace {

namespace fs = std::filesystem;

bool isOnUsb(const fs::path& device) {
    std::error_code missing;
    // The entry in /sys/class/block is a link into the device tree, so for /dev/sdb1 its target
    // has a part like /usb1/ when the disk is on USB. Sources such as tmpfs or /dev/mapper/x fail
    // the first test, and a missing entry gives an empty path, hence false.
    return device.parent_path() == "/dev" &&
           fs::canonical("/sys/class/block" / device.filename(), missing).string().find("/usb") !=
               std::string::npos;
}

/// Desktops mount a disk in a folder that is named after its label.
void appendUsbVolumes(std::vector<Volume>& volumes) {
    const std::unique_ptr<FILE, decltype(&::endmntent)> mounts(::setmntent("/proc/self/mounts", "re"),
                                                               ::endmntent);
    mntent mount{};
    std::array<char, 4096> line;
    while (mounts && ::getmntent_r(mounts.get(), &mount, line.data(), line.size())) {
        // Copied at once, since the strings of mount lie in line and the next round overwrites
        // them.
        const fs::path root = mount.mnt_dir;
        if (isOnUsb(mount.mnt_fsname)) volumes.push_back({root.filename(), root.filename(), root});
    }
}

}  // namespace

std::vector<Volume> mountedVolumes() {
    std::vector<Volume> volumes;
    if (!simulatedPcIsNamed()) appendUsbVolumes(volumes);
    for (const simulated::CameraDescription& camera : simulated::describeCameras()) {
        if (!camera.disk.empty()) volumes.push_back({camera.diskLabel, camera.diskLabel, camera.disk});
    }
    return volumes;
}

}  // namespace platform
