#include "desktop/camera/device/camera_device_supporter.h"

#include "uvc/camera_model.h"

namespace Webcam {

bool IsWhiteCamera(const QString& serial) {
    return serial.size() > 4 && (serial[4] == u'C' || serial[4] == u'E');
}

void CameraDeviceSupporter::UpdateSupportInfo(std::uint16_t productId, const QString& version,
                                              const QString& serial) {
    capabilities_ = Capabilities(modelOf(productId), version);
    type_ = static_cast<CameraType>(uvc::modelOf(productId).types[IsWhiteCamera(serial) ? 1 : 0]);
}

}  // namespace Webcam

#include "moc_camera_device_supporter.cpp"
