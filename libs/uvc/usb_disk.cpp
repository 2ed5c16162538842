/*
 * Ejects the USB disk behind a drive letter: the letter leads to a disk number, the number to a
 * device node, and the parent of that node is ejected or removed.
 */
#include <chrono>

#include "foundation/log.h"
#include "platform/devices/removable_disk.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {

using namespace std::chrono_literals;
namespace disks = platform::disks;

static bool ejectDevice(disks::DeviceNode device) {
    const bool removable = disks::isRemovable(device);
    LOG_I() << "is removable: " << removable;
    // A veto can pass once a program lets go of the disk, so there are three attempts, with 300 ms
    // after each failed one.
    for (int attempt = 0; attempt < 3; ++attempt) {
        std::string veto;  // A device may answer well and still name who forbids it.
        const bool done = removable ? disks::eject(device, veto) : disks::remove(device, veto);
        if (done && veto.empty()) {
            LOG_I() << "Success ";
            return true;
        }
        platform::clock::sleep(300ms);
    }
    LOG_I() << "failed";
    return false;
}

bool UVCCameraExtendZeruzezera::EjectUsbDisk(const std::string& drive_letter) {
    // Takes the bare letter, so "E" is accepted and "E:" is not.
    if (drive_letter.size() != 1) return false;
    const auto disk = disks::diskNumber(drive_letter[0]);
    if (!disk) {
        LOG_E() << "open device failed, device name:" << drive_letter;
        return false;
    }
    const auto node = disks::nodeOfDisk(*disk);
    // Here and for the parent, 0 stands for no node.
    if (node == 0) {
        LOG_E() << "GetDrivesDevInstDiskNumber failed";
        return false;
    }
    // The disk is a part of the device that has to go.
    const auto device = disks::parent(node);
    return device != 0 && ejectDevice(device);
}

}  // namespace uvc
