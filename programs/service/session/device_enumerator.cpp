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

std::string SerialOf(const uvc::UVCCameraInfo& camera) {
    std::string serial;
    const bool answered = uvc::UVCCameraExtendZeruzezera(camera).GetSerialNumber(serial);
    return answered ? serial : std::string();
}

std::optional<uvc::UVCCameraInfo> FindCamera(const std::vector<uvc::UVCCameraInfo>& cameras,
                                             const std::string& serial, const std::string& displayName) {
    const auto found = std::ranges::find_if(cameras, [&](const uvc::UVCCameraInfo& camera) {
        return (!displayName.empty() && camera.display_name == displayName) ||
               (!serial.empty() && SerialOf(camera) == serial);
    });
    if (found == cameras.end()) return std::nullopt;
    return *found;
}

}  // namespace korva::vcam
