#include "desktop/camera/device/camera_link.h"

#include "uvc/firmware_version.h"

namespace Webcam {

CameraLink::CameraLink(const uvc::UVCCameraInfo& info)
    : record(info),
      standard(std::make_shared<uvc::UVCCameraZeruzezera>(info)),
      vendor(std::make_shared<uvc::UVCCameraExtendZeruzezera>(info)) {}

bool CameraLink::newerThan(const char* version_text) const {
    return uvc::CompareVersionString(version.toStdString(), version_text);
}

}  // namespace Webcam
