#pragma once

#include <span>
#include <string>
#include <tuple>

#include "vcam/virtual_cam_param.h"

/// What the desktop program and the service both work out from the parameter file, so that the window shows
/// what others get.
namespace korva::vcam {

struct CameraId {
    std::string name;  ///< Its display name. Others get the same at the same port.
    std::string sn;    ///< Its serial number; empty while it doesn't tell.
    bool operator==(const CameraId&) const = default;
};
/// By the serial number where both are known, or else by the name.
[[nodiscard]] bool isSame(const CameraId& one, const CameraId& other);

using StoredCameras = std::span<const VirtualCamParam>;

/// The camera's entry, or a new one, which hides the room where entries are lost.
[[nodiscard]] VirtualCamParam entryOf(const CameraId& camera, StoredCameras stored);
/// The number of the user's last choice.
[[nodiscard]] std::int32_t lastChoice(StoredCameras stored);
/// Empty where the user has chosen none.
[[nodiscard]] CameraId lastUsed(StoredCameras stored);

/// What is behind the user by that camera: what he has chosen there. Until he has, it is a blur if the camera
/// that he has used last hides the room.
[[nodiscard]] Background backgroundOf(const VirtualCamParam& camera, StoredCameras stored);

/// Of the cameras that are there, the one with the smallest turn is shown. A call keeps the first one of
/// `kept`: its own camera, or else the one that others see now. Without a call it is the one used last.
[[nodiscard]] std::tuple<std::ptrdiff_t, std::int32_t, std::string, std::string> turnOf(
    const CameraId& camera, StoredCameras stored, std::span<const CameraId> kept);

}  // namespace korva::vcam
