#include "desktop/preview/virtual_sources.h"

#include "desktop/camera/device/camera_model.h"
#include "platform/system/named_mutex.h"
#include "uvc/camera_list.h"
#include "uvc/uvc_camera_extend.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_cam_param.h"

namespace Webcam {
namespace {

enum class Source { None, Busy, Free };

/// The device path of the camera that the service would open.
std::string lastUsedCamera() {
    const auto entries = korva::vcam::ReadVirtualCamParams(korva::vcam::VirtualCamParamsFile());
    if (!entries) return {};
    const auto last = std::ranges::find_if(*entries, &korva::vcam::VirtualCamParam::last_used);
    return last == entries->end() ? std::string() : last->name;
}

Source CountVirtualCameraSources() {
    std::vector<uvc::UVCCameraInfo> cameras;
    bool hasVirtualCamera = false;
    if (uvc::GetCameraList(cameras, hasVirtualCamera) < 0) return Source::None;
    std::erase_if(cameras,
                  [](const uvc::UVCCameraInfo& camera) { return modelOf(camera.pid) == CameraModel::First; });
    if (cameras.empty()) return Source::None;
    const auto last = std::ranges::find(cameras, lastUsedCamera(), &uvc::UVCCameraInfo::display_name);
    uvc::UVCCameraExtendZeruzezera camera(last == cameras.end() ? cameras.front() : *last);
    uvc::UVCDeviceStatus status;
    return camera.GetDeviceStatus(status) && status.streaming ? Source::Busy : Source::Free;
}

/// Only opens the mutex: a service that started while it was created here would take it for another's, and
/// end.
bool IsVcamServiceRunning() {
    return platform::NamedMutex::open(korva::vcam::kServiceMutex).has_value();
}

}  // namespace

bool virtualCameraHasSource() {
    const Source source = CountVirtualCameraSources();
    return source == Source::Free || (source == Source::Busy && IsVcamServiceRunning());
}

}  // namespace Webcam
