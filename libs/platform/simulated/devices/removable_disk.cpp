#include "platform/devices/removable_disk.h"

#include "platform/simulated/devices/camera_link.h"

/// The only removable disks here are those that simulated cameras show. Each has a letter, a number, a node
/// of its own and the camera's node above it, all counted from the port at which the camera is plugged in.
namespace platform::disks {
namespace {

constexpr DeviceNode kFirstNode = 0x100;
constexpr DeviceNode kNodes = 2;  // For each port: the camera, then its disk.

std::optional<simulated::CameraDescription> cameraWithDisk(int port) {
    for (simulated::CameraDescription& camera : simulated::describeCameras()) {
        if (camera.port == port && !camera.disk.empty()) return std::move(camera);
    }
    return std::nullopt;
}

int portOf(DeviceNode node) {
    return node < kFirstNode ? -1 : static_cast<int>((node - kFirstNode) / kNodes);
}

}  // namespace

std::optional<int> diskNumber(char driveLetter) {
    const char letter = driveLetter >= 'a' ? static_cast<char>(driveLetter - 'a' + 'A') : driveLetter;
    const int port = letter - simulated::kFirstDriveLetter;
    return cameraWithDisk(port) ? std::optional(port) : std::nullopt;
}

DeviceNode nodeOfDisk(int diskNumber) {
    return cameraWithDisk(diskNumber) ? kFirstNode + kNodes * static_cast<DeviceNode>(diskNumber) + 1 : 0;
}

DeviceNode parent(DeviceNode node) {
    const bool isDisk = cameraWithDisk(portOf(node)) && (node - kFirstNode) % kNodes == 1;
    return isDisk ? node - 1 : 0;
}

bool isRemovable(DeviceNode node) {
    return cameraWithDisk(portOf(node)).has_value();
}

bool eject(DeviceNode node, std::string& veto) {
    const auto camera = cameraWithDisk(portOf(node));
    simulated::Link link = camera ? simulated::Link::connect(camera->socket) : simulated::Link();
    simulated::Head head{.call = simulated::Call::DiskEject};
    if (!link || !link.ask(head)) return false;
    if (head.result != 0) veto = camera->serial;
    return head.result == 0;
}

bool remove(DeviceNode node, std::string& veto) {
    return eject(node, veto);
}

}  // namespace platform::disks
