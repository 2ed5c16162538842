#pragma once

#include <cstddef>
#include <span>
#include <string>

#include "vcam/virtual_cam_param.h"

/// What the desktop program and the service both work out from the parameter file, so that the window shows
/// what others get.
namespace korva::vcam {

struct CameraId {
    std::string
        name;        ///< Its display name, which it shares with others that are plugged in at the same port.
    std::string sn;  ///< Its serial number; empty while it doesn't tell.
    bool operator==(const CameraId&) const = default;
};
/// By the serial number where both are known, or else by the name.
[[nodiscard]] bool isSame(const CameraId& one, const CameraId& other);

using StoredCameras = std::span<const VirtualCamParam>;

[[nodiscard]] CameraId idOf(const VirtualCamParam& stored);
/// The camera's entry, or a new one, which hides the room where entries are lost.
[[nodiscard]] VirtualCamParam entryOf(const CameraId& camera, StoredCameras stored);

/// What is behind the user by that camera: what he has chosen there. Until he has, it is a blur if the camera
/// hides the room that he has used last.
[[nodiscard]] Background backgroundOf(const VirtualCamParam& camera, StoredCameras stored);

/// Empty where the user has chosen none.
[[nodiscard]] CameraId lastUsed(StoredCameras stored);

/// The place of the camera whose turn it is; `present.size()` where none is there. A call keeps the first
/// that is there of `kept`: its own camera, or else the one that others see now. Without a call it is the one
/// used last.
[[nodiscard]] std::size_t nextCamera(std::span<const CameraId> present, StoredCameras stored,
                                     std::span<const CameraId> kept = {});

}  // namespace korva::vcam
