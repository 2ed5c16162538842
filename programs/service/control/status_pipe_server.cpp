/*
 * Answers status queries on a pipe of its own, apart from the control pipe. The constructor
 * creates the pipe and runs it on one thread, which hands each message to Answer. The reply
 * combines what both pipes report with the active effect, the resolution, the overlays and whether
 * another process uses the camera. Without a pipe no thread starts, and the object stays idle.
 */
#include "service/control/status_pipe_server.h"

#include <cerrno>

#include "foundation/log_repeats.h"
#include "platform/system/thread_name.h"
#include "service/control/status_reply.h"
#include "service/session/camera_session.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

namespace {

constexpr int kEnds = 10;

void fillAll(CameraStatus& status, const CameraSession& session) {
    fillStatus(status, session);
    // Must follow fillStatus, which has set the type to the kind of background; the active effect
    // replaces it here.
    status.set_type(session.activeEffectType());
    status.set_resolution(session.modeIndex());
    for (const auto& [id, finished] : session.GetOverlayStatus()) {
        OverlayItemStatus& overlay = *status.add_overlay_status();
        overlay.set_id(id);
        overlay.set_finished(finished);
    }
}

}  // namespace

StatusPipeServer::StatusPipeServer(const CameraSession& session,
                                   std::function<bool(const std::string& process)> usedOutside)
    : session_(session),
      usedOutside_(std::move(usedOutside)),
      pipe_(platform::PipeAnswerer::create(kStatusPipe, kEnds, {.everyLocalUser = true})) {
    LOG_I() << "Pipe server was start!";
    if (!pipe_) {
        LOG_E() << "CreateNamedPipe failed with " << errno;
        return;
    }
    // Started last, when the members that Answer reads are complete.
    thread_ = std::jthread([this] {
        platform::nameThisThread("status pipe");
        pipe_->run([this](auto message) { return Answer(message); });
    });
    LOG_I() << "Server was start, enter main loop!";
}

StatusPipeServer::~StatusPipeServer() {
    LOG_I() << "Enter StopServer";
    // The thread's function takes no stop token, so stopping the pipe is what makes run return.
    // The next line joins the thread, and in the other order it would wait for a run that nobody
    // ends.
    if (pipe_) pipe_->stop();
    thread_ = {};
    LOG_I() << "Server is closed";
}

std::vector<std::byte> StatusPipeServer::Answer(std::span<const std::byte> message) const {
    CameraMessageRequest request;
    request.ParsePartialFromArray(message.data(), static_cast<int>(message.size()));
    if (request.type() != QUERY_CAMERA) {
        LOG_RARELY(LOG_I()) << "no data";
        // An empty answer for anything but a camera query.
        return {};
    }
    CameraMessageResponse response;
    response.set_type(QUERY_REPLY);
    fillAll(*response.mutable_status(), session_);
    // The asking process is passed along, so that its own use of the camera doesn't count.
    response.mutable_status()->set_used_by_others(usedOutside_(request.pid()));
    return SerializeReply(response);
}

}  // namespace korva::vcam
