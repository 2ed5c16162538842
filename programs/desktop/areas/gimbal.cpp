/*
 * Reads a camera's angles, roll, zoom and mode as one state and sends such a state back, so that a
 * caller can change a part of it and keep the rest.
 */
#include "desktop/areas/gimbal.h"

#include "desktop/camera/device/camera_link.h"
#include "desktop/common/log.h"

namespace Webcam {

std::optional<GimbalState> GetCurrentPTZInfo(const CameraLink& camera) {
    if (const auto report = camera.readMode()) {
        const GimbalState state{.angles = {report->data.yaw, report->data.pitch},
                                .roll = report->data.roll,
                                .zoom = report->data.zoom,
                                .mode = report->mode};
        // A report can arrive and still hold no position. It then ends like a report that never
        // came.
        if (state.angles.valid()) return state;
    }
    LOG_E() << "failed to get current ptz info";
    return std::nullopt;
}

bool SetCurrentPTZInfo(const CameraLink& camera, const GimbalState& state) {
    const bool sent = camera.sendMode(state.mode, {.yaw = state.angles.yaw,
                                                   .pitch = state.angles.pitch,
                                                   .roll = state.roll,
                                                   .zoom = static_cast<std::int16_t>(state.zoom)});
    if (!sent) LOG_E() << "failed to set current ptz info";
    return sent;
}

bool readAngles(const CameraLink& camera, GimbalAngles& angles) {
    const auto gimbal = GetCurrentPTZInfo(camera);
    // On failure the caller's angles keep the values they had, so the result must be looked at
    // first.
    if (gimbal) angles = gimbal->angles;
    return gimbal.has_value();
}

}  // namespace Webcam
