/*
 * Copies a session's state into the status message and serializes replies for the pipes. Both
 * pipes start from the same fields; the status pipe then adds its own and replaces the type. A
 * reply that exceeds the message limit loses its path first and its overlays second.
 */
#include "service/control/status_reply.h"

#include "foundation/log.h"
#include "platform/system/message_pipe.h"
#include "service/session/camera_session.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

void fillStatus(CameraStatus& status, const CameraSession& session) {
    const CameraSessionStatus state = session.GetCameraStatus();
    const Background background = session.GetConfig().background;
    status.set_device_name(state.deviceDisplayName);
    status.set_opened(state.opened);
    // The kind of the configured background, which may differ from the active effect that the
    // status pipe reports in this field.
    status.set_type(background.kind);
    status.set_blur_radius(background.strength);
    status.set_blur_mode(background.blurMode);
    status.set_enable_spot(background.spot);
    // A path has no bound here, which is why SerializeReply gives it up first.
    status.set_path(background.file);
    status.set_error_code(0);
    status.set_device_occupied(state.occupied);
    status.set_alg_fps(state.algFps);
    status.set_picture_width(state.picture.width);
    status.set_picture_height(state.picture.height);
    status.set_kept_blur(state.keptBlur);
    status.set_privacy_kept(state.privacyKept);
    status.set_call_camera(state.callCamera.name);
    status.set_call_serial(state.callCamera.sn);
}

std::vector<std::byte> SerializeReply(CameraMessageResponse& response) {
    if (response.ByteSizeLong() > platform::kPipeMessageLimit) {
        LOG_E() << "Status reply too long, sent without path: " << response.ByteSizeLong();
        // Emptied rather than cleared, so the field is still present in the reply.
        response.mutable_status()->set_path("");
    }
    if (response.ByteSizeLong() > platform::kPipeMessageLimit)
        response.mutable_status()->clear_overlay_status();
    // Sized after the shortening, so the buffer matches exactly what is written.
    std::vector<std::byte> message(response.ByteSizeLong());
    // The control pipe's status lacks a required field on purpose.
    response.SerializePartialToArray(message.data(), static_cast<int>(message.size()));
    return message;
}

}  // namespace korva::vcam
