#pragma once

#include <optional>

#include "desktop/camera/motion/video_mode.h"

namespace Webcam {

struct CameraLink;

/// Where a gimbal looks, in tenths of a degree.
struct GimbalAngles {
    int yaw = 0;
    int pitch = 0;

    /// A report without a position has numbers beyond these.
    [[nodiscard]] bool valid() const {
        constexpr int kHalfTurn = 1800;
        return yaw >= -kHalfTurn && yaw <= kHalfTurn && pitch >= -kHalfTurn && pitch <= kHalfTurn;
    }
    bool operator==(const GimbalAngles&) const = default;
};

/// How a camera's picture differs from what its lens sees.
struct PictureForm {
    bool portrait = false;
    bool mirrored = false;
    bool mirroredVertically = false;
    int rotation = 0;  ///< Quarter turns of the camera's mounting.
};

/// All that the editors read of a gimbal, and that a move sends back to it.
struct GimbalState {
    GimbalAngles angles;
    int roll = 0;
    int zoom = 100;  ///< In per cent.
    VideoMode mode = VideoMode::Normal;
};

// Any thread may call these. They log their failures.
[[nodiscard]] std::optional<GimbalState> GetCurrentPTZInfo(const CameraLink& camera);
[[nodiscard]] bool SetCurrentPTZInfo(const CameraLink& camera, const GimbalState& state);

[[nodiscard]] bool readAngles(const CameraLink& camera, GimbalAngles& angles);

}  // namespace Webcam
