/*
 * Finds USB cameras through sysfs and reads the numbers of their extension units. The folders of
 * video4linux lead to the USB device, whose attributes give the name and the displayName that
 * findUsbCamera searches for. Each search lists the cameras afresh, so nothing is remembered
 * between calls. The device's path also serves to read its descriptors and can be compared with
 * that of a sound card.
 */
#include "platform/linux/devices/v4l2/usb_cameras.h"

#include <algorithm>
#include <ctime>
#include <fstream>

#include <linux/usb/ch9.h>
#include <linux/usb/video.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/linux/system/attribute.h"
#include "platform/system/simulated_pc.h"

namespace platform::v4l2 {
namespace {

namespace fs = std::filesystem;

std::optional<UsbCamera> describe(const fs::path& folder) {
    if (readAttribute(folder / "index") != "0") return std::nullopt;  // A camera's other node has no picture.
    std::error_code error;
    const fs::path interface = fs::canonical(folder / "device", error);
    const fs::path usb = interface.parent_path();
    const fs::path node = "/dev" / folder.filename();
    // The device of a camera that isn't on USB has no idVendor above it, and is left out here.
    if (error || !fs::exists(usb / "idVendor", error) || !isReady(node)) return std::nullopt;
    // The form is that of the product's home, where callers find the ids.
    return UsbCamera{.name = readAttribute(usb / "product"),
                     .displayName = "usb#vid_" + readAttribute(usb / "idVendor") + "&pid_" +
                                    readAttribute(usb / "idProduct") + "&mi_" +
                                    readAttribute(interface / "bInterfaceNumber") + "#" +
                                    usb.filename().string() + "&0&0&0000#",
                     .node = node,
                     .usb = usb};
}

}  // namespace

std::vector<fs::path> videoDeviceFolders() {
    std::vector<fs::path> folders;
    if (simulatedPcIsNamed()) return folders;
    std::error_code error;
    for (fs::directory_iterator entry("/sys/class/video4linux", error), end; entry != end;
         entry.increment(error)) {
        folders.push_back(entry->path());
    }
    return folders;
}

bool isReady(const fs::path& node) {
    constexpr std::time_t kLongestMoment = 3;
    struct stat status {};
    if (::stat(node.c_str(), &status) != 0) return false;
    // A new node may not have its permissions yet. Without access it isn't ready when changed 1
    // second ago, but is after 4, when the lack of access is no longer a matter of waiting.
    return ::access(node.c_str(), R_OK | W_OK) == 0 ||
           std::abs(std::time(nullptr) - status.st_mtime) > kLongestMoment;
}

std::vector<UsbCamera> listUsbCameras() {
    std::vector<UsbCamera> cameras;
    for (const fs::path& folder : videoDeviceFolders()) {
        if (auto camera = describe(folder)) cameras.push_back(std::move(*camera));
    }
    // The directory has no fixed order; sorting by the path makes the list repeatable.
    std::ranges::sort(cameras, {}, &UsbCamera::usb);
    return cameras;
}

std::optional<UsbCamera> findUsbCamera(const std::string& displayName) {
    const std::vector<UsbCamera> cameras = listUsbCameras();
    const auto found = std::ranges::find(cameras, displayName, &UsbCamera::displayName);
    return found == cameras.end() ? std::nullopt : std::optional(*found);
}

fs::path usbDeviceOfSoundCard(const std::string& number) {
    std::error_code missing;
    // Empty when there is no such card, since canonical then returns an empty path.
    return fs::canonical("/sys/class/sound/card" + number + "/device", missing).parent_path();
}

UnitNumbers extensionUnits(const UsbCamera& camera) {
    std::vector<std::uint8_t> descriptors;
    std::ifstream file(camera.usb / "descriptors", std::ios::binary);
    // A file that can't be opened gives no bytes, and so no units.
    for (char byte = 0; file.get(byte);)
        descriptors.push_back(static_cast<std::uint8_t>(byte));
    return extensionUnits(descriptors);
}

UnitNumbers extensionUnits(std::span<const std::uint8_t> descriptors) {
    constexpr std::size_t kClassAt = 5, kSubclassAt = 6, kSubtypeAt = 2, kNumberAt = 3, kGuidAt = 4;
    UnitNumbers units;
    bool inControlInterface = false;  // In the streaming interface the same subtype means something else.
    // The first byte of a descriptor is its whole length, itself included. A length below 2 would
    // have no type, and 0 would never advance; one beyond the end is cut off. The units found
    // until then are kept.
    while (descriptors.size() >= 2 && descriptors[0] >= 2 && descriptors[0] <= descriptors.size()) {
        const auto one = descriptors.first(descriptors[0]);
        descriptors = descriptors.subspan(one.size());
        if (one[1] == USB_DT_INTERFACE) {
            inControlInterface = one.size() > kSubclassAt && one[kClassAt] == USB_CLASS_VIDEO &&
                                 one[kSubclassAt] == UVC_SC_VIDEOCONTROL;
        } else if (inControlInterface && one[1] == USB_DT_CS_INTERFACE &&
                   one.size() >= kGuidAt + sizeof(Guid) && one[kSubtypeAt] == UVC_VC_EXTENSION_UNIT) {
            Guid stored;
            std::ranges::copy(one.subspan(kGuidAt, stored.size()), stored.begin());
            // If a Guid occurs twice, the first unit's number stays.
            units.emplace(storedOrder(stored), one[kNumberAt]);
        }
    }
    return units;
}

}  // namespace platform::v4l2
