#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/system/guid.h"

/// What the kernel tells of USB cameras in its folder /sys. It can be read without any right to the cameras,
/// and asks them nothing.
namespace platform::v4l2 {

struct UsbCamera {
    std::string name;            ///< The product's.
    std::string displayName;     ///< Holds its ids and its port, so it outlasts plugging in again.
    std::filesystem::path node;  ///< As /dev/video0; may be another after plugging in again.
    std::filesystem::path usb;   ///< The folder of the USB device, below which its microphone lies too.
};

/// In the order of their ports. A simulated PC that was named has none.
[[nodiscard]] std::vector<UsbCamera> listUsbCameras();
[[nodiscard]] std::optional<UsbCamera> findUsbCamera(const std::string& displayName);

/// The folder of the USB device to which the sound card of this number belongs, if it is one.
[[nodiscard]] std::filesystem::path usbDeviceOfSoundCard(const std::string& number);

/// The folders of all video devices, each named like its node.
[[nodiscard]] std::vector<std::filesystem::path> videoDeviceFolders();
/// A new node is root's alone, until the system gives it to the user a moment later.
[[nodiscard]] bool isReady(const std::filesystem::path& node);

/// The numbers that a camera has given its extension units.
using UnitNumbers = std::map<Guid, std::uint8_t>;
[[nodiscard]] UnitNumbers extensionUnits(const UsbCamera& camera);
/// The same from the camera's USB descriptors, as far as they are whole.
[[nodiscard]] UnitNumbers extensionUnits(std::span<const std::uint8_t> descriptors);

}  // namespace platform::v4l2
