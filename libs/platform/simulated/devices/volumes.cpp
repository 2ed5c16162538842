/*
 * Gives one volume for each simulated camera whose description has a disk; the camera's disk label
 * fills the first two fields.
 */
#include "platform/devices/volumes.h"

#include "platform/simulated/devices/camera_link.h"

namespace platform {

std::vector<Volume> mountedVolumes() {
    std::vector<Volume> volumes;
    for (const simulated::CameraDescription& camera : simulated::describeCameras()) {
        if (!camera.disk.empty()) volumes.push_back({camera.diskLabel, camera.diskLabel, camera.disk});
    }
    return volumes;
}

}  // namespace platform
