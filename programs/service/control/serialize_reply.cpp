/*
 * Turns a reply into bytes that fit one pipe message, dropping the longest optional parts of its
 * status when needed.
 */
#include "service/control/serialize_reply.h"

#include "foundation/log.h"
#include "platform/system/message_pipe.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

std::vector<std::byte> SerializeReply(CameraMessageResponse& response) {
    if (response.ByteSizeLong() > platform::kPipeMessageLimit) {
        LOG_E() << "Status reply too long, sent without path: " << response.ByteSizeLong();
        response.mutable_status()->set_path("");
    }
    // Measured again, because losing the path may have been enough. The reply passed in is itself
    // changed by both steps.
    if (response.ByteSizeLong() > platform::kPipeMessageLimit)
        response.mutable_status()->clear_overlay_status();
    std::vector<std::byte> message(response.ByteSizeLong());
    // The control pipe's status lacks a required field on purpose.
    response.SerializePartialToArray(message.data(), static_cast<int>(message.size()));
    return message;
}

}  // namespace korva::vcam
