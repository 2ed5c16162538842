#include "service/session/device_enumerator.h"

#include <algorithm>

#include "uvc/camera_list.h"
#include "uvc/uvc_camera_extend.h"

namespace korva::vcam {

std::vector<uvc::UVCCameraInfo> ListCameras() {
    std::vector<uvc::UVCCameraInfo> cameras;
    bool hasVirtualCamera = false;
    uvc::GetCameraList(cameras, hasVirtualCamera);
    std::erase_if(cameras, [](const auto& camera) { return camera.pid == uvc::product::kFirstModel; });
    return cameras;
}

std::vector<IdentifiedCamera> Identify(const std::vector<uvc::UVCCameraInfo>& cameras) {
    std::vector<IdentifiedCamera> identified;
    for (const uvc::UVCCameraInfo& camera : cameras) {
        std::string serial;
        if (!uvc::UVCCameraExtendZeruzezera(camera).GetSerialNumber(serial)) serial.clear();
        identified.push_back({camera, {.name = camera.display_name, .sn = serial}});
    }
    return identified;
}

const IdentifiedCamera* NextCamera(const std::vector<IdentifiedCamera>& cameras, StoredCameras stored,
                                   std::span<const CameraId> kept) {
    std::vector<CameraId> present;
    std::ranges::transform(cameras, std::back_inserter(present), &IdentifiedCamera::id);
    const std::size_t next = nextCamera(present, stored, kept);
    return next == cameras.size() ? nullptr : &cameras[next];
}

}  // namespace korva::vcam
