#include "desktop/camera/device/camera_device_supporter.h"

#include "uvc/camera_records.h"
#include "uvc/firmware_version.h"

namespace Webcam {

using namespace uvc::product;

bool IsWhiteCamera(const QString& serial) {
    return serial.size() > 4 && (serial[4] == u'C' || serial[4] == u'E');
}

void CameraDeviceSupporter::UpdateSupportInfo(std::uint16_t product_id, const QString& version,
                                              const QString& serial) {
    const auto newer_than = [text = version.toStdString()](const char* threshold) {
        return uvc::CompareVersionString(text, threshold);
    };

    first_model_ = product_id == kFirstModel;
    host_ = product_id == kVzt2Host || product_id == kVzt3Host;
    gimbal_ = product_id == kVzt2Gimbal || product_id == kVzt3Gimbal;
    vzt3_ = product_id == kVzt3Host || product_id == kVzt3Gimbal;

    smart_adjustment_ = first_model_ ? newer_than("v1.3.1.0_build0") : !host_;
    horizontal_correction_ =
        product_id == kVzt3Gimbal || (product_id == kVzt2Gimbal && newer_than("v2.5.8.8_build1"));
    host_may_adjust_volume_ = vzt3_ || ((host_ || gimbal_) && newer_than("v3.1.0.8_build1"));

    if (host_ || gimbal_) {
        const int black = (vzt3_ ? VZT3PTZB : VZT2PTZB) + (host_ ? 1 : 0);
        type_ = static_cast<CameraType>(IsWhiteCamera(serial) ? black + 2 : black);
    }
}

}  // namespace Webcam

#include "moc_camera_device_supporter.cpp"
