/*
 * Carries out single requests over the camera's link and answers simple questions about the
 * device. Nothing the camera says is kept between calls. Only the name given by the user is stored
 * here, and the link's default stands in while it is empty.
 */
#include "desktop/camera/device/camera_device.h"

#include <chrono>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

void CameraDevice::setClock() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    // The value is in microseconds since the Unix epoch, in UTC, so the time zone of the PC plays
    // no part.
    link_.vendor->SetTimestamp(std::chrono::duration_cast<std::chrono::microseconds>(now).count());
}

void CameraDevice::forgetOpenedDisks() {
    if (!link_.can(Capability::DiskOpenCount)) return;
    std::int32_t count = 0;
    if (!link_.vendor->GetUDiskOpenCount(count)) {
        LOG_E() << "GetUDiskOpenCount";
    } else if (count != 0 && !link_.vendor->SetUDiskOpenCount(0)) {
        LOG_E() << "SetUDiskOpenCount";
    }
}

bool CameraDevice::hasSingleFormat() const {
    std::vector<uvc::UVCMediaFormat> formats;
    // A list that couldn't be read counts as not single.
    return link_.standard->GetMediaFormatList(formats) && formats.size() == 1;
}

bool CameraDevice::IsUpgrading() const {
    uvc::UVCDeviceStatus status;
    if (!link_.vendor->GetDeviceStatus(status)) {
        LOG_E() << "failed to get device status";
        return false;
    }
    if (status.upgrading) LOG_I() << "firmware is upgrading";
    return status.upgrading;
}

void CameraDevice::enterReadOnlyStorageMode() {
    const bool entered = link_.vendor->SwitchToReadOnlyStorageMode();
    LOG_I() << (entered ? "switch msc read only class successfully!"
                        : "failed to switch msc read only class");
}

QString CameraDevice::displayName() const {
    return givenName_.isEmpty() ? link_.defaultDisplayName() : givenName_;
}

void CameraDevice::setDisplayName(int slot) {
    givenName_ = AppSettings::instance()->getHotkeyDeviceName(slot);
}

}  // namespace Webcam
