/*
 * Opens both channels to a camera, finds out who it is, and wraps the requests that several parts
 * share. identify() must run first, since model, colour, names and capabilities rest on the fields
 * it fills. Failed requests are logged or come back as false or an empty optional.
 */
#include "desktop/camera/device/camera_link.h"

#include "desktop/common/log.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

const QString kUnknown = QStringLiteral("Unknown");

/// Folders and files get the serial number as their name, and any device can claim to be a camera.
bool canNameFiles(const std::string& serial) {
    // Refusing a leading dot also rules out "." and "..". An empty text passes and is dealt with
    // in identify().
    return !serial.starts_with('.') && serial.find_first_of("/\\:*?\"<>|") == std::string::npos;
}

}  // namespace

CameraLink::CameraLink(const uvc::UVCCameraInfo& info)
    : record(info),
      standard(std::make_shared<uvc::UVCCameraZeruzezera>(info)),
      vendor(std::make_shared<uvc::UVCCameraExtendZeruzezera>(info)) {}

bool CameraLink::identify() {
    uvc::UVCDeviceInfo info;
    const bool described = vendor->GetDeviceInfo(info);
    if (!described) LOG_E() << "failed to get version from uvc_extend";
    std::string number;
    const bool numbered = vendor->GetSerialNumber(number) && canNameFiles(number);
    if (!numbered) LOG_E() << "failed to get serial number";
    uvc::UVCPtzVersion gimbal;
    // A missing gimbal version isn't logged and doesn't affect the result.
    ptzVersion = vendor->GetPtzVersion(gimbal) ? QString::number(gimbal.version) : kUnknown;

    uuid = QString::fromStdString(info.uuid);
    version = QString::fromStdString(info.firmware_version);
    // A refused or empty number becomes the same word, by which anonymous() and
    // defaultDisplayName() recognise it.
    serial = numbered && !number.empty() ? QString::fromStdString(number) : kUnknown;
    productId = vendor->GetProductId();
    // Needs productId, through model(), and version, so it must come after both.
    capabilities = Capabilities(model(), version);
    LOG_I() << "GET uuid: " << uuid << " firmware version: " << version << " serial num: " << serial
            << " PTZ version: " << ptzVersion;
    return described && numbered;
}

bool CameraLink::anonymous() const {
    return uuid.isEmpty() && serial == kUnknown;
}

QString CameraLink::defaultDisplayName() const {
    // Without a serial number the prefix is that of a default model, whatever the product id says.
    if (serial == kUnknown) return uvc::CameraModel().namePrefix + kUnknown;
    return model().namePrefix + shortSerial();
}

bool CameraLink::isWhite() const {
    // The size check guards index 4. "Unknown" has an "o" there, so an unidentified camera counts
    // as black.
    return serial.size() > 4 && (serial[4] == u'C' || serial[4] == u'E');
}

std::optional<ModeReport> CameraLink::readMode() const {
    std::int32_t mode = 0;
    uvc::VideoModeAuxiliaryData data;
    if (vendor->GetVideoMode(mode, data))
        return ModeReport{.mode = static_cast<VideoMode>(mode), .data = std::move(data)};
    LOG_E() << "failed to get video mode";
    return std::nullopt;
}

bool CameraLink::sendMode(VideoMode mode, const uvc::VideoModeAuxiliaryData& data) const {
    const auto number = static_cast<std::int32_t>(mode);
    const bool sent = vendor->SetVideoMode(number, data);
    if (!sent) LOG_E() << "failed to set video mode: " << number;
    return sent;
}

std::optional<std::vector<uvc::UVCRect>> CameraLink::readPeople() const {
    std::vector<uvc::UVCRect> people;
    // The capability decides which of two commands is sent. An empty list means an answer without
    // people, nullopt no answer.
    const bool answered =
        can(Capability::LongPeopleList) ? vendor->GetTrackObjects(people) : vendor->GetTrackObjectsV1(people);
    return answered ? std::optional(std::move(people)) : std::nullopt;
}

}  // namespace Webcam
