#pragma once

#include <QString>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "desktop/camera/device/capabilities.h"
#include "desktop/camera/motion/video_mode.h"
#include "uvc/camera_records.h"

namespace uvc {
class UVCCameraExtendZeruzezera;
class UVCCameraZeruzezera;
}  // namespace uvc

namespace Webcam {

/// What a camera says of itself when it is asked for its mode.
struct ModeReport {
    VideoMode mode = VideoMode::Normal;
    uvc::VideoModeAuxiliaryData data;
    std::optional<uvc::UVCDeviceStatus> status = {};  ///< Only the monitor asks for it.
};

/// The line to one camera, and who is at its other end. All parts of a camera talk through it, and any thread
/// may. A copy keeps the line open after the camera's object has gone.
struct CameraLink {
    explicit CameraLink(const uvc::UVCCameraInfo& info);

    /// Asks the camera who it is, before anybody else uses the link. False when it kept something back.
    [[nodiscard]] bool identify();
    /// The camera told neither its id nor its serial number.
    [[nodiscard]] bool anonymous() const;
    /// The name of its model with the end of its serial number.
    [[nodiscard]] QString defaultDisplayName() const;
    [[nodiscard]] QString shortSerial() const { return serial.right(6); }
    [[nodiscard]] const uvc::CameraModel& model() const { return uvc::modelOf(productId); }
    /// The fifth character of its serial number tells the colour.
    [[nodiscard]] bool isWhite() const;
    [[nodiscard]] bool can(Capability capability) const { return capabilities.has(capability); }

    // Requests that several parts make. Each fails when the camera refuses or doesn't answer.
    [[nodiscard]] std::optional<ModeReport> readMode() const;
    [[nodiscard]] bool sendMode(VideoMode mode, const uvc::VideoModeAuxiliaryData& data) const;
    [[nodiscard]] std::optional<std::vector<uvc::UVCRect>> readPeople() const;

    uvc::UVCCameraInfo record;
    std::shared_ptr<uvc::UVCCameraZeruzezera> standard;      ///< The standard controls.
    std::shared_ptr<uvc::UVCCameraExtendZeruzezera> vendor;  ///< The vendor's own commands.

    // Known after identify()
    std::uint16_t productId = 0;
    Capabilities capabilities;
    QString uuid;
    QString version;
    QString ptzVersion;
    QString serial;
};

}  // namespace Webcam
