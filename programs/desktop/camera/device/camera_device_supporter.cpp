#include "desktop/camera/device/camera_device_supporter.h"

namespace Webcam {
namespace {

CameraDeviceSupporter::CameraType typeOf(CameraModel model, bool white) {
    using enum CameraDeviceSupporter::CameraType;
    switch (model) {
        case CameraModel::Vzt2Host:
            return white ? VZT2HOSTW : VZT2HOSTB;
        case CameraModel::Vzt2Gimbal:
            return white ? VZT2PTZW : VZT2PTZB;
        case CameraModel::Vzt3Host:
            return white ? VZT3HOSTW : VZT3HOSTB;
        case CameraModel::Vzt3Gimbal:
            return white ? VZT3PTZW : VZT3PTZB;
        default:
            return OSTREL;
    }
}

}  // namespace

bool IsWhiteCamera(const QString& serial) {
    return serial.size() > 4 && (serial[4] == u'C' || serial[4] == u'E');
}

void CameraDeviceSupporter::UpdateSupportInfo(std::uint16_t productId, const QString& version,
                                              const QString& serial) {
    capabilities_ = Capabilities(modelOf(productId), version);
    type_ = typeOf(modelOf(productId), IsWhiteCamera(serial));
}

}  // namespace Webcam

#include "moc_camera_device_supporter.cpp"
