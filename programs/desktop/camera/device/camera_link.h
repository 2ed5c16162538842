#pragma once

#include <QString>
#include <cstdint>
#include <memory>

#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

/// The line to one camera, and who is at its other end. All parts of a camera object talk through it.
struct CameraLink {
    explicit CameraLink(const uvc::UVCCameraInfo& info);

    uvc::UVCCameraInfo record;
    std::shared_ptr<uvc::UVCCameraZeruzezera> standard;      ///< The standard controls.
    std::shared_ptr<uvc::UVCCameraExtendZeruzezera> vendor;  ///< The vendor's own commands.

    std::uint16_t product_id = 0;  ///< 0 until the camera has told who it is.
    QString uuid;
    QString version;
    QString serial;

    bool isFirstModel() const { return product_id == uvc::product::kFirstModel; }
    bool isVzt2() const {
        return product_id == uvc::product::kVzt2Host || product_id == uvc::product::kVzt2Gimbal;
    }
    bool isVzt3() const {
        return product_id == uvc::product::kVzt3Host || product_id == uvc::product::kVzt3Gimbal;
    }
    /// A body without a gimbal.
    bool isHost() const {
        return product_id == uvc::product::kVzt2Host || product_id == uvc::product::kVzt3Host;
    }
    /// By the rule of Helper::CompareVersionString.
    bool newerThan(const char* version_text) const;
};

}  // namespace Webcam
