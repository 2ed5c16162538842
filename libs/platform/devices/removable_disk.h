#pragma once

#include <cstdint>
#include <optional>
#include <string>

/// Removable disks as the system numbers them.
namespace platform::disks {

/// The number of the disk that holds the volume of a drive letter; nothing when it can't be opened or asked.
std::optional<int> diskNumber(char driveLetter);

/// A node in the system's tree of devices; 0 is none.
using DeviceNode = std::uint32_t;
DeviceNode nodeOfDisk(int diskNumber);
DeviceNode parent(DeviceNode node);
bool isRemovable(DeviceNode node);

/// One attempt; false, and who refused it, when it failed.
bool eject(DeviceNode node, std::string& veto);
bool remove(DeviceNode node, std::string& veto);

}  // namespace platform::disks
