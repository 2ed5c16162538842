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

}  // namespace korva::vcam
